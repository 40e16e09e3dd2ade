#include "receiver/devices/packets/six_bytes.h"

#include "common/bytes/byte_io.h"
#include "common/device_codes.h"

namespace {

bool NamesZone(quint32 code)
{
    return DeviceCodeOf(code).Has(kFromZeroOnBus);
}

/// The last three bytes: what kind of message it is, and its content.
class MessageBody {
public:
    MessageBody(const SixBytes& bytes, s_decoded_six_bytes& record)
        : m_form(bytes[3]), m_first(bytes[4]), m_second(bytes[5]), m_record(record), m_atr(record.CONT.atr)
    {
    }

    bool DecodeSeries(quint8 groupBits)
    {
        if (m_form >= 128)
            return UserAction() || ContactId(groupBits);
        if (m_form >= 64)
            return false;
        if (m_form >= 32)
            return UserEvent();
        if (m_form >= 16) {
            m_record.CHAN.levelForRD = m_form & 0x0F;
            return DeviceEvent();
        }
        if (m_form >= 8)
            return Restart();
        if (m_form >= 4)
            return Periodic() || AccessControl();
        return m_form == 0 ? Parameter() : m_form == 1 && DeviceEvent();
    }

    bool DecodeOlder()
    {
        if (m_form >= 128)
            return UserAction();
        if (m_form >= 64)
            return Periodic();
        if (m_form >= 32)
            return UserEvent();
        if (m_form >= 16)
            return Event();
        return m_form == 1 && DeviceEvent();
    }

private:
    void SetWord(quint32 code, quint8 high, quint8 low)
    {
        m_atr.kyrMesCod = code;
        m_atr.dataBits = 16;
        m_atr.dataWord = high << 8 | low;
    }

    void SetZoneMask(quint32 code)
    {
        SetWord(code, m_first, m_second);
        m_atr.ZoneMask = m_atr.dataWord;
    }

    void SetUser() { m_atr.UserNum = (m_form & 0x1F) + 1; }

    void ReadCodeByte()
    {
        m_atr.kyrMesCod = m_first & 0x7F;
        if (m_first & 0x80) {
            m_atr.dataBits = 8;
            m_atr.dataWord = m_second;
        }
    }

    void SetZoneFromData()
    {
        if (NamesZone(m_atr.kyrMesCod) && m_atr.dataBits != 0)
            m_atr.ZoneNum = static_cast<quint16>(m_atr.dataWord);
    }

    bool Event()
    {
        ReadCodeByte();
        // Devices count zones from 0, operators from 1.
        if (NamesZone(m_atr.kyrMesCod) || m_atr.kyrMesCod == kMessZoneNotArmed)
            ++m_atr.dataWord;
        SetZoneFromData();
        return true;
    }

    bool DeviceEvent()
    {
        Event();
        if (m_atr.kyrMesCod == kMessLinkOnly)
            m_record.MODEM_REG = true;
        return true;
    }

    bool UserEvent()
    {
        SetUser();
        ReadCodeByte();
        SetZoneFromData();
        return true;
    }

    bool UserAction()
    {
        static constexpr std::optional<quint32> kCodes[] = {kMessAccess, kMessArmed, {}, kMessDisarmed};
        const auto code = kCodes[(m_form >> 5) & 3];
        if (code) {
            SetUser();
            SetZoneMask(*code);
        }
        return code.has_value();
    }

    bool Periodic()
    {
        static constexpr std::optional<quint32> kCodes[] = {
            kMessTestPeriodic, kMessProtectionPeriodic, kMessAlarmMask, {}};
        const auto code = kCodes[m_form & 3];
        if (code)
            SetZoneMask(*code);
        return code.has_value();
    }

    bool AccessControl()
    {
        SetWord(kMessAccessControl, m_first, m_second);
        return true;
    }

    bool Parameter()
    {
        SetWord(kMessParameter, m_second, m_first);
        return true;
    }

    bool ContactId(quint8 groupBits)
    {
        m_atr.kyrMesCod = kMessContactId;
        m_atr.CID_ = {.qualifier = !(m_second & 0x80),
                      .code = static_cast<quint16>((m_form & 3) << 8 | m_first),
                      .group = static_cast<quint8>(((m_form << 2) & 0x70) | (groupBits & 0x0F)),
                      .userOrZone = static_cast<quint8>(m_second & 0x7F)};
        return true;
    }

    bool Restart()
    {
        m_atr.kyrMesCod = kMessProcessorReset;
        m_atr.devinfo_ = {.type = static_cast<quint8>((m_form & 7) | (m_second >> 6) << 3),
                          .versionMajor = static_cast<quint8>(m_first & 0x7F),
                          .versionMinor = static_cast<quint8>((m_second & 0x3F) | (m_first >> 7) << 6)};
        return true;
    }

    const quint8 m_form;
    const quint8 m_first;
    const quint8 m_second;
    s_decoded_six_bytes& m_record;
    AlarmAttributes& m_atr;
};

bool DecodeSeriesFormat(const SixBytes& bytes, s_decoded_six_bytes& record, quint8 groupBits)
{
    if (bytes[1] & 0x08)
        return false;
    if (const quint8 repeater = bytes[1] >> 4)
        record.CHAN.srcRetr_ = {repeater, static_cast<quint8>((bytes[0] >> 5) + 1)};
    auto& address = record.CONT.atr.uniqnum.address;
    address.p = 0;
    address.n = (bytes[1] & 7) << 13 | (bytes[0] & 0x1F) << 8 | bytes[2];
    return MessageBody(bytes, record).DecodeSeries(groupBits);
}

bool DecodeOlderFormat(const SixBytes& bytes, s_decoded_six_bytes& record)
{
    if (const int repeater = (bytes[0] >> 4) & 7)
        record.CHAN.srcRetr_ = {static_cast<quint8>(2 * repeater + 1), 0};
    auto& address = record.CONT.atr.uniqnum.address;
    address.p = (bytes[1] >> 4) + 1;
    address.n = (bytes[1] & 7) << 8 | bytes[2];
    // Objects are counted from 0 here, in every form of message but the first.
    if (bytes[3] != 1)
        ++address.n;
    return MessageBody(bytes, record).DecodeOlder();
}

} // namespace

SixBytes ReadSixBytes(ByteReader& reader)
{
    SixBytes bytes{};
    for (auto& byte : bytes)
        byte = reader.U8();
    return bytes;
}

bool DecodeSixBytes(const SixBytes& bytes, s_decoded_six_bytes& record, bool series, quint8 groupBits)
{
    record.CF_Shser = series;
    record.bIsCorrect = series ? DecodeSeriesFormat(bytes, record, groupBits) : DecodeOlderFormat(bytes, record);
    return record.bIsCorrect;
}

bool DecodePrefixedSixBytes(const QByteArray& text, s_decoded_six_bytes& record, bool series, quint8 groupBits)
{
    ByteReader reader(text);
    const bool prefixed = reader.U8() == '$';
    const SixBytes bytes = ReadSixBytes(reader);
    return prefixed && reader.Ok() && DecodeSixBytes(bytes, record, series, groupBits);
}
