#include "station/events/decoder/decoded_message.h"

#include "common/alarm_record.h"
#include "station/core/is_among.h"
#include "station/core/records/event_code_dict.h"
#include "station/events/decoder/packet_decoder.h"

#include <algorithm>

namespace {

constexpr quint16 kPacketsWithBusNumbersTooHigh[] = {kPacketRadio, kPacketTimed, kPacketLetterF};

void TakeData(DecodedMessage& message, const AlarmAttributes& from)
{
    message.hasData = from.dataBits > 0;
    message.dataIs16Bits = from.dataBits > 8;
    message.data = static_cast<quint16>(from.dataWord & ((1u << std::min<int>(from.dataBits, 16)) - 1));
    message.dataIsZoneNumber = !from.ZoneMask;
    if (from.CID_) {
        message.contactId = s_CidCode{from.CID_->code, from.CID_->qualifier != 0}.GetValue();
        message.data = static_cast<quint16>(from.CID_->group << 8 | from.CID_->userOrZone);
        message.hasData = true;
        message.dataIs16Bits = true;
    }
    message.hasUser = from.UserNum.has_value();
    message.user = static_cast<quint8>(from.UserNum.value_or(0));
    if (from.devinfo_)
        message.cpuReset = {from.devinfo_->type, from.devinfo_->versionMajor, from.devinfo_->versionMinor};
}

void TakeChannel(DecodedMessage& message, const AlarmChannel& from)
{
    const AlarmRelaySource repeater = from.srcRetr_.value_or(AlarmRelaySource{});
    message.link = {.channelPri = from.CanPRI,
                    .channelPer = from.CanPER,
                    .repeaterLevel = repeater.first,
                    .panelLevel = from.srcOrpu_.value_or(AlarmRelaySource{}).first,
                    .gsmLevel = from.SigLvlGSM,
                    .routePosition = repeater.second,
                    .sender = {from.UDP_IP__, from.UDP_PORT}};
    message.busSubAddress = from.levelForRD;
}

void TakeTime(DecodedMessage& message, const AlarmContent& from)
{
    message.stamp = {BcdDateTimeToUtc(from.time_dev_utc), from.time_dev_was_null, from.time_dev_was_old};
    message.offline = from.time_dev_was_old;
}

} // namespace

bool DecodedMessage::IsZoneEventCode() const
{
    return DeviceCodeOf(code).Has(kZoneEvent);
}

int DecodedMessage::NumberCorrection() const
{
    const DeviceCode& row = DeviceCodeOf(code);
    if (row.Has(kBusNumber))
        return IsAmong(packetKind, kPacketsWithBusNumbersTooHigh) ? -1 : 0;
    return row.Has(kFromZero) ? 1 : 0;
}

quint32 DecodedMessage::GetZoneMask() const
{
    if (!IsZoneEventCode())
        return 0;
    const quint16 value = DataValue();
    if (!dataIsZoneNumber)
        return value;
    return value >= 1 && value <= kMaskZoneCount ? 1u << (value - 1) : 0;
}

RepeatKey DecodedMessage::KeyForRepeats() const
{
    return {address.NOMER, address.RAZDEL, code, data, contactId, user};
}

DecodedMessage DecodeAlarmRecord(const s_decoded_six_bytes& record)
{
    const AlarmAttributes& attributes = record.CONT.atr;
    const s_object_address& source = attributes.uniqnum.address;
    DecodedMessage message;
    if (!record.bIsCorrect)
        return message;

    message.decoded = true;
    message.packetKind = record.HDR;
    // Out of range it must stand for no object at all, rather than for someone else's.
    const bool isInRange = s_ObjAddr::IsValidObjectNumber(source.n) && s_ObjAddr::IsValidPartition(source.p);
    message.address = isInRange ? s_ObjAddr{static_cast<quint16>(source.n), static_cast<quint8>(source.p)}
                                : s_ObjAddr{.NOMER = 0, .RAZDEL = 1};
    message.code = static_cast<quint16>(attributes.kyrMesCod);
    message.linkOnly = message.code == kMessLinkOnly;
    message.routed = record.CF_Shser;
    message.imei = attributes.uniqnum.IMEIorMAC;
    message.realNumber = source.n;
    message.region = source.d;
    message.regionGroup = source.gr;
    message.adminCode = record.m_AdminPassw_fromIPReceiver;
    TakeData(message, attributes);
    TakeChannel(message, record.CHAN);
    TakeTime(message, record.CONT);
    return message;
}
