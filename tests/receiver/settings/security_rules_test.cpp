#include "common/alarm_record.h"
#include "receiver/settings/security_list.h"

#include <gtest/gtest.h>

namespace {

s_kyrel_security_rule RuleNumber(uint number)
{
    s_kyrel_security_rule rule;
    rule.m_guid = QUuid(number, 0, 0x4000, 0x80, 0, 0, 0, 0, 0, 0, 0);
    return rule;
}

TEST(SecurityList, DefaultFollowsAdditionsAndRemovals)
{
    s_kyrel_security_list rules;
    for (const uint number : {5, 9, 2})
        ASSERT_TRUE(rules.Add(RuleNumber(number)));
    EXPECT_EQ(rules.m_default_guid, RuleNumber(5).m_guid);

    s_kyrel_security_rule edited = RuleNumber(5);
    edited.adminpass = 1;
    EXPECT_FALSE(rules.Add(edited));
    EXPECT_TRUE(rules.Replace(edited));
    EXPECT_EQ(rules.Find(rules.m_default_guid), edited);

    rules.Remove(edited.m_guid);
    EXPECT_EQ(rules.m_default_guid, RuleNumber(2).m_guid);

    rules.Remove(RuleNumber(2).m_guid);
    rules.Remove(RuleNumber(9).m_guid);
    EXPECT_TRUE(rules.GuidOrDefault(edited.m_guid).isNull());
    ASSERT_TRUE(rules.Add(RuleNumber(7)));
    EXPECT_EQ(rules.GuidOrDefault(edited.m_guid), RuleNumber(7).m_guid);
}

TEST(SecurityList, HoldsTheFirstTenRules)
{
    QVariantList twelve;
    for (uint number = 12; number >= 1; --number)
        twelve.append(RuleNumber(number).ToJsonMap());
    auto rules = s_kyrel_security_list::FromJsonSections(QVariantMap{{"list", twelve}}, {}, {});

    EXPECT_EQ(rules.list.size(), 10);
    EXPECT_EQ(rules.list.firstKey(), RuleNumber(3).m_guid);
    EXPECT_FALSE(rules.Add(rules.NewRule()));
    EXPECT_FALSE(rules.Replace(RuleNumber(1)));
    EXPECT_TRUE(rules.Replace(RuleNumber(3)));
    EXPECT_FALSE(s_kyrel_security_list().Add(rules.BlankRule()));
}

TEST(SecurityList, PortWithoutARuleAdmitsOnlyGroupZero)
{
    s_kyrel_security_rule listed = RuleNumber(1);
    listed.groups.ParseNumberRanges("1-3,7");
    s_kyrel_security_list rules;
    ASSERT_TRUE(rules.Add(listed));

    EXPECT_TRUE(rules.RuleInForce(listed.m_guid).AdmitsGroup(7));
    EXPECT_FALSE(rules.RuleInForce(listed.m_guid).AdmitsGroup(0));
    EXPECT_TRUE(rules.RuleInForce(RuleNumber(2).m_guid).AdmitsGroup(0));
    EXPECT_FALSE(rules.RuleInForce(RuleNumber(2).m_guid).AdmitsGroup(7));
}

TEST(SecurityRule, RewritesTheAddress)
{
    s_kyrel_security_rule rule;
    rule.post_replacegroup_val = 12;
    rule.post_t_zone[8] = 2;
    rule.post_t_zone[15] = 4;

    const struct {
        bool switchedOn, series;
        quint32 offset;
        quint16 partition;
        s_object_address expected;
    } cases[] = {{true, false, 0, 9, {6, 25, 12, 2}},      {true, false, 0, 16, {6, 25, 12, 4}},
                 {true, true, 0, 9, {6, 25, 12, 9}},       {true, false, 0, 5, {6, 25, 12, 5}},
                 {true, false, 0, 0, {6, 25, 12, 0}},      {true, false, 0, 17, {6, 25, 12, 17}},
                 {false, false, 1000, 9, {6, 1025, 2, 9}}, {false, false, 4294967295, 9, {6, 24, 2, 9}}};
    for (const auto& [switchedOn, series, offset, partition, expected] : cases) {
        rule.post_replacegroup_ison = rule.post_replacerazd_ison = switchedOn;
        rule.m_num_modif = offset;
        s_decoded_six_bytes message;
        message.CF_Shser = series;
        message.CONT.atr.uniqnum.address = {.d = 6, .n = 25, .gr = 2, .p = partition};
        rule.ApplyPostReplace(message);
        EXPECT_EQ(message.CONT.atr.uniqnum.address, expected) << "partition " << partition << ", offset " << offset;
    }
}

TEST(SecurityRule, ConverterActsOnlyWhileItIsOnAndItsRuleExists)
{
    s_kyrel_security_rule rule = RuleNumber(1);
    rule.m_CID_userConverter.m_code_from_to = {{130, 131}, {602, 0}, {0, 5}};
    EXPECT_EQ(rule.m_CID_userConverter.Convert(130), 130);

    rule.m_CID_userConverter.m_ison = true;
    s_kyrel_security_list rules;
    ASSERT_TRUE(rules.Add(rule));
    const s_cid_user_converter converter = rules.ConverterOf(rule.m_guid);
    EXPECT_EQ(converter.Convert(130), 131);
    EXPECT_EQ(converter.Convert(602), 0);
    EXPECT_EQ(converter.Convert(110), 110);
    EXPECT_EQ(converter.Convert(0), 0);

    rules.Remove(rule.m_guid);
    EXPECT_EQ(rules.ConverterOf(rule.m_guid).Convert(130), 130);
}

} // namespace
