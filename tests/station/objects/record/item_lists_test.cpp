#include "station/core/json.h"
#include "station/objects/record/item_list_forms.h"
#include "station/objects/record/item_list_rows.h"
#include "tests/support/station/test_database.h"

namespace {

Json::Value Parsed(const char* text)
{
    return ReadJson(text, JsonEncoding::Utf8).value();
}

QByteArray Compact(const Json::Value& json)
{
    return WriteJson(json, JsonLayout::Compact, JsonEncoding::Utf8).trimmed();
}

TEST(ItemListJson, AdditionalEventsSurviveABadHalf)
{
    const auto list = ObjAddEventsList_FromJson(Parsed(R"({"0":{},"256":{},"abc":{},
        "257":{"b":{"t":"Дверь","c":2,"q":5}}, "9":{"b":{"t":"x","c":"red"},"r":{"t":"y"}}})"));
    EXPECT_EQ(Compact(ObjAddEventsList_ToJson(list)),
              R"({"1":{"b":{"c":2,"q":1,"t":"Дверь"},"r":{"q":0}},"9":{"b":{"c":3,"q":0},"r":{"q":0,"t":"y"}}})");
    EXPECT_THROW(ObjAddEventsList_FromJson(Parsed("[1]")), Json::Exception);
    EXPECT_TRUE(ObjAddEventsList_ToJson({}).isNull());
}

TEST(ItemListJson, PersonsNeedAnIdBelow32)
{
    const auto list = ObjUsersList_FromJson(Parsed(R"([{"NAME":"без номера"},{"UID":32},
        {"UID":3,"NAME":"Иванов","PH5":"112","NUM":5,"SER_MAB":7},{"UID":0}])"));
    EXPECT_EQ(Compact(ObjUsersList_ToJson(list)),
              R"([{"UID":0},{"NAME":"Иванов","NUM":5,"PH5":"112","SER_MAB":1,"UID":3}])");
    EXPECT_THROW(ObjUsersList_FromJson(Parsed(R"([{"UID":"1"}])")), Json::Exception);
}

TEST(ItemListJson, TakesTheFirstHundredImeis)
{
    ObjImeiList list;
    for (quint64 i = 0; i < 150; ++i)
        ObjItemsMap_Put4(list, {355'000'000'000'000 + i, i == 7 || i == 9});
    const ObjImeiList read = ObjImeiList_FromJson(ObjImeiList_ToJson(list));
    EXPECT_TRUE(read == ObjImeiList(list.begin(), std::next(list.begin(), 100)));
    EXPECT_EQ(ObjItemsMap_FindFirstUsed(read).value().IMEI, 355'000'000'000'007u);
}

TEST(Persons, AreNamedOnlyForDevicesWithUsers)
{
    const auto list = ObjUsersList_FromOldText("2|5|Иванов|7| Петров |");
    EXPECT_EQ(ObjUsers_DeviceUserNumbers(list), (std::set<quint8>{5, 7}));
    EXPECT_EQ(ObjUsers_GetUserNameText(list, 7, 10), "Петров");
    EXPECT_EQ(ObjUsers_GetUserNameText(list, 7, 7), "польз 7");
    EXPECT_EQ(ObjUsers_GetUserNameText(list, 1, 10), "польз 1");
    EXPECT_EQ(ObjUsers_GetUserNameText(list, 0, 10), "");
}

TEST(Persons, CountByTheirRecordsWhereNobodyHasANumberInTheDevice)
{
    const auto list = ObjUsersList_FromOldText("2|0|Иванов|0|Петров|");
    EXPECT_EQ(ObjUsers_GetUserNameText(list, 1, 10), "Петров");
    EXPECT_EQ(ObjUsers_GetUserNameText(list, 0, 10), "");
}

TEST(Persons, GetTheLowestFreeNumberUntilTheListIsFull)
{
    s_RespPersonList list;
    ItemsMap32_Put(list, {.UID_IN_DEVICE = 1});
    EXPECT_EQ(list.LowestFreeNumber(), 0);
    for (int added = 0; added < 31; ++added)
        EXPECT_TRUE(ItemsMap32_Put(list, {.UID_IN_DEVICE = list.LowestFreeNumber().value()}));
    EXPECT_FALSE(list.LowestFreeNumber());
}

TEST(Persons, PhoneNumbersAreCleanedUp)
{
    EXPECT_EQ(ExtractPhoneNumbers("тел. +7 (000) 123-45-67 доб."), "+70001234567");
    EXPECT_EQ(ExtractPhoneNumbers("8_900_1234567, 89007654321"), "8_900_1234567");
    EXPECT_EQ(ExtractPhoneNumbers("+7\u00A0000\u00A0123\u201345\u201167"), "+70001234567");
    EXPECT_EQ(ExtractPhoneNumbers("12-34"), "");
}

using ItemListRows = DatabaseTest;

TEST_F(ItemListRows, ReplaceOnlyTheirObjectsRows)
{
    const auto rows = [&](const char* sql) {
        QStringList texts;
        for (const Row& row : db.Query(sql))
            texts << row.Text(0);
        return texts.join(';');
    };
    s_RespPersonList persons = ObjUsersList_FromOldText("2|5|Иванов|7|Петров|");
    ObjUsers_SaveToBase(db, {5, 1}, persons);
    ObjUsers_SaveToBase(db, {5, 2}, persons);
    persons.erase(0);
    persons[1].NAME = "Д'Артаньян";
    persons[1].phones[4] = QString(150, '9');
    ObjUsers_SaveToBase(db, {5, 1}, persons);
    EXPECT_EQ(rows("select RAZDEL || NAME || USERNUM_FORDEV || ' ' || char_length(PHONE_5) from RESPONSIBLE_PERSON "
                   "order by RAZDEL, UID_IN_DEVICE"),
              "1Д'Артаньян7 100;2Иванов5 0;2Петров7 0");
    const QString written = rows("select max(RDB$RECORD_VERSION) from RESPONSIBLE_PERSON");
    ObjUsers_SaveToBase(db, {5, 1}, persons);
    EXPECT_EQ(rows("select max(RDB$RECORD_VERSION) from RESPONSIBLE_PERSON"), written) << "written again unchanged";

    ObjZoneTexts_SaveToBase(db, {5, 1}, {{9, {9, {"открыта", 2, 1}, {"закрыта", 4, 0}}}});
    EXPECT_EQ(rows("select ZONE || BREAK_TEXT || BREAK_COLOR || BREAK_QUIT || RESTORE_TEXT || RESTORE_COLOR || "
                   "RESTORE_QUIT from OBJZ_ADD_EVE_NEW"),
              "9открыта21закрыта40");

    // The second list breaks the table's unique index half way.
    ObjImei_SaveToBase(db, {5, 1}, {{355000000000001, {355000000000001, false}}});
    EXPECT_THROW(ObjImei_SaveToBase(db, {5, 1}, {{1, {7, true}}, {2, {7, true}}}), DatabaseError);
    EXPECT_EQ(rows("select IMEI || ' ' || IN_USE from IMEI_OF_OBJECT"), "355000000000001 0");
}

} // namespace
