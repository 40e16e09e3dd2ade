#include "station/events/texts/event_texts.h"

#include "common/text/format_text.h"
#include "station/core/is_among.h"
#include "station/core/records/net_mess.h"
#include "station/core/settings/program_settings.h"
#include "station/core/text/dev_event_text.h"
#include "station/core/text/hex_text.h"
#include "station/core/text/text_helpers.h"
#include "station/events/decoder/message_texts.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

constexpr quint32 kGrey = 0xBEBEBE;
constexpr quint32 kRed = 0x0000FF;
constexpr quint32 kBlue = 0xFF0000;
constexpr auto kNoText = "....";
constexpr auto kFireSuffix = "  (пож)";
constexpr auto kPanicSuffix = "  (ТРЕВ)";

struct CallForHelp {
    quint16 first;
    quint16 last;
    const char* suffix;
};

/// Contact ID signals that nobody causes by coming home.
constexpr CallForHelp kCallsForHelp[] = {
    {100, 100, "  (скорая)"}, {101, 109, "  (помощь)"}, {110, 119, kFireSuffix}, {120, 129, kPanicSuffix},
    {151, 151, "  (газ)"},    {153, 153, "  (холод)"},  {154, 154, "  (вода)"},  {158, 158, "  (жара)"},
    {159, 159, "  (холод)"},  {162, 162, "  (газ)"},
};

constexpr quint16 kFireZoneCodes[] = {kMessFire1, kMessFire2, kMessFireZoneFault};
constexpr auto kFireServiceRefusal = "<>При пожаре звоните 101: БЕЗОПАСНЫЙ ГОРОД отказал";

bool HasZone(quint32 mask, int zone)
{
    return (mask >> (zone - 1) & 1) != 0;
}

QChar ZoneMapCharacter(const s_ObjSimplVars& object, int zone)
{
    const bool twoDigits = zone >= 10;
    if (HasZone(object.ZONE_FIRE_MASK, zone))
        return twoDigits ? u'П' : u'п';
    if (HasZone(object.ZONE_ALARM_BUTTON_MASK, zone))
        return twoDigits ? u'Т' : u'т';
    return HasZone(object.JOINED_ZONEZ, zone) ? QChar('*') : QChar('0' + zone % 10);
}

QString WithoutTrailingFillers(QString text)
{
    while (text.endsWith('_') || text.endsWith(' '))
        text.chop(1);
    return text;
}

QString Compacted(const QString& text)
{
    static const QRegularExpression surplusBlanks("^ +|(?<= ) +");
    return WithoutTrailingFillers(text).remove(surplusBlanks);
}

/// The telephone that gets the compact form may lie beside the robber.
bool MayTellOfRobbery(EventTextForm form)
{
    return form == EventTextForm::Full;
}

/// Whoever reads only a signal's number must still see whom to send.
QString UnlistedNeed(s_CidCode signal, EventTextForm form)
{
    const bool isRobbery = signal.code / 10 == 12;
    return isRobbery && !MayTellOfRobbery(form) ? "" : CallForHelpSuffix(signal);
}

/// Builds the text of one row. Some texts bring a colour of their own.
class RowTextBuilder {
public:
    RowTextBuilder(const ReferenceData& data, const s_ProgramSettings& settings, const CJournalElement& row,
                   EventTextForm form)
        : m_data(data), m_settings(settings), m_row(row), m_form(form),
          m_object(data.m_Objects.m_a_ConditionsNP_GetRawPtr(row.address)),
          m_pattern(data.MessType(row.code).m_GetText()), m_color(ColorOfIndex(data, row.colorIndex))
    {
    }

    EventText Build()
    {
        const QString text = TextByKind();
        return {m_form == EventTextForm::Compact ? Compacted(text) : text, m_color};
    }

private:
    QString Fill(const auto&... values) const { return FormatText(m_pattern, values...); }
    quint8 LowByte() const { return m_row.dataWord & 0xFF; }
    QString User() const { return MakeUserNameText(m_data.m_Objects, m_row.address, m_row.user); }
    QString Zones() const { return MakeZoneMapText(m_data.m_Objects, m_row.address, m_row.dataWord, true); }
    QString ArmedZones() const { return m_settings.m_bDontShowMaskIn_DOSTUP_POSTANOVKA ? QString() : Zones(); }

    /// Also those beyond the ones that the card has.
    QString ZonesInAlarm() const
    {
        const auto map = [this](s_ObjAddr address) {
            return MakeZoneMapText(m_data.m_Objects, address, m_row.dataWord, false);
        };
        const QString listed = map(m_row.address);
        return WithoutTrailingFillers(listed + map({}).mid(listed.size()));
    }

    QString InColor(const QString& text, quint8 colorIndex)
    {
        m_color = ColorOfIndex(m_data, colorIndex);
        return text;
    }

    QString TextByKind()
    {
        switch (m_row.kind) {
        case kMessKindSystem:
            return (m_row.fromReceiver ? "ir " : "") + SystemText();
        case kMessKindOperator:
            return OperatorText();
        case kMessKindDevice:
            if (m_form == EventTextForm::Full && m_row.busSubAddress)
                return DeviceText() + FormatText(" (у%d)", *m_row.busSubAddress);
            return DeviceText();
        default:
            return FormatText(".. .. .. (NUA=%d)", static_cast<quint8>(m_row.kind));
        }
    }

    QString SystemText() const
    {
        constexpr quint16 kUnusedCode = 278;
        switch (m_row.code) {
        case kSysProtectionLost:
        case kSysTestLost:
            return LossText();
        case kSysJournalSavedByOperator:
            return Fill(m_row.operatorNumber);
        case kSysOutputCommand:
        case kSysWorkstationStarted:
        case kSysWorkstationStopped:
            return Fill(m_row.dataWord);
        case kSysModemError:
            return Fill(m_row.comment);
        case kSysFireMonitoringLost:
            return m_row.address.IsNull() || m_row.address == kControlPanelAddr ? m_pattern : kFireServiceRefusal;
        case kSysNoArmSignal:
        case kUnusedCode:
            return kNoText;
        default:
            return m_row.code >= kSysLinkRestored && m_row.code <= kSysFireMonitoringRestored ? m_pattern : kNoText;
        }
    }

    QString LossText() const
    {
        if (!m_object || !m_object->IsImportant())
            return Fill("", "");
        return Fill(" ВНИМАНИЕ!!! ",
                    m_object->CHANCTRL_ON == kImportantObject ? " (важный объект)" : " (особо важный объект)");
    }

    QString OperatorText() const
    {
        const quint8 who = m_row.operatorNumber;
        const auto isIn = [code = m_row.code](quint16 first, quint16 last) { return code >= first && code <= last; };
        const auto is = [code = m_row.code](quint16 other) { return code == other; };

        if (isIn(kOperMainsLost, kOperAlarmIgnoringOff) || is(kOperForcedAcknowledgement) ||
            isIn(kOperTamperIgnoringOn, kOperRadioBatteryIgnoringOff) || is(kOperInspectionEnded))
            return Fill(who);
        if (isIn(kOperObjectChanged, kOperObjectDeleted) || is(kOperObjectRenumbered)) {
            const s_ObjAddr address = m_row.address.IsValid() ? m_row.address : s_ObjAddr{};
            return Fill(who, address.NOMER, address.RAZDEL);
        }
        if (isIn(kOperMaintenance1Hour, kOperMaintenanceOff) || is(kOperMaintenanceOn))
            return Fill(who, m_row.DurationText());
        if (is(kOperTeamCalled))
            return Fill(TeamName(), who) + (m_row.dataWord != 0 ? ". Без СМС" : "");
        if (isIn(kOperZoneSwitchedOn, kOperZoneRestored))
            return Fill(m_row.dataWord != 0 ? FormatText("зона %d", m_row.dataWord) : "некоторых зон", who);
        return kNoText;
    }

    QString TeamName() const
    {
        const auto team = m_data.m_a_Gbrs.find(m_row.teamNumber);
        return team != m_data.m_a_Gbrs.end() ? team->second.GBR_NAME : FormatText("ГБР ??? (num=%d)", m_row.teamNumber);
    }

    QString DeviceText()
    {
        switch (DeviceCodeOf(m_row.code).data) {
        case CodeData::Unknown:
            break;
        case CodeData::AsItStands:
            return m_pattern;
        case CodeData::Nothing:
            return Fill();
        case CodeData::Number:
            return Fill(m_row.dataWord);
        case CodeData::SignedByte:
            return Fill(static_cast<qint8>(LowByte()));
        case CodeData::Access:
            return FormatText(AccessPattern(), ArmedZones(), User());
        case CodeData::ZonesAndUser:
            return Fill(ArmedZones(), User());
        case CodeData::Disarming:
            return Fill(m_object && m_object->M_BIS_J_SERIES ? ArmedZones() : QString(), User());
        case CodeData::Zones:
            return Fill(m_row.code == kMessAlarmMask ? ZonesInAlarm() : Zones());
        case CodeData::User:
            return Fill(User());
        case CodeData::ByteAndUser:
            return Fill(LowByte(), User());
        case CodeData::ZoneNumber:
            return Fill(ZoneNumberText(m_row.dataWord));
        case CodeData::ZoneViolation:
            return ZoneText(&s_ObjAddEventItem::onBreak);
        case CodeData::ZoneRestoral:
            return ZoneText(&s_ObjAddEventItem::onRestore);
        case CodeData::BusDevice:
            return m_pattern + BusDeviceName();
        case CodeData::TamperSource:
        case CodeData::KeypadLineSource:
        case CodeData::RadioSource:
        case CodeData::Information:
        case CodeData::Error:
            return SourceText();
        case CodeData::Code4p2:
            return Code4p2Text();
        case CodeData::ContactId:
            return SignalText();
        case CodeData::AccessControl:
            return AcsAccessText(m_row.dataWord);
        case CodeData::Parameter:
            return OutputsStateText(LowByte(), m_row.dataWord >> 8);
        case CodeData::Thermostat:
            return m_pattern + ThermostatModeText(m_row.dataWord);
        }
        return FormatText("Неизвестный тип сообщения, 0x%02X", m_row.code);
    }

    /// At an object with access zones, the same message stands for a disarming when it names none of them.
    QString AccessPattern() const
    {
        if (!m_object || m_object->ZONE_ODS_MASK == 0)
            return m_pattern;
        return (m_object->ZONE_ODS_MASK & m_row.dataWord) != 0 ? ".Доступ  %s %s" : ".Снятие  %s %s";
    }

    QString ZoneText(s_ObjAddEventPart s_ObjAddEventItem::*part)
    {
        const s_ObjAddEventItem* own = m_object ? ObjCond_FindAddEvent(*m_object, m_row.dataWord) : nullptr;
        const QString kinds = MakeZoneTypeSuffix(m_data.m_Objects, m_row.address, m_row.dataWord);
        const QString standard = Fill(ZoneNumberText(m_row.dataWord) + kinds);
        if (!own || (own->*part).text.isEmpty())
            return standard;

        // A zone has one text for all that goes wrong in it, mostly the name of a room. Alone it would hide a fire or a
        // robbery, or make a fire of a faulty detector.
        const auto& [text, color, quit] = own->*part;
        const bool isFire = kinds.contains(kFireSuffix) || IsAmong(m_row.code, kFireZoneCodes);
        const bool isRobbery = kinds.contains(kPanicSuffix) || m_row.code == kMessPanicButton;
        const bool isToldFirst =
            part == &s_ObjAddEventItem::onBreak && (isFire || (isRobbery && MayTellOfRobbery(m_form)));
        return InColor(isToldFirst ? standard + ": " + text : text, color);
    }

    QString BusDeviceName()
    {
        if (!m_object)
            return FormatText("№ %d", LowByte());
        const auto device = m_object->OBX.find(LowByte());
        if (device == m_object->OBX.end())
            return FormatText("№ %d", m_row.dataWord);
        return InColor(device->second.text, device->second.colorIndex);
    }

    QString SourceText()
    {
        constexpr quint16 kRedSource = 247;
        constexpr quint16 kBlueSource = 248;
        if (m_row.dataWord == kRedSource || m_row.dataWord == kBlueSource)
            m_color = m_row.dataWord == kRedSource ? kRed : kBlue;
        return m_a_DevEventText_ByCode(m_row.code, m_row.dataWord, DevEventTextMode::PatternOrSource);
    }

    /// Of an event that the object's table lacks. The operator must not overlook one that has raised the alarm.
    quint32 UnlistedColor() const { return m_row.QuitReasonIs1or3or4() ? kRed : kGrey; }

    QString Code4p2Text()
    {
        m_color = UnlistedColor();
        if (!m_object || m_object->DEVICE_TYPE != kDeviceType4p2)
            return Fill(FormatText("событие  %s (объект НЕ 4+2 !)", TwoDigitCodeText(LowByte())));
        const s_Obj4p2Item* item = Find4p2Item(m_object->F_4P2, m_row.dataWord);
        return item ? InColor(item->text, item->colorIndex) : Fill(FormatText("событие  %x", LowByte()));
    }

    QString SignalText()
    {
        const ContactIdText signal = ContactIdEventText(m_data.m_EventCodes, m_object ? m_object->DEVICE_TYPE : 0,
                                                        m_row.contactId, m_row.dataWord, m_form);
        m_color = signal.colorIndex ? ColorOfIndex(m_data, *signal.colorIndex) : UnlistedColor();
        return signal.text;
    }

    const ReferenceData& m_data;
    const s_ProgramSettings& m_settings;
    const CJournalElement& m_row;
    const EventTextForm m_form;
    const CObjectCondition* m_object;
    QString m_pattern;
    quint32 m_color;
};

} // namespace

EventText MakeEventTextForObject(const ReferenceData& data, const s_ProgramSettings& settings,
                                 const CJournalElement& row, EventTextForm form)
{
    return RowTextBuilder(data, settings, row, form).Build();
}

quint32 GetEventCodeColor(const ReferenceData& data, quint16 code, quint32 defaultColor)
{
    const auto type = data.m_a_MessTypes.find(code);
    if (type == data.m_a_MessTypes.end() || !type->second.USER_COLOR_USED)
        return defaultColor;
    return ColorOfIndex(data, type->second.USER_COLOR_INDX);
}

quint32 ColorOfIndex(const ReferenceData& data, quint8 colorIndex)
{
    const auto color = data.m_a_Colors.find(colorIndex);
    return color != data.m_a_Colors.end() ? color->second.COLOR_CODE : 0;
}

QString MakeZoneMapText(const CZV3ObjectsList& objects, s_ObjAddr address, quint16 zoneMask, bool trim)
{
    constexpr s_ObjSimplVars kUnknownObject{.ZONE_BEING_MASK = 0xFFFF};
    const CObjectCondition* found = objects.m_a_ConditionsNP_GetRawPtr(address);
    const s_ObjSimplVars& object = found ? *found : kUnknownObject;

    QString text;
    for (int zone = 1; zone <= kMaskZoneCount && object.ZONE_BEING_MASK >> (zone - 1) != 0; ++zone)
        text += HasZone(zoneMask, zone) ? ZoneMapCharacter(object, zone) : '_';
    return trim ? WithoutTrailingFillers(text) : text;
}

QString ZoneNumberText(quint16 dataWord)
{
    return dataWord != 0 ? QString::number(dataWord & 0xFF) : QString();
}

QString MakeZoneTypeSuffix(const CZV3ObjectsList& objects, s_ObjAddr address, int zone)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object || zone < 1)
        return {};
    if (zone > kMaskZoneCount)
        return ObjCond_IsZoneInSet256(*object, zone) ? "  (вх)" : "";

    const std::pair<quint32, const char*> kinds[] = {{object->ZONE_ENTER_MASK, "  (вх)"},
                                                     {object->ZONE_PASSAGE_MASK, "  (пр)"},
                                                     {object->ZONE_FIRE_MASK, kFireSuffix},
                                                     {object->ZONE_ALARM_BUTTON_MASK, kPanicSuffix}};
    QString text;
    for (const auto& [mask, suffix] : kinds) {
        if (HasZone(mask, zone))
            text += suffix;
    }
    return text;
}

QString MakeUserNameText(const CZV3ObjectsList& objects, s_ObjAddr address, int user)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address);
    return object ? ObjUsers_GetUserNameText(object->m_CItemsList_RESPONSIBLE_PERSON, user, object->DEVICE_TYPE)
                  : ObjUsers_GetUserNameText({}, user, 0);
}

QString CallForHelpSuffix(s_CidCode signal)
{
    const auto call = std::ranges::find_if(kCallsForHelp, [signal](const CallForHelp& item) {
        return signal.code >= item.first && signal.code <= item.last;
    });
    return signal.restoral || call == std::end(kCallsForHelp) ? "" : call->suffix;
}

ContactIdText ContactIdEventText(const CEventCodeDict& signalTable, quint16 deviceType, quint32 contactId,
                                 quint16 dataWord, EventTextForm form)
{
    const s_CidCode key = s_CidCode::FromValue(contactId);
    const QString need = UnlistedNeed(key, form);
    // The journal's column and a modem's SMS have room for the beginning only.
    if (!IsContactIdDeviceType(deviceType))
        return {(need + " (объект НЕ Contact ID (не PointID) !) " + CidPointText(key, dataWord)).trimmed()};
    if (const auto entry = signalTable.FindEntry(deviceType, key))
        return {entry->FormatText(dataWord), entry->colorIndex};
    return {CidPointText(key, dataWord) + need};
}
