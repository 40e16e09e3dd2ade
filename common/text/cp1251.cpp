#include "common/text/cp1251.h"

#include <algorithm>
#include <array>

namespace {

constexpr int kFirstSymbolByte = 0x80;
constexpr int kFirstLetterByte = 0xC0;
constexpr char16_t kFirstLetter = u'А';
constexpr char16_t kLastLetter = u'я';

// Bytes 0x80..0xBF. The code page leaves 0x98 open; here it stands for itself.
constexpr std::array<char16_t, 64> kSymbols = {
    0x0402, 0x0403, 0x201A, 0x0453, 0x201E, 0x2026, 0x2020, 0x2021, 0x20AC, 0x2030, 0x0409, 0x2039, 0x040A,
    0x040C, 0x040B, 0x040F, 0x0452, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014, 0x0098, 0x2122,
    0x0459, 0x203A, 0x045A, 0x045C, 0x045B, 0x045F, 0x00A0, 0x040E, 0x045E, 0x0408, 0x00A4, 0x0490, 0x00A6,
    0x00A7, 0x0401, 0x00A9, 0x0404, 0x00AB, 0x00AC, 0x00AD, 0x00AE, 0x0407, 0x00B0, 0x00B1, 0x0406, 0x0456,
    0x0491, 0x00B5, 0x00B6, 0x00B7, 0x0451, 0x2116, 0x0454, 0x00BB, 0x0458, 0x0405, 0x0455, 0x0457};

char16_t Decode(quint8 byte)
{
    if (byte < kFirstSymbolByte)
        return byte;
    if (byte < kFirstLetterByte)
        return kSymbols[byte - kFirstSymbolByte];
    return static_cast<char16_t>(kFirstLetter + byte - kFirstLetterByte);
}

char Encode(QChar character)
{
    const char16_t unit = character.unicode();
    if (unit < kFirstSymbolByte)
        return static_cast<char>(unit);
    if (unit >= kFirstLetter && unit <= kLastLetter)
        return static_cast<char>(kFirstLetterByte + unit - kFirstLetter);
    const auto* symbol = std::find(kSymbols.begin(), kSymbols.end(), unit);
    if (symbol != kSymbols.end())
        return static_cast<char>(kFirstSymbolByte + (symbol - kSymbols.begin()));
    // Maps set blanks without any width between a house and its floor.
    if (character.isSpace() || character.category() == QChar::Other_Format)
        return ' ';
    return character.category() == QChar::Punctuation_Dash ? '-' : '?';
}

} // namespace

QString FromCp1251(const QByteArray& bytes)
{
    QString text(bytes.size(), Qt::Uninitialized);
    std::transform(bytes.begin(), bytes.end(), text.begin(),
                   [](char byte) { return QChar(Decode(static_cast<quint8>(byte))); });
    return text;
}

QByteArray ToCp1251(const QString& text)
{
    QByteArray bytes(text.size(), Qt::Uninitialized);
    char* end = bytes.data();
    for (const QChar* at = text.begin(); at != text.end(); ++at) {
        *end = Encode(*at);
        // What is copied from a PDF may hold "й" and "ё" as a letter and a mark. Qt would take minutes for a long text.
        if (*end == '?' && at != text.begin() && at->isMark()) {
            const QString letter = QString(at - 1, 2).normalized(QString::NormalizationForm_C);
            if (letter.size() == 1)
                *--end = Encode(letter.front());
        }
        ++end;
    }
    bytes.truncate(end - bytes.data());
    return bytes;
}
