#include "common/http_request_detector.h"

#include <algorithm>

namespace {

// The first line's last word. The page chooses all before it, but can put nothing there that is not printable.
constexpr char kVersion[] = " HTTP/";
constexpr int kVersionSize = sizeof " HTTP/1.1" - 1;

bool IsPrintable(char character)
{
    return character >= ' ' && character <= '~';
}

} // namespace

bool HttpRequestDetector::Feed(const QByteArray& bytes)
{
    if (m_lineIsOver)
        return m_isRequest;
    const auto end = std::ranges::find_if_not(bytes, IsPrintable);
    const int size = static_cast<int>(end - bytes.begin());
    m_lineEnd =
        (m_lineEnd + bytes.mid(std::max(0, size - kVersionSize), std::min(size, kVersionSize))).right(kVersionSize);
    m_lineIsOver = end != bytes.end();
    m_isRequest = m_lineIsOver && *end == '\r' && m_lineEnd.startsWith(kVersion);
    return m_isRequest;
}
