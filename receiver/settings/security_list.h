#pragma once

#include "receiver/settings/security_rule.h"

constexpr int kMaxSecurityRules = 10;

/// Section "Security" of config.json: the rules, in ascending order of their identifiers.
/// Copies share their data, so a thread can take one as often as it likes.
struct s_kyrel_security_list {
    QUuid m_default_guid; ///< May name no rule.
    QMap<QUuid, s_kyrel_security_rule> list;
    quint32 default_adminpass = kDefaultAdminPassword;

    /// `admin` and `filters` are the sections that held the single rule of older documents.
    static s_kyrel_security_list FromJsonSections(const QVariant& security, const QVariant& admin,
                                                  const QVariant& filters);
    QVariantMap ToJsonMap() const;

    std::optional<s_kyrel_security_rule> Find(const QUuid& guid) const;
    /// `guid` when it names a rule, else the default rule's identifier, else null.
    QUuid GuidOrDefault(const QUuid& guid) const;
    /// What judges a port: its own rule or else BlankRule(), never the list's default rule.
    s_kyrel_security_rule RuleInForce(const QUuid& portGuid) const;
    /// The converter of that rule; one that is off when the rule is gone.
    s_cid_user_converter ConverterOf(const QUuid& guid) const;

    /// A rule with default values and no identifier.
    s_kyrel_security_rule BlankRule() const;
    /// What the operator starts from when adding a rule. It is not in the list yet.
    s_kyrel_security_rule NewRule() const;

    bool IsFull() const { return list.size() >= kMaxSecurityRules; }
    /// Refuses a null or known identifier and an eleventh rule. A list without a default gets this one.
    bool Add(const s_kyrel_security_rule& rule);
    /// When the default rule goes, the first remaining one takes its place.
    void Remove(const QUuid& guid);
    /// Stores the rule under its identifier and leaves the default where it is.
    bool Replace(const s_kyrel_security_rule& rule);
};
