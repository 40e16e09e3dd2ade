#include "common/text/cp1251.h"
#include "station/core/text/text_encoding.h"
#include "station/core/xml/xml_document.h"
#include "tests/fuzz/fuzz_target.h"

namespace {

void ReadEveryElement(CXmlDocument& xml)
{
    for (bool more = true; more;) {
        if (!xml.FindNextElement()) {
            more = xml.LeaveChildLevel();
            continue;
        }
        xml.GetAttrib("a");
        xml.GetData();
        xml.EnterChildLevel();
    }
}

} // namespace

QByteArrayList Seeds()
{
    const QString body = R"(<!DOCTYPE r [<!ENTITY e "x">]><r a="1 &amp; &#x416;" b='2'><!-- да --><?pi x?>)"
                         R"(<t a=3>Дверь &lt;&#1046;&gt;</t><t><![CDATA[<raw>]]></t><e/></r>)";
    const auto declared = [&](const char* encoding) {
        return QString(R"(<?xml version="1.0" encoding="%1"?>)").arg(encoding) + body;
    };
    QByteArrayList seeds{body.toUtf8(), "\xEF\xBB\xBF" + body.toUtf8(), ToCp1251(body)};
    for (const char* encoding : {"UTF-8", "windows-1251", "KOI8-R"})
        seeds << EncodeText(declared(encoding), encoding);
    for (const char* encoding : {"UTF-16LE", "UTF-16BE", "UTF-32"})
        seeds << EncodeText(QChar(QChar::ByteOrderMark) + declared(encoding), encoding);
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    CXmlDocument xml;
    xml.LoadFromFile(FileWith(input));
    ReadEveryElement(xml);
}
