#include "platform/storage/installation.h"
#include "station/core/text/text_encoding.h"
#include "station/core/xml/code_pages.h"
#include "station/core/xml/xml_document.h"
#include "station/core/xml/xml_encoding.h"

#include <QFile>

#include <gtest/gtest.h>

namespace {

CXmlDocument Parsed(const QString& text)
{
    CXmlDocument xml;
    xml.SetDocumentText(text);
    return xml;
}

CXmlDocument AtRoot(const QString& text)
{
    CXmlDocument xml = Parsed(text);
    EXPECT_TRUE(xml.FindNextElement());
    return xml;
}

CXmlDocument Loaded(const QByteArray& content)
{
    QFile file(platform::InstallationPath("exchange.xml"));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush());
    CXmlDocument xml;
    xml.LoadFromFile(file.fileName());
    return xml;
}

TEST(Xml, WalksLevelsAndResumesWhereItLeft)
{
    CXmlDocument xml = Parsed(R"(junk<!DOCTYPE d [<!ENTITY e "a>b"><!-- > -->]>
        <d><s n="1"><s n="inner"/><t>one</t></s><ss/><s n='2>'/></d>)");
    ASSERT_TRUE(xml.IsWellFormed()) << xml.ResultText().toStdString();
    EXPECT_FALSE(xml.EnterChildLevel() || xml.LeaveChildLevel());
    ASSERT_TRUE(xml.FindNextElement("d") && xml.EnterChildLevel() && xml.FindNextElement("s"));
    EXPECT_EQ(xml.GetData(), "");
    ASSERT_TRUE(xml.EnterChildLevel() && xml.FindNextElement("t"));
    EXPECT_FALSE(xml.FindNextElement("s"));
    ASSERT_TRUE(xml.LeaveChildLevel() && xml.EnterChildLevel());
    EXPECT_EQ(xml.GetData(), "one");
    ASSERT_TRUE(xml.LeaveChildLevel() && xml.FindNextElement("s"));
    EXPECT_EQ(xml.GetAttrib("n"), "2>");
    EXPECT_FALSE(xml.FindNextElement());
}

TEST(Xml, AttributesAndText)
{
    const CXmlDocument xml = AtRoot(R"(<a flag xx="x" x = "&lt;&#1040;&#x411;&euro;&eacute;&amp" y=1/></a>)");
    EXPECT_EQ(xml.GetAttrib("flag"), "flag");
    EXPECT_EQ(xml.GetAttrib("x"), "<АБ€&eacute;&amp");
    EXPECT_EQ(xml.GetAttrib("y"), "1/");
    EXPECT_EQ(xml.GetAttrib("a"), "");
    EXPECT_EQ(AtRoot("<t>a<!--c--> <?p?>b&amp;<![CDATA[<x>&amp;]]></t>").GetData(), "ab&<x>&amp;");

    const QString awkward = "<\"a\" &amp; 'b'>";
    EXPECT_EQ(AtRoot("<a t='" + XmlEscapeText(awkward, XmlQuotes::Escape) + "'/>").GetAttrib("t"), awkward);
}

TEST(Xml, SaysWhatIsWrong)
{
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"text", "<no_root_element/>"},
        {"<a/><b/>", "<root_has_sibling/>"},
        {"</x><a/>", R"(<lone_end_tag tagname="x" offset="0"/>)"},
        {"<a><b></a>", R"(<unended_start_tag tagname="b" offset="3" offset2="7"/>)"},
        {"<a><1></a>", R"(<first_tag_syntax offset="3"/>)"},
        {"<a><!-x></a>", R"(<comment_tag_syntax offset="3"/>)"},
        {"<a/><b c='>", R"(<unterminated_tag_syntax type="start_tag" offset="4"/>)"},
    };
    for (const auto& [text, result] : cases) {
        EXPECT_FALSE(Parsed(text).IsWellFormed()) << text;
        EXPECT_EQ(Parsed(text).ResultText(), result);
    }
}

TEST(Xml, ChildrenOfAnUnendedElementBecomeItsSiblings)
{
    CXmlDocument xml = AtRoot("<a><b><c/></a>");
    EXPECT_TRUE(xml.EnterChildLevel() && xml.FindNextElement("b") && xml.FindNextElement("c"));
    EXPECT_LT(Parsed(QString("<a>").repeated(100000) + QString("</b>").repeated(100000)).ResultText().size(), 1100);
}

TEST(Xml, EveryEncodingGivesTheSameTextAndNoTruncatedCopyLoads)
{
    const QString body = "<t>Тревога ёж</t>";
    const auto declared = [&body](const char* name) {
        return EncodeText(QString("<?xml version='1.0' encoding='%1'?>").arg(name) + body, name);
    };
    for (const QByteArray& file :
         {body.toUtf8(), "\xEF\xBB\xBF" + body.toUtf8(), "\xFF\xFE" + EncodeText(body, "UTF-16LE"),
          "\xFE\xFF" + EncodeText(body, "UTF-16BE"), declared("Windows-1251"), declared("KOI8-R"), declared("cp866"),
          declared("ISO-8859-5"), ' ' + body.toUtf8(), ' ' + EncodeText(body, "Windows-1251"),
          "<?xml encoding='x-europa'?>" + EncodeText(body, "Windows-1251"), body.toUtf8().insert(5, '\0')}) {
        CXmlDocument xml = Loaded(file);
        EXPECT_TRUE(xml.IsWellFormed() && xml.FindNextElement("t")) << file.toHex().constData();
        EXPECT_EQ(xml.GetData(), "Тревога ёж") << xml.ResultText().toStdString();
        for (int size = 0; size < file.size(); ++size)
            EXPECT_FALSE(Loaded(file.left(size)).IsWellFormed());
    }
}

TEST(Xml, LoadReportsLossAndMissingFiles)
{
    CXmlDocument xml = Loaded("<t>é</t>");
    EXPECT_TRUE(xml.IsWellFormed() && xml.FindNextElement());
    EXPECT_EQ(xml.GetData(), "?");
    EXPECT_TRUE(xml.ResultText().endsWith("<conversion_loss/>"));

    EXPECT_FALSE(xml.LoadFromFile(platform::InstallationPath("absent.xml")));
    EXPECT_TRUE(xml.ResultText().startsWith("<file_error "));
    EXPECT_TRUE(xml.ResultText().endsWith(QString(R"( n="%1"/>)").arg(ENOENT)));
    EXPECT_FALSE(xml.FindNextElement());
}

TEST(Xml, ConvertsBetweenCodePagesAndCodePoints)
{
    EXPECT_EQ(XmlEncodingCodePage("UTF-32"), 65005);
    EXPECT_EQ(XmlEncodingCodePage("utf-32"), 12000);
    EXPECT_TRUE(XmlEncodingsDiffer("", "UTF-8"));
    EXPECT_FALSE(XmlEncodingsDiffer("cp1251", ""));
    EXPECT_FALSE(XmlEncodingsDiffer("UTF-8", "no such"));

    const auto points = [](std::u32string_view text) {
        return QByteArray(reinterpret_cast<const char*>(text.data()), int(text.size() * sizeof(char32_t)));
    };
    const struct {
        QByteArray source;
        const char *from, *to;
        QByteArray result;
        bool loss;
    } cases[] = {
        {points(U"aЯ№\U0001F525"), "UTF-32", "UTF-8", "aЯ№\U0001F525", false},
        {"aЯ№\U0001F525", "UTF-8", "UTF-32", points(U"aЯ№\U0001F525"), false},
        {points(U"\U0001F525"), "UTF-32", "UTF-16", "\x3D\xD8\x25\xDD", false},
        {"\x2F\x04\x3D\xD8", "UTF-16", "UTF-32", points(U"Я?"), true},
        {"\xD0z", "UTF-8", "UTF-32", points(U"?z"), true},
        {"\xDF", "", "koi8-r", "\xF1", false},
        {"Яé", "UTF-8", "", "\xDF?", true},
    };
    for (const auto& [source, from, to, result, loss] : cases) {
        const auto converted = XmlTextConversion::Convert(source, from, to);
        EXPECT_EQ(converted.bytes.toHex(), result.toHex()) << from << " to " << to;
        EXPECT_EQ(converted.loss, loss) << from << " to " << to;
    }
}

TEST(Xml, AnHtmlCharsetCountsOnlyInTheHead)
{
    const QString meta = R"(<META http-equiv="Content-Type" content="text/html; charset=koi8-r">)";
    EXPECT_EQ(XmlDeclaredEncoding("<html><head>" + meta), "koi8-r");
    EXPECT_EQ(XmlDeclaredEncoding("<html><head></head>" + meta), "");
    EXPECT_EQ(XmlDeclaredEncoding("<doc>" + meta), "");
}

} // namespace
