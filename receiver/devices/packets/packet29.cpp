#include "receiver/devices/packets/packet29.h"

#include "common/alarm_json.h"
#include "common/bytes/aes.h"
#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "common/text/json_fields.h"

#include <QDebug>

namespace {

constexpr char kInstancesKey[] = "inst_list";
constexpr char kMessagesKey[] = "mess_list";

QVariantMap ReadBody(const QByteArray& packet, const QByteArray& relayKey)
{
    QByteArray text = packet.chopped(kCrcSize).mid(kLongHeadSize);
    if (!AesDecryptVector(text, relayKey, AesKeyStep::None))
        return {};
    text.truncate(std::max(text.lastIndexOf('}'), text.lastIndexOf(']')) + 1);
    return ParseJsonVariant(text).toMap();
}

} // namespace

QByteArray MakePackToSend(const std::vector<s_decoded_six_bytes>& records, QStringList instList,
                          const QString& instanceId, const QByteArray& relayKey)
{
    if (!instList.contains(instanceId))
        instList.append(instanceId);
    QVariantList messages;
    for (const auto& record : records)
        messages.append(ToJsonMap(record, AlarmJsonForm::Short));

    const QVariantMap content{{kInstancesKey, instList}, {kMessagesKey, messages}};
    QByteArray body = ToCompactJson(content);
    body.append((kAesBlockSize - body.size() % kAesBlockSize) % kAesBlockSize, ' ');
    if (body.size() > std::numeric_limits<quint16>::max()) {
        qDebug("MakePackToSend : line  393 : if(HDR.m_DataLen!=data_aes.size())");
        return {};
    }
    AesEncryptVector(body, relayKey, AesKeyStep::None);
    return WithCrc16(ByteWriter().U8(kProtocol29).U16(static_cast<quint16>(body.size())).U8(0).Bytes(body).Data());
}

ParsedPacket ParsePacket29(const QByteArray& packet, const PacketContext& context)
{
    ParsedPacket result{.end = packet.size()};
    const QVariantMap content = ReadBody(packet, context.relayKey);
    const QStringList instList = content.value(kInstancesKey).toStringList();
    if (!context.instanceId.isEmpty() && instList.contains(context.instanceId)) {
        // The sender ends the list. One that calls itself like this receiver runs on a copied machine, and all that it
        // relays is lost: that must not pass in silence.
        result.hasBeenHere = instList.last() != context.instanceId;
        return result;
    }
    for (const QVariant& message : JsonElements(content.value(kMessagesKey))) {
        if (const auto record = FromJsonMap(message, OnMistyped::ReadZero); record.bIsCorrect)
            result.messages.push_back({.m_record = record, .m_inst_list = instList});
    }
    return result;
}
