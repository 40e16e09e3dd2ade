#include "common/report.h"

#include "common/alarm_record.h"
#include "common/device_codes.h"
#include "common/link_reports.h"

#include <QDateTime>

#include <algorithm>

namespace {

constexpr std::uint32_t kNotCalm = ReportedState::kCalm + 1;

// The devices' packets that bring no time.
constexpr std::uint8_t kScrambledPacket = 0x24;
constexpr std::uint8_t kEncryptedPacket = 0x26;

/// The Contact ID signals for opening and closing, whoever does it.
bool IsArming(std::uint16_t signal)
{
    return signal >= 400 && signal <= 409;
}

/// A repeater's messages count from their arrival.
bool HasDeviceTime(const s_decoded_six_bytes& record)
{
    return record.HDR != kScrambledPacket && record.HDR != kEncryptedPacket && !record.CONT.time_dev_was_null &&
           !record.CHAN.srcRetr_ && !record.CHAN.srcOrpu_;
}

} // namespace

std::optional<ReportedState> ReportedStateOf(const AlarmAttributes& event)
{
    const s_object_address& object = event.uniqnum.address;
    const std::uint32_t code = event.kyrMesCod;
    const auto state = [&object](std::uint32_t topic, std::uint32_t item, std::uint32_t says,
                                 ReportedState::Kind kind = ReportedState::Ordinary) {
        return ReportedState{{object.n, object.p, topic, item}, says, kind};
    };

    if (const LinkReport link{code, event.dataWord}; link == kLinkBack || IsLinkLoss(link))
        return state(kMessBusError, kLinkBack.data, link == kLinkBack ? ReportedState::kCalm : kNotCalm,
                     ReportedState::Link);
    if (code == kMessArmed || code == kMessDisarmed || code == kMessAccess)
        return state(kMessArmed, 0, code == kMessArmed ? kNotCalm : ReportedState::kCalm, ReportedState::Arming);
    if (code == kMessCode4p2)
        return state(code, 0, kNotCalm + event.dataWord, ReportedState::Loose);
    if (event.CID_) {
        const auto& [qualifier, signal, group, userOrZone] = *event.CID_;
        if (IsArming(signal))
            return state(code, group, qualifier, ReportedState::Arming);
        return state(code, signal << 16 | group << 8 | userOrZone, 1 - qualifier);
    }

    const DeviceCode& row = DeviceCodeOf(code);
    const std::uint32_t item = event.dataWord + (row.Has(kFromZero) ? 1 : 0);
    if (row.endedBy != 0)
        return state(row.endedBy, item, kNotCalm);
    if (std::ranges::count(DeviceCodes(), code, &DeviceCode::endedBy) > 0)
        return state(code, item, ReportedState::kCalm);
    return std::nullopt;
}

ReportOrigin OriginOf(const s_decoded_six_bytes& record)
{
    // The first number of a source is its signal level, which says nothing about the way.
    const auto stationOf = [](const auto& source) { return source ? source->second + 1u : 0u; };
    const AlarmChannel& way = record.CHAN;
    ReportOrigin origin{.device = record.CONT.atr.uniqnum.IMEIorMAC,
                        .channel = way.CanPER | stationOf(way.srcRetr_) << 8 | stationOf(way.srcOrpu_) << 20};
    const QDateTime time = BcdDateTimeToUtc(record.CONT.time_dev_utc);
    if (HasDeviceTime(record) && time.isValid())
        origin.deviceTime = std::chrono::milliseconds(time.toMSecsSinceEpoch());
    // A record that has come as JSON has lost its place in the packet.
    if (record.PackVariant != s_decoded_six_bytes::kNoPackVariant)
        origin.packet = way.PackID << 8 | record.PackMesIndex;
    return origin;
}

Kinship KinshipOf(const ReportOrigin& report, const ReportOrigin& earlier, const ReportOrigin& since)
{
    if (report.deviceTime && earlier.deviceTime && since.deviceTime) {
        if (*report.deviceTime < *since.deviceTime)
            return Kinship::Copy;
        return *report.deviceTime == *earlier.deviceTime ? Kinship::Unclear : Kinship::New;
    }
    if (report.device != earlier.device || report.channel != earlier.channel)
        return Kinship::Unclear;
    // Some devices do not count their packets.
    const bool isNumbered = report.packet && since.packet != earlier.packet;
    return isNumbered && report.packet == earlier.packet ? Kinship::Copy : Kinship::New;
}
