#include "common/bytes/base64.h"

#include <algorithm>

namespace {

bool IsInAlphabet(char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '+' || c == '/';
}

} // namespace

QByteArray Base64EncodeStd(const QByteArray& bytes)
{
    return bytes.toBase64();
}

QByteArray Base64VectorConvert(const QByteArray& text)
{
    return QByteArray::fromBase64(text);
}

QByteArray Base64DecodeText(const QByteArray& text)
{
    const auto end = std::find_if_not(text.begin(), text.end(), IsInAlphabet);
    return QByteArray::fromBase64(text.left(int(end - text.begin())));
}
