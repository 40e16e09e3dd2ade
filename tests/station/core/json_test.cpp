#include "common/text/cp1251.h"
#include "station/core/json.h"

#include <gtest/gtest.h>

namespace {

TEST(StationJson, EveryWindows1251ByteSurvivesAndIsWrittenRaw)
{
    QByteArray bytes;
    for (int byte = 0; byte < 256; ++byte)
        bytes.append(static_cast<char>(byte));
    Json::Value value;
    value["t"] = JsonString(FromCp1251(bytes));
    value["key"] = Json::Int64{20210303140509251};

    const QByteArray text = WriteJson(value);
    EXPECT_TRUE(text.contains(bytes.mid(128)));
    const Json::Value read = ReadJson(text).value();
    EXPECT_EQ(ToCp1251(JsonText(read["t"])), bytes);
    EXPECT_EQ(read["key"].asInt64(), 20210303140509251);
}

TEST(StationJson, LayoutsAndEncodings)
{
    Json::Value value;
    value["t"] = JsonString("Ё");
    EXPECT_EQ(WriteJson(value), "{\n   \"t\" : \"\xA8\"\n}\n");
    EXPECT_EQ(WriteJson(value, JsonLayout::Compact, JsonEncoding::Utf8), "{\"t\":\"Ё\"}\n");
    EXPECT_EQ(JsonText(ReadJson("[\"\\u0410\xC1\"]").value()[0]), "АБ");
    EXPECT_EQ(JsonText(ReadJson("[\"Ё\"]", JsonEncoding::Utf8).value()[0]), "Ё");
}

TEST(StationJson, AFailedParseYieldsNothing)
{
    for (const QByteArray& text : {QByteArray(), QByteArray(R"({"a":1,"b":)"), QByteArray(100000, '[')})
        EXPECT_FALSE(ReadJson(text));
}

TEST(StationJson, ReadersCutNumbersAndFallBackToDefaults)
{
    const Json::Value object = ReadJson(R"({"big":70000,"nil":null,"text":"12345","minus":-5})").value();
    quint16 word = 0;
    EXPECT_TRUE(Json_GetUnsigned_Def_B(object, "big", word, 1));
    EXPECT_EQ(word, 4464);
    EXPECT_FALSE(Json_GetUnsigned_Def_B(object, "nil", word, 7));
    EXPECT_THROW(Json_GetUnsigned_Def_B(object, "text", word, 1), Json::Exception);
    EXPECT_THROW(Json_GetUnsigned_Def_B(object, "minus", word, 1), Json::Exception);
    EXPECT_EQ(word, 7);

    QString text;
    EXPECT_TRUE(Json_GetString_Def(object, "text", text, {}, 3));
    EXPECT_EQ(text, "123");
    EXPECT_FALSE(Json_GetString_Def(object, "big", text, "default", 3));
    EXPECT_EQ(text, "def");
}

} // namespace
