#include "station/core/guid.h"
#include "station/core/records/send_way.h"

#include <gtest/gtest.h>

namespace {

class SendWays : public testing::Test {
protected:
    SendWays() { m_a_SendWays_CheckAndFixDefaults(m_list); }

    QUuid Add(e_defaultness kind, SendType type = SendType::None)
    {
        const QUuid guid = QUuid::createUuid();
        m_list[guid] = {.m_ison = true, .m_GUID = guid, .m_defaultness = kind, .m_sendtype = type};
        m_a_SendWays_FillDefaultsWithUserWay(m_list, guid);
        return guid;
    }

    QUuid Rule(e_defaultness kind) const { return m_a_SendWays_GetGuidOfDefaultWay(m_list, kind); }

    QUuid Resolve(const QUuid& guid, const QString& address, const s_SendWay& tested = {}) const
    {
        return m_a_SendWays_ResolveWayForAddress(m_list, guid, address, tested).value_or(s_SendWay{}).m_GUID;
    }

    s_SendWaysSetts m_list;
};

TEST_F(SendWays, RepairLeavesOneOfEachRuleAndAHundredUserWays)
{
    m_list.erase(Rule(e_defaultness_ForMail));
    const QUuid older = Rule(e_defaultness_ForSms);
    const QUuid second = Add(e_defaultness_ForSms, SendType::Sms);
    Add(static_cast<e_defaultness>(9));
    m_list[Rule(e_defaultness_ForGBR)].m_GUID = QUuid::createUuid();
    for (int count = 0; count < 101; ++count)
        Add(e_defaultness_UserSet);

    m_a_SendWays_CheckAndFixDefaults(m_list);
    EXPECT_EQ(m_list.size(), 105U);
    EXPECT_EQ(m_a_SendWays_CountKind(m_list, e_defaultness_UserSet), 100);
    EXPECT_EQ(Rule(e_defaultness_ForSms), std::min(older, second));
    EXPECT_TRUE(m_list.at(Rule(e_defaultness_ForMail)).m_ison);
    EXPECT_EQ(m_list.at(Rule(e_defaultness_ForGBR)).m_GUID, Rule(e_defaultness_ForGBR));
}

TEST_F(SendWays, TheAddressChoosesBetweenTheDefaults)
{
    const QUuid sms = Add(e_defaultness_UserSet, SendType::Sms);
    const QUuid mail = Add(e_defaultness_UserSet, SendType::Mail);
    Add(e_defaultness_UserSet, SendType::Sms);
    const std::pair<const char*, QUuid> cases[] = {
        {"+7(912)5550123", sms},
        {"89125550123", sms},
        {"duty@example.org", mail},
        {"8 912 5550123", {}},
        {"555-0123", {}},
        {"+7123456789012345", {}},
        {"89125550123\n", {}},
        {"a@b", {}},
        {"a@b@c.d", {}},
        {"", {}},
    };
    for (const auto& [address, way] : cases)
        EXPECT_EQ(Resolve(Rule(e_defaultness_byAddress), address), way) << address;
}

TEST_F(SendWays, TheDefaultTakesThePlaceOfADeletedWayAndNoOtherWayThatOfAMissingDefault)
{
    const QUuid sms = Add(e_defaultness_UserSet, SendType::Sms);
    const QUuid mail = Add(e_defaultness_UserSet, SendType::Mail);
    const QUuid deleted = QUuid::createUuid();
    EXPECT_EQ(Resolve(deleted, "89125550123"), sms);
    EXPECT_EQ(Resolve(deleted, "duty@example.org"), mail);

    for (const QUuid& referent : {QUuid(), deleted}) {
        for (const e_defaultness kind : {e_defaultness_ForSms, e_defaultness_ForTechnic})
            m_list[Rule(kind)].SetReferentGuid(referent);
        for (const QUuid& guid :
             {deleted, Rule(e_defaultness_byAddress), Rule(e_defaultness_ForSms), Rule(e_defaultness_ForTechnic)})
            EXPECT_TRUE(Resolve(guid, "89125550123").isNull());
    }
}

TEST_F(SendWays, ASwitchedOffWayResolvesToNothingUnlessItIsBeingTested)
{
    const QUuid sms = Add(e_defaultness_UserSet, SendType::Sms);
    const s_SendWay onScreen = m_list[sms];
    EXPECT_TRUE(Resolve(Rule(e_defaultness_ForGBR), "1").isNull());
    m_list[sms].SetIsOn(false);
    EXPECT_TRUE(Resolve(Rule(e_defaultness_ForSms), "1").isNull());
    EXPECT_TRUE(Resolve(sms, "1").isNull());
    EXPECT_EQ(Resolve(sms, "1", onScreen), sms);
}

TEST(SendWay, TheMailPasswordIsHeldPacked)
{
    s_MailSetts mail;
    mail.SetPassword("пароль123");
    EXPECT_FALSE(mail.m_mailsets_Password______.contains("123"));
    EXPECT_EQ(mail.GetPasswordText(), "пароль123");
    mail.m_mailsets_Password______.chop(1);
    EXPECT_EQ(mail.GetPasswordText(), "");
}

TEST(SendWay, AMobileNumberWithADigitTooFewOrTooManyIsMistyped)
{
    for (const char* right : {"89161234567", "+79161234567", "9161234567", "84951234567", "8613812345678", "112"})
        EXPECT_FALSE(m_a_IsMistypedMobile(right)) << right;
    for (const char* wrong : {"8916123456", "+791612345678"})
        EXPECT_TRUE(m_a_IsMistypedMobile(wrong)) << wrong;
}

TEST(Guid, OnlyTheStandardFormIsRead)
{
    const QString text = "0123abcd-0000-4000-8000-00000000000f";
    EXPECT_EQ(GuidToText(GuidFromText(text.toUpper())), text);
    for (const QString& bad : QStringList{"", "{" + text + "}", text + "0", QString(36, 'z')})
        EXPECT_TRUE(GuidFromText(bad).isNull());
}

} // namespace
