#include "tests/support/station/alarm_records.h"

#include "platform/time/clock.h"

s_decoded_six_bytes AlarmRecord(s_ObjAddr address, quint16 code, std::optional<quint8> zone, std::optional<quint8> user)
{
    s_decoded_six_bytes record;
    record.bIsCorrect = true;
    record.CHAN.CanPRI = 254;
    record.CONT.time_dev_utc.FromDateTime(platform::UtcNow());
    AlarmAttributes& attributes = record.CONT.atr;
    attributes.uniqnum.address = {.n = address.NOMER, .p = address.RAZDEL};
    attributes.kyrMesCod = code;
    attributes.UserNum = user;
    if (zone) {
        attributes.ZoneNum = attributes.dataWord = *zone;
        attributes.dataBits = 8;
    }
    return record;
}
