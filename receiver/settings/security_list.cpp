#include "receiver/settings/security_list.h"

#include "common/text/json_fields.h"
#include "receiver/settings/section_reader.h"

#include <QDebug>

namespace {

/// Older documents had one password and one group filter for all ports.
std::optional<s_kyrel_security_rule> RuleFromOlderSections(s_kyrel_security_rule rule, const QVariant& admin,
                                                           const QVariant& filters)
{
    const QVariant password = admin.toMap().value("password");
    if (password.isNull() && filters.isNull())
        return std::nullopt;

    rule.m_guid = QUuid::createUuid();
    rule.m_name = "Правило 0";
    if (!password.isNull())
        rule.adminpass = password.toUInt();
    if (const QVariant groups = filters.toMap().value("groups"); !groups.isNull())
        rule.groups.ParseNumberRanges(groups.toString());
    return rule;
}

} // namespace

s_kyrel_security_list s_kyrel_security_list::FromJsonSections(const QVariant& security, const QVariant& admin,
                                                              const QVariant& filters)
{
    const CSectionReader reader(security);
    s_kyrel_security_list rules;
    reader.Read("default_adminpass", rules.default_adminpass);
    for (const QVariant& element : JsonElements(reader.Value("list"))) {
        if (const auto rule = s_kyrel_security_rule::FromJsonMap(element, rules.default_adminpass))
            rules.Add(*rule);
    }
    rules.m_default_guid = QUuid(reader.Value("m_default_guid").toString());

    if (rules.list.isEmpty()) {
        if (const auto rule = RuleFromOlderSections(rules.BlankRule(), admin, filters))
            rules.Add(*rule);
    }
    if (!rules.list.contains(rules.m_default_guid))
        qDebug("no default item in kyrel rules");
    return rules;
}

QVariantMap s_kyrel_security_list::ToJsonMap() const
{
    QVariantList elements;
    for (const auto& rule : list)
        elements.append(rule.ToJsonMap());

    QVariantMap map;
    if (!elements.isEmpty())
        map["list"] = elements;
    if (!m_default_guid.isNull())
        map["m_default_guid"] = m_default_guid.toString();
    if (default_adminpass != kDefaultAdminPassword)
        map["default_adminpass"] = default_adminpass;
    return map;
}

std::optional<s_kyrel_security_rule> s_kyrel_security_list::Find(const QUuid& guid) const
{
    const auto found = list.find(guid);
    if (found == list.end())
        return std::nullopt;
    return *found;
}

QUuid s_kyrel_security_list::GuidOrDefault(const QUuid& guid) const
{
    if (list.contains(guid))
        return guid;
    return list.contains(m_default_guid) ? m_default_guid : QUuid();
}

s_kyrel_security_rule s_kyrel_security_list::RuleInForce(const QUuid& portGuid) const
{
    const auto found = list.find(portGuid);
    return found != list.end() ? *found : BlankRule();
}

s_cid_user_converter s_kyrel_security_list::ConverterOf(const QUuid& guid) const
{
    const auto found = list.find(guid);
    return found != list.end() ? found->m_CID_userConverter : s_cid_user_converter();
}

s_kyrel_security_rule s_kyrel_security_list::BlankRule() const
{
    s_kyrel_security_rule rule;
    rule.adminpass = default_adminpass;
    return rule;
}

s_kyrel_security_rule s_kyrel_security_list::NewRule() const
{
    s_kyrel_security_rule rule = BlankRule();
    rule.m_guid = QUuid::createUuid();
    rule.m_name = "Правило " + rule.m_guid.toString();
    return rule;
}

bool s_kyrel_security_list::Add(const s_kyrel_security_rule& rule)
{
    if (list.contains(rule.m_guid) || !Replace(rule))
        return false;
    if (!list.contains(m_default_guid))
        m_default_guid = rule.m_guid;
    return true;
}

void s_kyrel_security_list::Remove(const QUuid& guid)
{
    list.remove(guid);
    if (!list.isEmpty() && !list.contains(m_default_guid))
        m_default_guid = list.firstKey();
}

bool s_kyrel_security_list::Replace(const s_kyrel_security_rule& rule)
{
    if (rule.m_guid.isNull() || (IsFull() && !list.contains(rule.m_guid)))
        return false;
    list.insert(rule.m_guid, rule);
    return true;
}
