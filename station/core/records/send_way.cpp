#include "station/core/records/send_way.h"

#include "common/text/cp1251.h"
#include "station/core/codec/lz.h"
#include "station/core/guid.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

constexpr e_defaultness kRuleKinds[] = {e_defaultness_byAddress, e_defaultness_ForSms, e_defaultness_ForGBR,
                                        e_defaultness_ForTechnic, e_defaultness_ForMail};
constexpr int kMaxPasswordSize = 4096;

bool HasReferent(const s_SendWay& way)
{
    return way.IsRule() && way.m_defaultness != e_defaultness_byAddress;
}

QUuid DefaultRuleFor(const s_SendWaysSetts& list, SendType type)
{
    if (type != SendType::Sms && type != SendType::Mail)
        return {};
    return m_a_SendWays_GetGuidOfDefaultWay(list, type == SendType::Sms ? e_defaultness_ForSms : e_defaultness_ForMail);
}

std::optional<s_SendWay> DefaultWayFor(const s_SendWaysSetts& list, SendType type)
{
    const s_SendWay* rule = m_a_SendWays_FindByGuid(list, DefaultRuleFor(list, type));
    const s_SendWay* way = rule ? m_a_SendWays_FindByGuid(list, rule->GetReferentGuid()) : nullptr;
    return way && way->m_sendtype == type ? std::optional(*way) : std::nullopt;
}

bool MatchesWhole(const char* pattern, const QString& text)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(text).hasMatch();
}

} // namespace

void s_MailSetts::SetPassword(const QString& text)
{
    m_mailsets_Password______ = text.isEmpty() ? QByteArray() : ARCH::LZ::Compress(ToCp1251(text), ARCH::LZ::Mode::Raw);
}

QString s_MailSetts::GetPasswordText() const
{
    return FromCp1251(ARCH::LZ::DecompressVector(m_mailsets_Password______, kMaxPasswordSize).value_or(QByteArray()));
}

bool s_SendWay::IsRule() const
{
    return std::ranges::find(kRuleKinds, m_defaultness) != std::end(kRuleKinds);
}

void s_SendWay::SetIsOn(bool on)
{
    m_ison = IsUserWay() ? on : IsRule();
}

bool s_SendWay::IsOn() const
{
    return IsUserWay() ? m_ison : IsRule();
}

void s_SendWay::SetCaption(const QString& text)
{
    m_way_caption = IsUserWay() ? text : QString();
}

QString s_SendWay::GetDisplayName() const
{
    switch (m_defaultness) {
    case e_defaultness_None:
        return "- Не выбран -";
    case e_defaultness_byAddress:
        return "Выбор по УМОЛЧАНИЮ";
    case e_defaultness_ForSms:
        return "По умолчанию для СМС";
    case e_defaultness_ForMail:
        return "По умолчанию для ПОЧТЫ";
    case e_defaultness_UserSet:
        return m_way_caption;
    case e_defaultness_ForGBR:
        return "Правило для ГБР";
    case e_defaultness_ForTechnic:
        return "Правило для Техника";
    }
    return "null";
}

void s_SendWay::SetReferentGuid(const QUuid& guid)
{
    m_GUID_referent = HasReferent(*this) ? guid : QUuid();
}

void s_SendWay::SetReferentGuidFromText(const QString& text)
{
    SetReferentGuid(GuidFromText(text));
}

QUuid s_SendWay::GetReferentGuid() const
{
    return HasReferent(*this) ? m_GUID_referent : QUuid();
}

const s_SendWay* m_a_SendWays_FindByGuid(const s_SendWaysSetts& list, const QUuid& guid)
{
    const auto found = list.find(guid);
    return found == list.end() ? nullptr : &found->second;
}

std::optional<s_SendWay> m_a_SendWays_FindByGuidOrTested(const s_SendWaysSetts& list, const QUuid& guid,
                                                         const s_SendWay& tested)
{
    const s_SendWay* way = !guid.isNull() && tested.m_GUID == guid ? &tested : m_a_SendWays_FindByGuid(list, guid);
    return way ? std::optional(*way) : std::nullopt;
}

QUuid m_a_SendWays_GetGuidOfDefaultWay(const s_SendWaysSetts& list, e_defaultness kind)
{
    for (const auto& [guid, way] : list) {
        if (way.IsRule() && way.m_defaultness == kind)
            return guid;
    }
    return {};
}

int m_a_SendWays_CountKind(const s_SendWaysSetts& list, e_defaultness kind)
{
    return static_cast<int>(
        std::ranges::count_if(list, [kind](const auto& entry) { return entry.second.m_defaultness == kind; }));
}

QString m_a_SendWays_GetDisplayNameByGuid(const s_SendWaysSetts& list, const QUuid& guid)
{
    const s_SendWay* way = m_a_SendWays_FindByGuid(list, guid);
    return way ? way->GetDisplayName() : "---";
}

void m_a_SendWays_FillDefaultsWithUserWay(s_SendWaysSetts& list, const QUuid& guid)
{
    const s_SendWay* way = m_a_SendWays_FindByGuid(list, guid);
    if (!way || !way->IsUserWay())
        return;
    const auto rule = list.find(DefaultRuleFor(list, way->m_sendtype));
    if (rule != list.end() && !list.contains(rule->second.GetReferentGuid()))
        rule->second.SetReferentGuid(guid);
}

void m_a_SendWays_CheckAndFixDefaults(s_SendWaysSetts& list)
{
    std::map<e_defaultness, int> seen;
    for (auto entry = list.begin(); entry != list.end();) {
        s_SendWay& way = entry->second;
        if (way.IsRule())
            way.m_sendtype = SendType::None;
        const int allowed = way.IsUserWay() ? kMaxUserSendWays : int{way.IsRule()};
        const bool keep = entry->first == way.m_GUID && ++seen[way.m_defaultness] <= allowed;
        entry = keep ? std::next(entry) : list.erase(entry);
    }
    for (const e_defaultness kind : kRuleKinds) {
        if (seen.contains(kind))
            continue;
        s_SendWay rule;
        rule.m_GUID = QUuid::createUuid();
        rule.m_defaultness = kind;
        rule.m_ison = true;
        list[rule.m_GUID] = rule;
    }
}

std::optional<s_SendWay> m_a_SendWays_FindWayForAddress(const s_SendWaysSetts& list, const QUuid& guid,
                                                        const QString& address, const s_SendWay& tested)
{
    std::optional<s_SendWay> way = m_a_SendWays_FindByGuidOrTested(list, guid, tested);
    // Whoever used a way that has been deleted has not asked for silence.
    const bool isDeleted = !way && !guid.isNull();
    if (way && HasReferent(*way))
        way = m_a_SendWays_FindByGuidOrTested(list, way->GetReferentGuid(), tested);
    if (isDeleted || (way && way->m_defaultness == e_defaultness_byAddress))
        way = DefaultWayFor(list, m_a_AddressKind(address));
    return way;
}

std::optional<s_SendWay> m_a_SendWays_ResolveWayForAddress(const s_SendWaysSetts& list, const QUuid& guid,
                                                           const QString& address, const s_SendWay& tested)
{
    const auto way = m_a_SendWays_FindWayForAddress(list, guid, address, tested);
    return way && way->m_ison ? way : std::nullopt;
}

bool m_a_IsPhoneNumber(const QString& text)
{
    return MatchesWhole(R"((?:7|8|\+7)?(?:\(\d+\))?\d{1,14})", text);
}

bool m_a_IsMistypedMobile(const QString& text)
{
    return MatchesWhole(R"((?:\+?7|8)9(?:\d{5,8}|\d{10,}))", text);
}

bool m_a_IsEmailAddress(const QString& text)
{
    return MatchesWhole(R"([^@]+@[^@]+\.[^@.]+)", text);
}

SendType m_a_AddressKind(const QString& text)
{
    if (m_a_IsPhoneNumber(text))
        return SendType::Sms;
    return m_a_IsEmailAddress(text) ? SendType::Mail : SendType::None;
}
