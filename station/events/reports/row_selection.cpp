#include "station/events/reports/row_selection.h"

#include "station/core/records/net_mess.h"
#include "station/core/text/text_helpers.h"
#include "station/events/journal/journal_element.h"
#include "station/objects/event_codes.h"
#include "station/objects/objects_list.h"
#include "station/objects/reference/device_types.h"

namespace {

constexpr quint8 kPeriodic4p2Action = 9;

bool IsPeriodic(const CJournalElement& element, const CObjectCondition* object)
{
    switch (element.code) {
    case kMessProtectionPeriodic:
    case kMessTestPeriodic:
    case kSysProtectionLost:
    case kSysTestLost:
    case kSysLinkRestored:
    case kSysControlByProtection:
    case kSysControlByTest:
        return true;
    default:
        break;
    }
    const s_Obj4p2Item* item =
        object && element.code == kMessCode4p2 ? Find4p2Item(object->F_4P2, element.dataWord) : nullptr;
    return item && item->action == kPeriodic4p2Action;
}

bool NamesUser(quint16 code)
{
    return code == kMessAccess || code == kMessArmed || code == kMessDisarmed;
}

/// What operators do to an object's card and zones.
bool ChangesObject(quint16 code)
{
    return (code >= kOperObjectChanged && code <= kOperObjectDeleted) ||
           (code >= kOperObjectRenumbered && code <= kOperRadioBatteryIgnoringOff) ||
           (code >= kOperZoneSwitchedOn && code <= kOperZoneRestored);
}

} // namespace

ReportRowSelection::ReportRowSelection(ReportKind kind, const ReportSettings& settings, const CZV3ObjectsList& objects)
    : m_kind(kind), m_settings(settings), m_objects(objects), m_numbers(settings.m_ObjNumbers.ParseToSet())
{
    const QDateTime now = platform::LocalNow();
    m_lastDays = {true, now.addDays(-settings.m_bySimpleDays).addMSecs(-now.time().msec()), now};
}

bool ReportRowSelection::IsObjectWanted(s_ObjAddr address) const
{
    const s_RepObjNumbers& filter = m_settings.m_ObjNumbers;
    return m_kind == ReportKind::Simple || !filter.m_bUse ||
           (address.RAZDEL == filter.m_byRazdel && m_numbers.contains(address.NOMER));
}

bool ReportRowSelection::IsElementWanted(const CJournalElement& element)
{
    if (m_kind == ReportKind::Simple)
        return element.kind == kMessKindDevice && m_lastDays.Admits(element.time);

    const CObjectCondition* object = m_objects.m_a_ConditionsNP_GetRawPtr(element.address);
    if (!IsInScope(element, object))
        return false;
    if (m_kind == ReportKind::OperatorActions)
        return IsWantedOperatorAction(element);
    return IsWantedMessage(element, object) && MatchesDescription(element.address, object);
}

bool ReportRowSelection::IsInScope(const CJournalElement& element, const CObjectCondition* object) const
{
    if (object && object->bObjectIsIgnored && !m_settings.m_bAllowOffedObjects)
        return false;
    const s_RepPeriod& period = m_settings.m_Period;
    // What a burglar has cut off comes in the morning, but belongs to the night.
    return period.Admits(element.time) || (element.time > period.m_dtEnd && period.Admits(element.EarlierDeviceTime()));
}

bool ReportRowSelection::IsWantedMessage(const CJournalElement& element, const CObjectCondition* object) const
{
    if (m_settings.m_bOnlyNeedQuit && !element.QuitReasonIs1or3or4())
        return false;
    if (m_settings.m_dwOnlyWithUser && (element.user != m_settings.m_byUserNumber || !NamesUser(element.code)))
        return false;
    return IsPeriodic(element, object) ? m_settings.m_bAddPeriodics : PassesMessageFilter(element, object);
}

bool ReportRowSelection::PassesMessageFilter(const CJournalElement& element, const CObjectCondition* object) const
{
    const s_MessFilter& filter = m_settings.m_MessFilter;
    if (element.kind != kMessKindDevice)
        return m_settings.m_bUseMessFilter && filter.classOption;
    if (!m_settings.m_bUseMessFilter)
        return true;

    const s_Obj4p2Item* item =
        object && object->DEVICE_TYPE == kDeviceType4p2 ? Find4p2Item(object->F_4P2, element.dataWord) : nullptr;
    return MessFilter_TestClass(filter, element.code, item ? item->filterType : 0, element.contactId, false) &&
           MessFilter_TestCidPart(filter, element.code, element.dataWord >> 8);
}

bool ReportRowSelection::IsWantedOperatorAction(const CJournalElement& element) const
{
    return ChangesObject(element.code) &&
           (!m_settings.m_bOnlyOperator || element.operatorNumber == m_settings.m_byOperatorNumber);
}

bool ReportRowSelection::MatchesDescription(s_ObjAddr address, const CObjectCondition* object)
{
    const QString fragment = AsTyped(m_settings.m_csDescrFragment);
    if (!m_settings.m_bUseDescrFragment || fragment.isEmpty())
        return true;
    if (!object)
        return false;
    auto known = m_descriptionMatches.constFind(address);
    if (known == m_descriptionMatches.constEnd()) {
        const auto holds = [&](const QString& text) { return AsTyped(text).contains(fragment, Qt::CaseInsensitive); };
        known = m_descriptionMatches.insert(address,
                                            holds(object->NAME) || holds(object->ADDRESS) || holds(object->DESCRIBE_));
    }
    return *known;
}
