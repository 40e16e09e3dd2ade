#include "station/network/companion/low_protocol.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "common/text/cp1251.h"
#include "station/events/decoder/decoded_message.h"
#include "station/network/system_time.h"

namespace {

constexpr quint8 kSyncByte = 0x88;
constexpr int kHeaderSize = 11;
constexpr int kCrcOffset = 9;
constexpr int kCrcSize = 2;
constexpr int kAlarmTextSize = 100;

struct Header {
    CompanionCode code;
    int fixedLength;
    quint8 workstation;
    qint64 frameLength;
    quint16 crc;
};

Header ReadHeader(const QByteArray& bytes, int syncPosition)
{
    ByteReader reader(bytes, syncPosition + 1);
    Header header{};
    header.code = CompanionCode{reader.U16()};
    header.fixedLength = reader.U8();
    header.workstation = reader.U8();
    header.frameLength = qint64{header.fixedLength} + reader.U32();
    header.crc = reader.U16();
    return header;
}

quint16 HeaderCrc(QByteArray fixedPart)
{
    return Crc16Ccitt(fixedPart.replace(kCrcOffset, kCrcSize, QByteArray(kCrcSize, '\0')));
}

} // namespace

QByteArray s_lowProtocol_frame::ToBytes(quint8 workstation) const
{
    const auto withCrc = [&](quint16 crc) {
        ByteWriter frame;
        frame.U8(kSyncByte).U16(quint16(code)).U8(quint8(kHeaderSize + payload.size())).U8(workstation);
        return frame.U32(0).U16(crc).Bytes(payload).Data();
    };
    return withCrc(Crc16Ccitt(withCrc(0)));
}

s_lowProtocol_frame s_lowProtocol_frame::Options(quint32 optionWord)
{
    return {CompanionCode::Options, ByteWriter().U32(optionWord).Data()};
}

s_lowProtocol_frame s_lowProtocol_frame::ObjectState(const DecodedMessage& message)
{
    const LinkBlock& link = message.link;
    ByteWriter body;
    body.U8(message.packetKind).U8(link.channelPri).U8(link.channelPer).U8(link.gsmLevel);
    body.U16(message.address.NOMER).U8(message.address.RAZDEL).U8(link.panelLevel).U8(link.repeaterLevel);
    body.U16(0).U8(message.user).U16(message.code).U16(message.data);
    return {CompanionCode::ObjectState, body.Data()};
}

s_lowProtocol_frame s_lowProtocol_frame::LocalTime(const QDateTime& time)
{
    return {CompanionCode::LocalTime, SystemTimeImage(time)};
}

s_lowProtocol_frame s_lowProtocol_frame::Alarm(s_ObjAddr address, quint16 eventCode, const ObjectConfig& object)
{
    ByteWriter body;
    body.U16(eventCode).U16(address.NOMER).U8(address.RAZDEL).F32(object.CRD_LAT).F32(object.CRD_LON);
    for (const QString& text : {object.ADDRESS, object.NAME})
        body.Field(ToCp1251(text), kAlarmTextSize).U8(0);
    return {CompanionCode::Alarm, body.Data()};
}

s_lowProtocol_frame s_lowProtocol_frame::AskCoordinates(s_ObjAddr address)
{
    return {CompanionCode::AskCoordinates, ByteWriter().F32(0).F32(0).U16(address.NOMER).U8(address.RAZDEL).Data()};
}

std::vector<s_lowProtocol_frame> s_lowProtocol::ReceiveAndProcess(const QByteArray& received, Senders senders)
{
    std::vector<s_lowProtocol_frame> frames;
    for (int taken = 0; taken < received.size();) {
        // There is always room: a scan leaves only the beginning of a frame that fits the buffer.
        const QByteArray portion = received.mid(taken, m_buffer.GetFreeSpace());
        taken += portion.size();
        m_buffer.Append(portion);
        m_buffer.Consume(Scan(frames, senders));
    }
    return frames;
}

int s_lowProtocol::Scan(std::vector<s_lowProtocol_frame>& frames, Senders senders)
{
    const QByteArray& bytes = m_buffer.GetData();
    int position = 0;
    while ((position = bytes.indexOf(char(kSyncByte), position)) >= 0) {
        const int available = bytes.size() - position;
        if (available < kHeaderSize)
            return position;
        const Header header = ReadHeader(bytes, position);
        const bool unnamed = header.workstation == 0 || header.workstation == 0xFF;
        if (header.fixedLength < kHeaderSize || (senders == Senders::Named && unnamed)) {
            ++position;
            continue;
        }
        if (header.frameLength > kMaxFrameSize) {
            ++m_overlongFrames;
            return bytes.size();
        }
        if (header.frameLength > available)
            return position;

        const QByteArray fixedPart = bytes.mid(position, header.fixedLength);
        const bool good = HeaderCrc(fixedPart) == header.crc;
        if (good)
            frames.push_back({header.code, fixedPart.mid(kHeaderSize)});
        position += good ? int(header.frameLength) : 1;
    }
    return bytes.size();
}
