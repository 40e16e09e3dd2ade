#include "common/report.h"

#include "common/alarm_record.h"
#include "common/device_codes.h"
#include "common/link_reports.h"

#include <QDateTime>

ReportedState ReportedStateOf(const AlarmAttributes& event)
{
    const s_object_address& object = event.uniqnum.address;
    const std::uint32_t code = event.kyrMesCod;
    using enum ReportedState::Kind;

    if (const LinkReport link{code, event.dataWord}; link == kLinkBack || IsLinkLoss(link))
        return {{object, kMessBusError, kLinkBack.data}, link != kLinkBack, Link};
    if (code == kMessArmed || code == kMessDisarmed || code == kMessAccess)
        return {{object, kMessArmed}, code == kMessArmed, code == kMessArmed ? Arming : Disarming};
    if (code == kMessCode4p2)
        return {{object, code}, 1 + event.dataWord, Ordinary, true};
    if (event.CID_) {
        const auto& [qualifier, signal, group, userOrZone] = *event.CID_;
        const int tens = signal / 10;
        // Opening and closing, whoever does it and however late.
        if (tens == 40 || tens == 44 || tens == 45)
            return {{object, code, group}, qualifier, qualifier ? Arming : Disarming};
        return {.subject = {object, code, quint32(signal << 16 | group << 8 | userOrZone)},
                .says = qualifier == 0,
                .isBurglary = qualifier == 0 && tens == 13};
    }

    const DeviceCode& row = DeviceCodeOf(code);
    const std::uint32_t item = event.dataWord + (row.Has(kFromZero) ? 1 : 0);
    if (row.endedBy != 0)
        return {.subject = {object, row.endedBy, item}, .says = true, .isBurglary = code == kMessZoneAlarm};
    const bool isPeriodic = code == kMessProtectionPeriodic || code == kMessTestPeriodic;
    return {{object, code, item}, ReportedState::kCalm, isPeriodic ? Periodic : Ordinary};
}

ReportOrigin OriginOf(const s_decoded_six_bytes& record)
{
    // The first number of a source is its signal level, which says nothing about the way.
    const auto stationOf = [](const auto& source) { return source ? source->second + 1u : 0u; };
    const AlarmChannel& way = record.CHAN;
    ReportOrigin origin{.device = record.CONT.atr.uniqnum.IMEIorMAC,
                        .channel = way.CanPER | stationOf(way.srcRetr_) << 8 | stationOf(way.srcOrpu_) << 20,
                        .packet = quint32(way.PackID << 8 | record.PackMesIndex),
                        .isRadio = way.srcRetr_ || way.srcOrpu_};
    // '$' and '&' packets bring no time, and a repeater's messages count from their arrival.
    const bool isTimed = record.HDR != '$' && record.HDR != '&' && !record.CONT.time_dev_was_null;
    const QDateTime time = BcdDateTimeToUtc(record.CONT.time_dev_utc);
    if (isTimed && !origin.isRadio && time.isValid())
        origin.deviceTime = std::chrono::milliseconds(time.toMSecsSinceEpoch());
    return origin;
}

Kinship KinshipOf(const ReportOrigin& report, const ReportOrigin& earlier, const ReportOrigin& since)
{
    const bool isTimed = report.deviceTime && earlier.deviceTime && since.deviceTime;
    if (isTimed && (report.deviceTime != earlier.deviceTime || report.deviceTime != since.deviceTime)) {
        const bool isLater = report.deviceTime > earlier.deviceTime && report.deviceTime >= since.deviceTime;
        return isLater ? Kinship::New : Kinship::Copy;
    }
    if (report.device != earlier.device || report.channel != earlier.channel)
        return Kinship::Unclear;
    if (report.packet != earlier.packet)
        return Kinship::New;
    if (since.packet != earlier.packet)
        return Kinship::Copy;
    // Some devices do not count their packets.
    return isTimed ? Kinship::Unclear : Kinship::New;
}
