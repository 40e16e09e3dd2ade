#include "station/events/actions/notices/cabinet.h"

#include "station/database/station_state.h"
#include "station/events/event_context.h"
#include "station/objects/objects_list.h"

namespace {

quint32 StatusBits(const CObjectCondition& object, const s_ObjTimers& timers)
{
    if (object.bObjectIsIgnored)
        return kStatusIgnored;

    const bool mainsDown = object.Has(LampFlag::MainsDown);
    const bool batteryDown = object.Has(LampFlag::BatteryDown);
    const std::pair<ObjectStatusBit, bool> states[] = {
        {kStatusArmed, object.m_bIsArmed},
        {kStatusAlarm, (object.ma_AZM & object.ZONE_BEING_MASK) != 0},
        {kStatusTrouble, object.Has(LampFlag::Fire) || mainsDown || batteryDown || object.ma_BZM != 0},
        {kStatusMainsDown, mainsDown},
        {kStatusBatteryDown, batteryDown},
        {kStatusTestLost, timers.test.IsDue()},
        {kStatusProtectionLost, timers.protection.IsDue()},
        {kStatusNotDisarmedInTime, object.Has(ObjectLiveFlag::DisarmDelay) && timers.access.IsDue()},
        {kStatusNotAcknowledged, object.Has(LampFlag::NotAcknowledged)},
        {kStatusDebtor, object.Has(ObjectOption::Debtor)},
    };
    quint32 bits = 0;
    for (const auto& [bit, holds] : states) {
        if (holds)
            bits |= bit;
    }
    return bits;
}

} // namespace

std::optional<ObjectStatusBlock> InsertObjectStatusForJsonUsing(const CZV3ObjectsList& objects, s_ObjAddr address)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object)
        return std::nullopt;
    return ObjectStatusBlock{
        .statusBits = StatusBits(*object, *objects.m_a_ObjTimers_GetRawPtr(address)),
        .ZONE_BEING_MASK = object->ZONE_BEING_MASK,
        .ZONE_ENTER_MASK = object->ZONE_ENTER_MASK,
        .ZONE_SHUTDOWN_MASK = object->ZONE_SHUTDOWN_MASK,
        .ZONE_FIRE_MASK = object->ZONE_FIRE_MASK,
        .ZONE_ALARM_BUTTON_MASK = object->ZONE_ALARM_BUTTON_MASK,
        .ZONE_PASSAGE_MASK = object->ZONE_PASSAGE_MASK,
        .ZONE_ODS_MASK = object->ZONE_ODS_MASK,
        .ma_BZM = object->ma_BZM,
        .ma_AZM = object->ma_AZM,
        .ma_GZM = object->ma_GZM,
    };
}

void CZorvanNView_ProMes_SendMesToBaseLog_NAU__SendToPrivateCabinet(EventContext& context, const JournalInsert& row)
{
    const s_ProgramSettings& settings = context.state.m_settings;
    if (!context.outputs.cabinet || !settings.m_Cabinet_ison || row.kind != kMessKindDevice)
        return;
    const bool isRegistered = row.status.has_value();
    if (isRegistered || settings.m_Cabinet_send_unreg_obj)
        context.outputs.cabinet->Push(row);
}

void SendToPrivateCabinet(EventContext& context, const Acknowledgement& acknowledgement)
{
    if (!context.outputs.cabinet || !context.state.IsServer() || !context.state.m_settings.m_Cabinet_ison)
        return;
    JournalInsert line;
    line.kind = kMessKindAcknowledgement;
    line.timeUtc = GetUtcNowTimeKey();
    line.rowIdText = QString::number(acknowledgement.id);
    line.operatorIdText = QString::number(acknowledgement.operatorNumber);
    context.outputs.cabinet->Push(line);
}
