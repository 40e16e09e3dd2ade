#include "common/http_request_detector.h"

#include <utility>

namespace {

// A greeting over HTTPS begins with these two.
constexpr char kTlsHandshake = 0x16;
constexpr char kTlsVersion = 0x03;

/// A page may make up a method, but without brackets. Another receiver's packet can begin with ") /".
bool FitsIntoMethod(char character)
{
    return character > ' ' && character <= '~' && character != '(' && character != ')';
}

} // namespace

bool HttpRequestDetector::Feed(const QByteArray& bytes)
{
    for (const char next : bytes) {
        if (m_isDecided)
            break;
        const char previous = std::exchange(m_previous, next);
        if (previous == ' ' || previous == kTlsHandshake) {
            m_isDecided = true;
            m_isRequest = next == (previous == ' ' ? '/' : kTlsVersion);
        } else {
            m_isDecided = !FitsIntoMethod(next) && next != (previous ? ' ' : kTlsHandshake);
        }
    }
    return m_isRequest;
}
