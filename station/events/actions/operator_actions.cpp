#include "station/events/actions/operator_actions.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/actions/action_target.h"
#include "station/events/actions/notices/fire_monitoring.h"
#include "station/events/actions/notices/notifications.h"
#include "station/events/event_context.h"
#include "station/events/processing_record.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/object_rows.h"

namespace {

/// Only the server stores; the other workstations change their memory and get the row with their next reload.
bool Store(EventContext& context, const std::function<void()>& write)
{
    Database& db = context.state.m_db;
    if (!context.state.IsServer() || !db.IsOpen())
        return true;
    const Status stored = TryTransaction(db, write);
    if (!stored) {
        context.operatorInterface.Notify(
            {.text = "Команда не выполнена: не удалось записать изменение в базу.\n\n" + stored.Reason(),
             .severity = Severity::Error});
    }
    return bool(stored);
}

/// Stamps the changed rows, so that every workstation reloads them. `values` serve the assignments and the condition.
void UpdateObjects(EventContext& context, const QString& assignments, const QString& condition, SqlParams values)
{
    values.insert(values.begin(), NextChangeTimeInBase(context.state.m_db, WatchedTable::Objects));
    context.state.m_db.Execute("update OBJECTS set LASTCHANGETIME_UTC=?, " + assignments + " where " + condition,
                               values);
}

bool StoreColumn(ActionTarget& target, const QString& assignments, const SqlValue& value)
{
    return Store(target.context, [&] {
        // The marker of an object that has just been renumbered elsewhere must keep its time.
        UpdateObjects(target.context, assignments, "NOMER=? and RAZDEL=? and DELETED_MARK=0",
                      {value, target.address.NOMER, target.address.RAZDEL});
    });
}

bool SwitchOption(ActionTarget& target, ObjectOption option, const QString& column, bool on)
{
    if (!StoreColumn(target, column + "=?", on))
        return false;
    target.object.Set(option, on);
    return true;
}

quint32 ZoneBit(int zone)
{
    return zone >= 1 && zone <= 32 ? 1u << (zone - 1) : 0;
}

/// The lamp's mark of a switched-off zone comes back with every such change.
bool StoreSwitchedOffZones(ActionTarget& target, quint32 zones)
{
    if (!StoreColumn(target, "ZONE_SHUTDOWN_MASK=?, HIDE_SPECIAL_SYMB=0", SqlMask(zones)))
        return false;
    target.object.ZONE_SHUTDOWN_MASK = zones;
    target.object.Set(ObjectOption::HideSpecialSymbols, false);
    return true;
}

void SetArmedByOperator(ActionTarget& target, bool armed)
{
    target.SetArmed(armed);
    RestartInterval(target.timers.protection);
    RestartInterval(target.timers.test);
    if (armed)
        target.EndMaintenanceUnlessAllowed();
}

void ApplyToLiveState(ActionTarget& target, s_MessForProcessing& message)
{
    CObjectCondition& object = target.object;
    const quint16 code = message.m_wCode;
    switch (code) {
    case kOperMainsLost:
    case kOperMainsRestored:
        return object.Set(LampFlag::MainsDown, code == kOperMainsLost);
    case kOperBatteryLow:
    case kOperBatteryRestored:
        return object.Set(LampFlag::BatteryDown, code == kOperBatteryLow);
    case kOperArmed:
    case kOperDisarmed:
        return SetArmedByOperator(target, code == kOperArmed);
    case kOperFireSet:
    case kOperFireCleared:
        object.Set(LampFlag::Fire, code == kOperFireSet);
        if (code == kOperFireCleared)
            object.m_BurningZones.reset();
        target.outcome.alarmKindText = m_a_AlarmKindText_ForObject(target.settings, code, object, target.address);
        return target.MarkForFireService(code == kOperFireSet ? kFireMarkFire : kFireMarkRestored);
    case kOperTestRestored:
        return RestartInterval(target.timers.test);
    case kOperProtectionRestored:
        return RestartInterval(target.timers.protection);
    case kOperMaintenanceOff:
        message.m_wValue16 = 0;
        return target.timers.reglament.Stop();
    case kOperMaintenanceOn:
        return target.timers.reglament.SetIntervalMinutes(true, message.m_wValue16, false);
    case kOperZoneRestored:
        object.ma_BZM &= ~ZoneBit(message.m_byZone);
        object.ma_AZM &= ~ZoneBit(message.m_byZone);
        object.m_BurningZones.reset(message.m_byZone);
        return;
    default:
        break;
    }
}

/// In the order of the commands.
enum class Lamps { All, WithZonesOff, WithPeriodicsOff };

bool HasZonesOff(const ReferenceData& data, const CObjectCondition& object)
{
    const auto device = data.m_DevTypes.DevTypes_GetByType(object.DEVICE_TYPE);
    return device && (object.ZONE_SHUTDOWN_MASK & device->DEV_BZ_MASK & ~device->DEV_ALW_SZ_MASK) != 0;
}

std::vector<s_ObjAddr> SelectObjects(const ReferenceData& data, Lamps lamps)
{
    std::vector<s_ObjAddr> selected;
    data.m_Objects.ForEach([&](s_ObjAddr address, const CObjectCondition& object, const s_ObjTimers& timers) {
        const bool periodicsOff = !timers.test.IsEnabled() || !timers.protection.IsEnabled();
        if (lamps == Lamps::All || (lamps == Lamps::WithZonesOff ? HasZonesOff(data, object) : periodicsOff))
            selected.push_back(address);
    });
    return selected;
}

bool HideSpecialSymbols(EventContext& context, Lamps lamps, bool hide)
{
    const std::vector<s_ObjAddr> selected = SelectObjects(context.data, lamps);
    const bool stored = Store(context, [&] {
        const QString assignment = "HIDE_SPECIAL_SYMB=?";
        const QString differs = "HIDE_SPECIAL_SYMB<>? and DELETED_MARK=0";
        switch (lamps) {
        case Lamps::All:
            return UpdateObjects(context, assignment, differs, {hide, hide});
        case Lamps::WithPeriodicsOff:
            return UpdateObjects(context, assignment, differs + " and (IS_TEST<>1 or IS_MIN<>1)", {hide, hide});
        case Lamps::WithZonesOff:
            for (const auto& [number, partition] : selected)
                UpdateObjects(context, assignment, differs + " and NOMER=? and RAZDEL=?",
                              {hide, hide, number, partition});
        }
    });
    if (!stored)
        return false;
    for (const s_ObjAddr address : selected)
        context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address)->Set(ObjectOption::HideSpecialSymbols, hide);
    return true;
}

} // namespace

bool CZorvanNView_ProMes_SendMesToBaseLog_NAU__WithObject(EventContext& context, s_MessForProcessing& message,
                                                          s_MessOutcome& outcome)
{
    auto target = ActionTarget::Find(context, message.m_Addr, outcome);
    if (!target)
        return true;
    const quint16 code = message.m_wCode;
    switch (code) {
    case kOperTamperIgnoringOn:
    case kOperTamperIgnoringOff:
        return SwitchOption(*target, ObjectOption::CalmTampers, "M_BCALMDOWNTEMPERS", code == kOperTamperIgnoringOn);
    case kOperRadioBatteryIgnoringOn:
    case kOperRadioBatteryIgnoringOff:
        return SwitchOption(*target, ObjectOption::CalmRadioBatteries, "M_BCALMBATTRDNKEYRINGS",
                            code == kOperRadioBatteryIgnoringOn);
    case kOperZoneSwitchedOn:
        return StoreSwitchedOffZones(*target, target->object.ZONE_SHUTDOWN_MASK & ~ZoneBit(message.m_byZone));
    case kOperZoneSwitchedOff:
        return StoreSwitchedOffZones(*target, target->object.ZONE_SHUTDOWN_MASK | ZoneBit(message.m_byZone));
    default:
        break;
    }
    ApplyToLiveState(*target, message);
    return true;
}

bool CZorvanNView_ProMes_SendMesToBaseLog_NAU__cUT_HIDE_SPEC_SYMB(EventContext& context, quint16 command)
{
    if (command < kHideOnAll || command > kHideWherePeriodicsOff || !context.state.m_db.IsOpen())
        return true;
    return HideSpecialSymbols(context, Lamps(command - kHideOnAll), true);
}

bool CZorvanNView_ActionByULamp_SHOW_SymbolCommandCode_h(EventContext& context, quint16 command)
{
    if (command < kShowOnAll || command > kShowWherePeriodicsOff)
        return true;
    return HideSpecialSymbols(context, Lamps(command - kShowOnAll), false);
}

void TakeBackRefusedCommands(EventContext& context)
{
    context.data.m_Objects.ForEach([](s_ObjAddr, CObjectCondition&, s_ObjTimers& timers) { timers.ignoring.reset(); });

    const auto restore = [&context](const Row& row) {
        CObjectCondition* object = context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(ValidAddressOfRow(row));
        if (!object)
            return;
        object->ZONE_SHUTDOWN_MASK = row.Mask("ZONE_SHUTDOWN_MASK") & object->ZONE_BEING_MASK;
        object->Set(ObjectOption::HideSpecialSymbols, row.Bool("HIDE_SPECIAL_SYMB"));
        object->Set(ObjectOption::CalmTampers, row.Bool("M_BCALMDOWNTEMPERS"));
        object->Set(ObjectOption::CalmRadioBatteries, row.Bool("M_BCALMBATTRDNKEYRINGS"));
    };
    const Status read = TryDatabase([&] {
        context.state.m_db.ForEach("select NOMER, RAZDEL, ZONE_SHUTDOWN_MASK, HIDE_SPECIAL_SYMB, M_BCALMDOWNTEMPERS, "
                                   "M_BCALMBATTRDNKEYRINGS from OBJECTS where DELETED_MARK=0",
                                   {}, restore);
    });
    if (!read)
        qWarning("Refused commands were not taken back: %s", qUtf8Printable(read.Reason()));
    context.data.m_LampsChangedByReload = true;
}
