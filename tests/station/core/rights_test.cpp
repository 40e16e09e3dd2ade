#include "station/core/rights/operator_record.h"
#include "station/core/rights/password_hash.h"
#include "station/core/rights/workstation_number.h"
#include "station/core/rights/workstation_record.h"

#include <gtest/gtest.h>

namespace {

TEST(PasswordHash, IsSaltedAndAcceptsOnlyItsPassword)
{
    const QString hash = HashPassword("пароль");
    EXPECT_NE(hash, HashPassword("пароль"));
    EXPECT_LE(hash.size(), 128) << "the width of PASSWORD_HASH";
    EXPECT_TRUE(VerifyPassword("пароль", hash));
    for (const QString& wrong : {QString("Пароль"), QString(), hash})
        EXPECT_FALSE(VerifyPassword(wrong, hash));
}

TEST(PasswordHash, ReadsTheVectorOfRfc7914AndRefusesDamagedHashes)
{
    const QString key =
        QByteArray::fromHex("55ac046e56e3089fec1691c22544b605f94185216dde0465e68b9d57c20dacbc").toBase64();
    EXPECT_TRUE(VerifyPassword("passwd", "pbkdf2-sha256$1$c2FsdA==$" + key));
    for (const QString& damaged : QStringList{"passwd", "pbkdf2-sha256$1$c2FsdA==$", "pbkdf2-sha256$0$c2FsdA==$" + key,
                                              "pbkdf2-sha256$2000000000$c2FsdA==$" + key})
        EXPECT_FALSE(VerifyPassword("passwd", damaged)) << damaged.toStdString();
}

TEST(OperatorRecord, PasswordsAreNormalisedAndTheEmptyOneHasNoHash)
{
    s_OperatorRecord record;
    record.SetPassword("12 345 67890123");
    EXPECT_TRUE(record.CheckPassword("1234567890"));
    record.SetPassword("  ");
    EXPECT_FALSE(record.HasPassword());
    EXPECT_TRUE(record.CheckPassword(""));
    EXPECT_FALSE(record.CheckPassword("1"));
}

TEST(OperatorRecord, ViewOnlyExcludesTheOtherJournalRights)
{
    EXPECT_EQ(NormalizeOperatorRights(0x00010002), 0x00010002U);
    EXPECT_EQ(NormalizeOperatorRights(0x00010000), 0x00010001U);
    EXPECT_EQ(NormalizeOperatorRights(0x40010FFF), 0x40010001U);

    const QString listing = OperatorRightsListing({});
    EXPECT_TRUE(listing.contains("-J_viewonly= 1\r\n-J_zonez= 0\r\n"));
    EXPECT_TRUE(listing.endsWith("-C_GlobalFB_edit= 1\r\n"));
}

TEST(WorkstationRecord, TextsLoseQuotesAndBlanks)
{
    s_WorkstationRecord record;
    record.SetLogin("two words\t\"and\" a long tail");
    EXPECT_EQ(record.login, "two#words##and##a#lo");
    record.SetPassword("it's mine, really");
    EXPECT_TRUE(record.CheckPassword("it#s#mine,"));
    EXPECT_FALSE(record.CheckPassword("its mine"));
}

TEST(WorkstationNumber, ClientsAre2To50)
{
    EXPECT_FALSE(WsNum_IsClient(1) || WsNum_IsClient(51) || WsNum_IsServerOrClient(0));
    EXPECT_TRUE(WsNum_IsClient(2) && WsNum_IsClient(50));
    EXPECT_EQ(WsNum_ChoiceText(1), "Рабочая станция  1, СЕРВЕР");
}

} // namespace
