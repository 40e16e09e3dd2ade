#include "station/notify/sendways/user_ways.h"

#include <algorithm>

namespace {

struct DefaultRule {
    e_defaultness kind;
    SendType type;
    DefaultAssignment assignment;
};

constexpr DefaultRule kDefaultRules[] = {
    {e_defaultness_ForSms, SendType::Sms, DefaultAssignment::ForSms},
    {e_defaultness_ForMail, SendType::Mail, DefaultAssignment::ForMail},
};

bool Works(const s_SendWay& way)
{
    return way.IsOn() && (way.m_sendtype != SendType::Sms || way.m_sms_setts.m_provider != kSmsProviderNone);
}

QString FirstUnusedName(const s_SendWaysSetts& list)
{
    for (int number = 1;; ++number) {
        QString name = QString("Способ отправки № %1").arg(number);
        if (std::ranges::none_of(list, [&](const auto& entry) { return entry.second.GetDisplayName() == name; }))
            return name;
    }
}

} // namespace

std::vector<const s_SendWay*> UserWaysInDisplayOrder(const s_SendWaysSetts& list)
{
    std::vector<const s_SendWay*> ways;
    for (const auto& [guid, way] : list) {
        if (way.IsUserWay())
            ways.push_back(&way);
    }
    std::ranges::stable_sort(ways, {}, &s_SendWay::M_WEAK_ORDER);
    return ways;
}

QString SendWayListText(const s_SendWaysSetts& list, const s_SendWay& way)
{
    QString text = way.GetDisplayName();
    if (way.IsUserWay() && !way.IsOn())
        text.prepend("[отключен] ");
    if (way.m_sendtype == SendType::Sms)
        text.prepend("[ смс ]  ");
    if (way.m_sendtype == SendType::Mail)
        text.prepend("[почта]  ");
    for (const DefaultRule& rule : kDefaultRules) {
        if (ReferentOfRule(list, rule.kind) == way.m_GUID)
            text += "  [по умолчанию]";
    }
    return text;
}

QUuid m_a_SendWays_AddUserWay(s_SendWaysSetts& list)
{
    if (m_a_SendWays_CountKind(list, e_defaultness_UserSet) >= kMaxUserSendWays)
        return {};
    s_SendWay way;
    way.m_GUID = QUuid::createUuid();
    way.m_defaultness = e_defaultness_UserSet;
    way.SetIsOn(true);
    way.SetCaption(FirstUnusedName(list));
    list[way.m_GUID] = way;
    return way.m_GUID;
}

QUuid ReferentOfRule(const s_SendWaysSetts& list, e_defaultness kind)
{
    const s_SendWay* rule = m_a_SendWays_FindByGuid(list, m_a_SendWays_GetGuidOfDefaultWay(list, kind));
    return rule && list.contains(rule->GetReferentGuid()) ? rule->GetReferentGuid() : QUuid();
}

void SetReferentOfRule(s_SendWaysSetts& list, e_defaultness kind, const QUuid& referent)
{
    if (const auto rule = list.find(m_a_SendWays_GetGuidOfDefaultWay(list, kind)); rule != list.end())
        rule->second.SetReferentGuid(referent);
}

QUuid SuccessorOfWay(const s_SendWaysSetts& list, const s_SendWay& way)
{
    std::vector<const s_SendWay*> candidates = UserWaysInDisplayOrder(list);
    std::erase_if(candidates, [&](const s_SendWay* other) {
        return other->m_GUID == way.m_GUID || other->m_sendtype != way.m_sendtype || (Works(way) && !Works(*other));
    });
    const auto isDefault = [&](const s_SendWay* other) {
        return std::ranges::any_of(
            kDefaultRules, [&](const DefaultRule& rule) { return ReferentOfRule(list, rule.kind) == other->m_GUID; });
    };
    std::ranges::stable_partition(candidates, isDefault);
    return candidates.empty() ? QUuid() : candidates.front()->m_GUID;
}

void ReplaceUserWay(s_SendWaysSetts& list, const QUuid& way, const QUuid& successor)
{
    for (auto& [guid, rule] : list) {
        if (rule.GetReferentGuid() == way)
            rule.SetReferentGuid(successor);
    }
    list.erase(way);
}

void AssignWayToDefault(s_SendWaysSetts& list, const QUuid& guid, DefaultAssignment assignment)
{
    const s_SendWay* way = m_a_SendWays_FindByGuid(list, guid);
    if (!way || !way->IsUserWay())
        return;
    for (const DefaultRule& rule : kDefaultRules) {
        if (assignment == rule.assignment && way->m_sendtype == rule.type)
            SetReferentOfRule(list, rule.kind, guid);
        else if (assignment == DefaultAssignment::Clear && ReferentOfRule(list, rule.kind) == guid)
            SetReferentOfRule(list, rule.kind, {});
    }
}
