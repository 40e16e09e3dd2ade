#include "station/core/codec/sms_pdu.h"

#include "common/bytes/crc16.h"
#include "common/text/cp1251.h"
#include "station/core/text/hex_text.h"

#include <QRegularExpression>

namespace {

constexpr int kMaxAddressDigits = 20;
constexpr int kLongestSingleSms = 70;
/// The header that tells how the parts belong together takes the place of three characters.
constexpr int kLongestPart = 67;

QByteArray Octet(int value)
{
    return TwoDigitCodeText(static_cast<quint8>(value)).toLatin1();
}

QByteArray DialDigits(QString number)
{
    constexpr int kShortestBesideText = 10;
    static const QRegularExpression kLetter(R"(\p{L})");
    static const QRegularExpression kNotDigit("[^0-9]");
    const bool hasText = number.contains(kLetter);
    const bool isInternational = number.contains('+');
    QByteArray digits = number.remove(kNotDigit).toLatin1();
    // The digits of a street or mail address would call a stranger.
    if (hasText && digits.size() < kShortestBesideText)
        return {};
    if (digits.size() == 11 && digits.startsWith('8'))
        digits[0] = '7';
    // A mobile number without its "8" would go abroad.
    if (digits.size() == 10 && digits.startsWith('9') && !isInternational)
        digits.prepend('7');
    return digits;
}

QByteArray AddressField(const QByteArray& digits)
{
    const QByteArray padded = digits.size() % 2 ? digits + 'F' : digits;
    const bool isShortCode = padded.size() < 8;
    QByteArray field = Octet(digits.size()) + (isShortCode ? "81" : "91");
    for (int at = 0; at < padded.size(); at += 2)
        field.append(padded[at + 1]).append(padded[at]);
    return field;
}

} // namespace

QByteArray SmsTextToUcs2Hex(const QString& text)
{
    QByteArray hex;
    for (const QChar character : text)
        hex += Octet(character.row()) + Octet(character.cell());
    return hex;
}

QString Ucs2HexToCyrText(const QByteArray& hex)
{
    QString text;
    for (int at = 0; at + 4 <= hex.size(); at += 4) {
        const auto unit = HexTextToVector(QString::fromLatin1(hex.mid(at, 4)), 2, 2);
        if (!unit)
            break;
        text += QChar(static_cast<uchar>(unit->at(1)), static_cast<uchar>(unit->at(0)));
    }
    return FromCp1251(ToCp1251(text));
}

QString BeginningForOneSms(const QString& text)
{
    static const QRegularExpression possibleEnd(R"((?<=\D)|[ ,.])");
    const int end = text.size() > kLongestSingleSms ? text.lastIndexOf(possibleEnd, kLongestSingleSms) : -1;
    return text.left(end > 0 ? end : kLongestSingleSms);
}

std::vector<SmsPdu> SmsPdusBuildUcs2(const QString& number, const QString& text)
{
    const QByteArray digits = DialDigits(number);
    if (digits.isEmpty() || digits.size() > kMaxAddressDigits || text.isEmpty())
        return {};

    constexpr auto kModemsOwnServiceCentre = "00";
    constexpr auto kSubmitWithoutReference = "0100";
    constexpr auto kSubmitWithHeader = "4100";
    constexpr auto kPlainMessageInUcs2 = "0008";
    constexpr auto kPartOfMessage = "050003";
    const bool isLong = text.size() > kLongestSingleSms;
    const int partLength = isLong ? kLongestPart : kLongestSingleSms;
    const int partCount = (text.size() + partLength - 1) / partLength;
    // The same at each attempt, so that parts which arrive twice do no harm.
    const QByteArray mark = Octet(Crc16Ccitt(ToCp1251(text)));

    std::vector<SmsPdu> pdus;
    for (int part = 0; part < partCount; ++part) {
        const QByteArray header = isLong ? kPartOfMessage + mark + Octet(partCount) + Octet(part + 1) : QByteArray();
        const QByteArray data = header + SmsTextToUcs2Hex(text.mid(part * partLength, partLength));
        const QByteArray message = (isLong ? kSubmitWithHeader : kSubmitWithoutReference) + AddressField(digits) +
                                   kPlainMessageInUcs2 + Octet(data.size() / 2) + data;
        pdus.push_back({kModemsOwnServiceCentre + message, message.size() / 2});
    }
    return pdus;
}
