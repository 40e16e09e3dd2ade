#include "station/core/text/text_encoding.h"

#include <QStringConverter>

#include <string>

// A converter stays where it is made: Qt 6.4 writes into freed memory once one has been moved.

namespace {

using Flag = QStringConverter::Flag;

struct Encoded {
    QByteArray bytes; ///< With control codes for the characters that the encoding lacks.
    bool isComplete;
};

Encoded Encode(const QString& text, const QByteArray& encoding)
{
    QStringEncoder encoder(encoding.constData(), Flag::Stateless);
    const QByteArray bytes = encoder(text);
    return {bytes, !encoder.hasError()};
}

} // namespace

QByteArray EncodingName(const QByteArray& encoding)
{
    const QStringDecoder decoder(encoding.constData());
    if (!decoder.isValid())
        return {};
    return decoder.name() ? QByteArray(decoder.name()) : encoding;
}

QString DecodeText(const QByteArray& bytes, const QByteArray& encoding)
{
    QStringDecoder decoder(encoding.constData(), Flag::Stateless);
    return decoder(bytes);
}

QByteArray EncodeText(const QString& text, const QByteArray& encoding)
{
    if (const Encoded encoded = Encode(text, encoding); encoded.isComplete)
        return encoded.bytes;
    std::u32string characters = text.toStdU32String();
    for (char32_t& character : characters) {
        if (!Encode(QString::fromUcs4(&character, 1), encoding).isComplete)
            character = U'?';
    }
    return Encode(QString::fromStdU32String(characters), encoding).bytes;
}
