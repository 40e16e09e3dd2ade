#include "station/console/lamps/object_menu.h"

#include "station/console/lamps/lamp_pictures.h"
#include "station/database/station_state.h"
#include "station/editors/tools/high_zones_dialog.h"
#include "station/editors/tools/response_team_dialog.h"
#include "station/events/commands/command_rules.h"
#include "station/objects/feedback_packet.h"
#include "station/objects/lamps/lamp_filter.h"
#include "station/objects/reference_data.h"

#include <QApplication>
#include <QHostAddress>

#include <bit>

namespace {

constexpr quint8 kOutletCount = 8;
constexpr int kMarkSide = 16;

constexpr std::pair<const char*, std::chrono::hours> kMaintenancePeriods[] = {
    {"1 час", 1h}, {"3 часа", 3h}, {"5 часов", 5h}};

/// The lamp that the item is about stands in place of its check mark.
QIcon MarkOf(LampCode code)
{
    return QPixmap::fromImage(CNewLampDialog_DrawLampBitmap(code, kMarkSide));
}

bool HasZone(quint32 mask, int zone)
{
    return (mask >> (zone - 1) & 1) != 0;
}

} // namespace

ObjectMenu::ObjectMenu(QWidget* owner, MessageProcessor& processor, s_ObjAddr address, bool configuratorBusy)
    : QMenu(owner), m_processor(processor), m_context(processor.Context()), m_address(address),
      m_commands(processor, address)
{
    setObjectName("objectMenu");
    const CObjectCondition& object = *m_commands.Object();
    AddHeading(object);
    addSeparator();
    if (object.bObjectIsIgnored) {
        AddClearing();
        return;
    }

    AddResponseItems();
    addSeparator();
    AddClearing();
    addSeparator();
    AddStateMarks(object);
    addSeparator();
    AddDeviceCommands(object);
    addSeparator();
    AddIgnoring(object);
    addSeparator();
    AddZoneRestoring(object);
    addSeparator();
    AddZoneSwitches(object, configuratorBusy);
}

QAction* ObjectMenu::Add(QMenu* menu, const Item& item) const
{
    QAction* action = AddCommand(menu, item.name, item.text, item.run);
    action->setEnabled(bool(item.permission));
    action->setToolTip(item.permission.Reason());
    menu->setToolTipsVisible(true);
    action->setCheckable(item.marked);
    action->setChecked(item.marked);
    if (item.highlighted) {
        QFont bold = font();
        bold.setBold(true);
        action->setFont(bold);
    }
    return action;
}

ObjectMenu::Item ObjectMenu::Event(const QString& name, const QString& text, OperatorEventCode code, bool marked,
                                   int zone) const
{
    return {name, text, [this, code, zone] { m_commands.Raise(code, {.zone = static_cast<quint8>(zone)}); },
            m_commands.Check(code), marked};
}

ObjectMenu::Item ObjectMenu::PanelCommand(const QString& name, const QString& text, OperatorCommand command,
                                          quint8 value) const
{
    return {name, text,
            [=, this, shown = ObjectNames(*m_commands.Object())] {
                SendPanelCommand(m_context, shown, {m_address, quint8(command), value});
            },
            CheckPanelCommand(m_context, command, m_address)};
}

bool ObjectMenu::IsOffered(Action action) const
{
    return bool(CheckOperator(action, m_context.state.m_curOperator));
}

void ObjectMenu::AddHeading(const CObjectCondition& object)
{
    const DeviceEndpoint endpoint = ObjCond_FbckEndpoint(object);
    const quint64 imei = ObjItemsMap_FindFirstUsed(object.m_CItemsList_IMEI_OF_OBJECT).value_or(s_ObjImeiItem{}).IMEI;
    addAction(QString("Объект %1 %2")
                  .arg(GetDisplayTextForRec(m_address, object), object.bObjectIsIgnored ? "ОТКЛЮЧЕН" : "подключен"));
    addAction(QString("IP %1:%2").arg(QHostAddress(endpoint.ip).toString()).arg(endpoint.port));
    addAction(QString("imei=%1, grID=%2, dis=%3").arg(imei).arg(object.m_GroupId).arg(object.m_District));
    const Permission control = CheckProcessing(m_context, Action::ControlObject);
    if (!control)
        addAction(control.Reason());
    Add(this, {"clearImeis", "сбросить imei", [this] { m_commands.ClearImeis(); }, control});
}

void ObjectMenu::AddResponseItems()
{
    const auto callTeam = [this] { C_GBR_Send_Dialog(parentWidget(), m_context.data, m_address, m_commands).Run(); };
    Add(this, {"responseTeam", "Группа быстрого реагирования", callTeam, m_commands.Check(kOperTeamCalled), true})
        ->setIcon(MarkOf(kLampNotAcknowledged));
    if (IsOffered(Action::Patrol)) {
        Add(this, Event("patrol", "Патруль", kOperPatrol));
        Add(this, Event("inspectionEnded", ">>>Конец осмотра", kOperInspectionEnded));
    }
}

/// The alarms of an object that has been switched off stay in the lower table until somebody removes them.
void ObjectMenu::AddClearing()
{
    Add(this, {"clearBottomRows", "Удалить сообщения из нижней таблицы", [this] { m_commands.ClearBottomRows(); },
               CheckProcessing(m_context, Action::ClearAlarmRows)});
}

void ObjectMenu::AddMaintenance()
{
    const s_IntervalReglament& maintenance = m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(m_address)->reglament;
    QMenu* menu = addMenu(maintenance.FormatRemaining());
    if (maintenance.IsRunning()) {
        Add(menu, Event("maintenanceOff", "отключить", kOperMaintenanceOff));
        return;
    }
    for (const auto& [text, period] : kMaintenancePeriods) {
        Add(menu, {QString("maintenance%1").arg(period.count()), text,
                   [this, duration = period] { m_commands.StartMaintenance(duration); },
                   m_commands.Check(kOperMaintenanceOn)});
    }
}

void ObjectMenu::AddStateMarks(const CObjectCondition& object)
{
    const bool armed = object.m_bIsArmed;
    Add(this, Event("armed", "объект поставлен на охрану", armed ? kOperDisarmed : kOperArmed, armed));
    AddMaintenance();
    addSeparator();

    const auto addSupply = [this](const QString& name, const QString& text, bool down, OperatorEventCode toggle) {
        Item item = Event(name, text, toggle, !down);
        item.highlighted = down;
        Add(this, item);
    };
    const bool batteryDown = object.Has(LampFlag::BatteryDown);
    const bool mainsDown = object.Has(LampFlag::MainsDown);
    const bool fire = object.Has(LampFlag::Fire);
    addSupply("battery", "аккумулятор есть", batteryDown, batteryDown ? kOperBatteryRestored : kOperBatteryLow);
    addSupply("mains", "220 есть", mainsDown, mainsDown ? kOperMainsRestored : kOperMainsLost);
    Add(this, {"fire", "Внимание пожар", [this, fire] { m_commands.SetFire(!fire); },
               m_commands.Check(fire ? kOperFireCleared : kOperFireSet), fire, fire});
    addSeparator();

    const s_ObjTimers& timers = *m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(m_address);
    const OperatorEventCode restored = armed ? kOperProtectionRestored : kOperTestRestored;
    Add(this, {"periodics", armed ? "Охранные есть" : "Тестовые есть",
               [this, restored] { m_commands.RestorePeriodics(restored); }, m_commands.Check(restored),
               !(armed ? timers.protection.IsDue() : timers.test.IsDue())});
}

void ObjectMenu::AddDeviceCommands(const CObjectCondition& object)
{
    if (!m_context.state.IsServer() || !object.m_FeedBackProps.HasRoute() || !IsOffered(Action::CommandPanel))
        return;

    QMenu* menu = addMenu("КОМАНДЫ ДЛЯ ОБЪЕКТА");
    Add(menu, PanelCommand("armDevice", "ПОСТАНОВКА на охрану", OperatorCommand::Arm));
    for (quint8 outlet = 1; outlet <= kOutletCount; ++outlet) {
        Add(menu, PanelCommand(QString("outlet%1").arg(outlet), QString("Управление выходом (команда №%1)").arg(outlet),
                               OperatorCommand::Numbered, outlet));
    }
    Add(this, PanelCommand("askState", "запрос состояния", OperatorCommand::AskState));
}

void ObjectMenu::AddIgnoring(const CObjectCondition& object)
{
    if (m_context.state.m_settings.m_bOnceObjectQuiting) {
        const bool ignored = m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(m_address)->AreAlarmsIgnored();
        QAction* action =
            Add(this, {"ignoreAlarms", "игнорирование тревожных сообщений (ИТС)",
                       [this, ignored] { m_commands.SetAlarmsIgnored(!ignored); },
                       m_commands.Check(ignored ? kOperAlarmIgnoringOff : kOperAlarmIgnoringOn), ignored});
        if (ignored)
            action->setIcon(MarkOf(kLampAlarmsIgnored));
    }
    const bool tampers = object.Has(ObjectOption::CalmTampers);
    const bool batteries = object.Has(ObjectOption::CalmRadioBatteries);
    Add(this, Event("ignoreTampers", "игнорирование нарушения ТЕМПЕРА",
                    tampers ? kOperTamperIgnoringOff : kOperTamperIgnoringOn, tampers));
    Add(this, Event("ignoreRadioBatteries", "игнорирование разряда батареи РД и брелков",
                    batteries ? kOperRadioBatteryIgnoringOff : kOperRadioBatteryIgnoringOn, batteries));
}

void ObjectMenu::AddZoneRestoring(const CObjectCondition& object)
{
    if (!IsOffered(Action::RestoreZones))
        return;
    const auto addZones = [this](quint32 mask, const QString& name, const QString& text, LampCode mark) {
        for (int zone = 1; zone <= kMaskZoneCount; ++zone) {
            if (HasZone(mask, zone))
                Add(this, Event(name.arg(zone), text.arg(zone), kOperZoneRestored, true, zone))->setIcon(MarkOf(mark));
        }
    };
    addZones(object.ma_BZM, "restoreFault%1", "восстановить неисправную зону %1", kLampTrouble | kLampDisarmed);
    addZones(object.ma_AZM, "restoreAlarm%1", "восстановить тревожные зоны %1", kLampNoTrouble | kLampAlarm);
}

void ObjectMenu::AddZoneSwitches(const CObjectCondition& object, bool configuratorBusy)
{
    if (!IsOffered(Action::SwitchZones))
        return;
    if (object.ZONE_BEING_MASK != 0) {
        QMenu* menu = addMenu("Отключенные зоны");
        menu->setEnabled(!configuratorBusy);
        const quint32 fixed = HiddenZonesOf(m_context.data, object);
        const int lastZone = std::min(int(std::bit_width(object.ZONE_BEING_MASK)), kMaskZoneCount);
        for (int zone = 1; zone <= lastZone; ++zone) {
            const bool off = HasZone(object.ZONE_SHUTDOWN_MASK, zone);
            QAction* action = Add(menu, Event(QString("zone%1").arg(zone), QString("зона %1").arg(zone),
                                              off ? kOperZoneSwitchedOn : kOperZoneSwitchedOff, off, zone));
            if (HasZone(fixed, zone))
                action->setEnabled(false);
        }
    }
    if (m_context.state.IsServer()) {
        Add(this, {"highZones", "зоны с номером больше 16", [this] { EditHighZones(); },
                   m_commands.Check(kOperZoneSwitchedOff)});
    }
}

void ObjectMenu::EditHighZones()
{
    const CObjectCondition* object = m_commands.Object();
    if (!object)
        return;
    CZonezMore16dialog dialog(parentWidget(), object->m_OffZones17to96);
    if (dialog.Run())
        m_commands.SetHighZonesOff(dialog.Zones());
}
