#include "station/console/lamps/object_menu.h"

#include "station/console/lamps/lamp_pictures.h"
#include "station/database/station_state.h"
#include "station/editors/tools/high_zones_dialog.h"
#include "station/editors/tools/response_team_dialog.h"
#include "station/objects/feedback_packet.h"
#include "station/objects/lamps/lamp_filter.h"
#include "station/objects/reference_data.h"

#include <QHostAddress>

#include <bit>

namespace {

constexpr quint8 kAskStateCommand = 1;
constexpr quint8 kArmCommand = 3;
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
    if (object.bObjectIsIgnored)
        return;

    addSeparator();
    AddResponseItems();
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
    action->setEnabled(item.enabled && MayControlObjects(m_context.state));
    action->setCheckable(item.marked);
    action->setChecked(item.marked);
    if (item.highlighted) {
        QFont bold = font();
        bold.setBold(true);
        action->setFont(bold);
    }
    return action;
}

std::function<void()> ObjectMenu::Event(OperatorEventCode code, int zone) const
{
    return [this, code, zone] { m_commands.Raise(code, {.zone = static_cast<quint8>(zone)}); };
}

bool ObjectMenu::Has(quint32 right) const
{
    return m_context.state.m_curOperator.Has(right);
}

void ObjectMenu::AddHeading(const CObjectCondition& object)
{
    const DeviceEndpoint endpoint = ObjCond_FbckEndpoint(object);
    const quint64 imei = ObjItemsMap_FindFirstUsed(object.m_CItemsList_IMEI_OF_OBJECT).value_or(s_ObjImeiItem{}).IMEI;
    addAction(QString("Объект %1 %2")
                  .arg(GetDisplayTextForRec(m_address, object), object.bObjectIsIgnored ? "ОТКЛЮЧЕН" : "подключен"));
    addAction(QString("IP %1:%2").arg(QHostAddress(endpoint.ip).toString()).arg(endpoint.port));
    addAction(QString("imei=%1, grID=%2, dis=%3").arg(imei).arg(object.m_GroupId).arg(object.m_District));
    Add(this, {"clearImeis", "сбросить imei", [this] { m_commands.ClearImeis(); }});
}

void ObjectMenu::AddResponseItems()
{
    const auto callTeam = [this] { C_GBR_Send_Dialog(parentWidget(), m_processor, m_address).Run(); };
    Add(this, {.name = "responseTeam", .text = "Группа быстрого реагирования", .run = callTeam, .marked = true})
        ->setIcon(MarkOf(kLampNotAcknowledged));
    if (Has(J_patrul)) {
        Add(this, {"patrol", "Патруль", Event(kOperPatrol)});
        Add(this, {"inspectionEnded", ">>>Конец осмотра", Event(kOperInspectionEnded)});
    }
    addSeparator();
    Add(this, {"clearBottomRows", "Удалить сообщения из нижней таблицы", [this] { m_commands.ClearBottomRows(); },
               Has(J_quiting)});
}

void ObjectMenu::AddMaintenance()
{
    const s_IntervalReglament& maintenance = m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(m_address)->reglament;
    QMenu* menu = addMenu(maintenance.FormatRemaining());
    if (maintenance.IsRunning()) {
        Add(menu, {"maintenanceOff", "отключить", Event(kOperMaintenanceOff)});
        return;
    }
    for (const auto& [text, period] : kMaintenancePeriods) {
        Add(menu,
            {QString("maintenance%1").arg(period.count()), text,
             [this, duration = period] { m_commands.StartMaintenance(duration); }, m_commands.IsMaintenanceAllowed()});
    }
}

void ObjectMenu::AddStateMarks(const CObjectCondition& object)
{
    const bool armed = object.m_bIsArmed;
    Add(this,
        {"armed", "объект поставлен на охрану", Event(armed ? kOperDisarmed : kOperArmed), Has(J_postanovka), armed});
    AddMaintenance();
    addSeparator();

    const bool batteryDown = object.Has(LampFlag::BatteryDown);
    const bool mainsDown = object.Has(LampFlag::MainsDown);
    const bool fire = object.Has(LampFlag::Fire);
    Add(this, {"battery", "аккумулятор есть", Event(batteryDown ? kOperBatteryRestored : kOperBatteryLow), Has(J_accum),
               !batteryDown, batteryDown});
    Add(this, {"mains", "220 есть", Event(mainsDown ? kOperMainsRestored : kOperMainsLost), Has(J_220), !mainsDown,
               mainsDown});
    Add(this, {"fire", "Внимание пожар", [this, fire] { m_commands.SetFire(!fire); }, Has(J_fire), fire, fire});
    addSeparator();

    const s_ObjTimers& timers = *m_context.data.m_Objects.m_a_ObjTimers_GetRawPtr(m_address);
    Add(this, {"periodics", armed ? "Охранные есть" : "Тестовые есть",
               [this, armed] { m_commands.RestorePeriodics(armed ? kOperProtectionRestored : kOperTestRestored); },
               Has(J_test_zorvan), !(armed ? timers.protection.IsDue() : timers.test.IsDue())});
}

void ObjectMenu::AddDeviceCommands(const CObjectCondition& object)
{
    const s_ObjFeedbackProps& feedback = object.m_FeedBackProps;
    if (!m_context.state.IsServer() || !feedback.HasRoute() || !Has(J_sendFBfrLampz))
        return;

    QMenu* menu = addMenu("КОМАНДЫ ДЛЯ ОБЪЕКТА");
    Add(menu, {"armDevice", "ПОСТАНОВКА на охрану", [this] { m_commands.SendToDevice(kArmCommand); },
               feedback.Has(kFbckArmFromStation) && Has(J_postanovka)});
    for (quint8 outlet = 1; outlet <= kOutletCount; ++outlet) {
        Add(menu, {QString("outlet%1").arg(outlet), QString("Управление выходом (команда №%1)").arg(outlet),
                   [this, outlet] { m_commands.SendToDevice(FeedbackCommand::kSwitchOutlet, outlet); },
                   feedback.Has(kFbckOutletCommands)});
    }
    Add(this, {"askState", "запрос состояния", [this] { m_commands.SendToDevice(kAskStateCommand); }});
}

void ObjectMenu::AddIgnoring(const CObjectCondition& object)
{
    if (m_context.state.m_settings.m_bOnceObjectQuiting) {
        const bool ignored = object.m_bAlarmsIgnored;
        QAction* action = Add(this, {"ignoreAlarms", "игнорирование тревожных сообщений (ИТС)",
                                     [this, ignored] { m_commands.SetAlarmsIgnored(!ignored); },
                                     ignored || m_commands.CanIgnoreAlarms(), ignored});
        if (ignored)
            action->setIcon(MarkOf(kLampAlarmsIgnored));
    }
    const bool tampers = object.Has(ObjectOption::CalmTampers);
    const bool batteries = object.Has(ObjectOption::CalmRadioBatteries);
    Add(this, {.name = "ignoreTampers",
               .text = "игнорирование нарушения ТЕМПЕРА",
               .run = Event(tampers ? kOperTamperIgnoringOff : kOperTamperIgnoringOn),
               .marked = tampers});
    Add(this, {.name = "ignoreRadioBatteries",
               .text = "игнорирование разряда батареи РД и брелков",
               .run = Event(batteries ? kOperRadioBatteryIgnoringOff : kOperRadioBatteryIgnoringOn),
               .marked = batteries});
}

void ObjectMenu::AddZoneRestoring(const CObjectCondition& object)
{
    if (!Has(J_alarmed_broken))
        return;
    const auto addZones = [this](quint32 mask, const QString& name, const QString& text, LampCode mark) {
        for (int zone = 1; zone <= kMaskZoneCount; ++zone) {
            if (HasZone(mask, zone)) {
                Add(this, {.name = name.arg(zone),
                           .text = text.arg(zone),
                           .run = Event(kOperZoneRestored, zone),
                           .marked = true})
                    ->setIcon(MarkOf(mark));
            }
        }
    };
    addZones(object.ma_BZM, "restoreFault%1", "восстановить неисправную зону %1", kLampTrouble | kLampDisarmed);
    addZones(object.ma_AZM, "restoreAlarm%1", "восстановить тревожные зоны %1", kLampNoTrouble | kLampAlarm);
}

void ObjectMenu::AddZoneSwitches(const CObjectCondition& object, bool configuratorBusy)
{
    if (!Has(J_zonez))
        return;
    if (object.ZONE_BEING_MASK != 0) {
        QMenu* menu = addMenu("Отключенные зоны");
        menu->setEnabled(!configuratorBusy);
        const quint32 fixed = HiddenZonesOf(m_context.data, object);
        const int lastZone = std::min(int(std::bit_width(object.ZONE_BEING_MASK)), kMaskZoneCount);
        for (int zone = 1; zone <= lastZone; ++zone) {
            const bool off = HasZone(object.ZONE_SHUTDOWN_MASK, zone);
            Add(menu, {QString("zone%1").arg(zone), QString("зона %1").arg(zone),
                       Event(off ? kOperZoneSwitchedOn : kOperZoneSwitchedOff, zone), !HasZone(fixed, zone), off});
        }
    }
    if (m_context.state.IsServer())
        Add(this, {"highZones", "зоны с номером больше 16", [this] { EditHighZones(); }});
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
