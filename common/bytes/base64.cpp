#include "common/bytes/base64.h"

#include <algorithm>

namespace {

bool IsInAlphabet(char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '+' || c == '/';
}

QByteArray::Base64Options Options(Base64Flags flags)
{
    return (flags.urlSafe ? QByteArray::Base64UrlEncoding : QByteArray::Base64Encoding) |
           (flags.unpadded ? QByteArray::OmitTrailingEquals : QByteArray::KeepTrailingEquals);
}

} // namespace

QByteArray Base64EncodeStd(const QByteArray& bytes, Base64Flags flags)
{
    return bytes.toBase64(Options(flags));
}

QByteArray Base64VectorConvert(const QByteArray& text, Base64Flags flags)
{
    return QByteArray::fromBase64(text, Options(flags));
}

QByteArray Base64DecodeText(const QByteArray& text)
{
    const auto end = std::find_if_not(text.begin(), text.end(), IsInAlphabet);
    return QByteArray::fromBase64(text.left(int(end - text.begin())));
}
