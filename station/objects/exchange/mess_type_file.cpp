#include "station/objects/exchange/mess_type_file.h"

#include "station/core/text/text_helpers.h"
#include "station/core/xml/xml_document.h"
#include "station/core/xml/xml_text.h"
#include "station/objects/reference_data.h"

#include <utility>

namespace {

constexpr auto kRoot = "messages_user_values";

QString ElementOf(const s_MessTypeItem& type)
{
    return QString::asprintf(
               R"(<m type="%05d" byUserColorUsed="%d" UserColor="%d" byNeedToQuit="%d" by_ee_rem_sound="%d")",
               type.code, type.USER_COLOR_USED, type.USER_COLOR_INDX, type.IS_QUIT, int(type.soundMode)) +
           R"( MessTextForWatcher=")" + XmlEscapeText(type.m_GetText(), XmlQuotes::Escape) + "\" />\r\n";
}

MessTypeSettings SettingsOfElement(const CXmlDocument& xml, const s_MessTypeItem& type)
{
    const auto number = [&xml](const char* name, qint64 ifAbsent = 0) {
        const QString text = xml.GetAttrib(name);
        return text.isEmpty() ? ifAbsent : TextToInt64(text);
    };
    MessTypeSettings settings = FactorySettings(type);
    if (const qint64 color = number("UserColor"); std::in_range<quint8>(color)) {
        settings.color = quint8(color);
        settings.colorUsed = number("byUserColorUsed") & 1;
    }
    settings.acknowledged = number("byNeedToQuit", type.DEF_IS_QUIT) & 1;
    if (const qint64 mode = number("by_ee_rem_sound") & 3; mode <= int(MessSoundMode::Off))
        settings.soundMode = MessSoundMode(mode);
    if (const QString text = xml.GetAttrib("MessTextForWatcher"); !text.isEmpty())
        settings.text = text;
    return settings;
}

} // namespace

QByteArray MessTypesFileContent(const ReferenceData& data)
{
    QString elements;
    for (const s_MessTypeItem& type : EditableMessTypes(data))
        elements += ElementOf(type);
    return QString("<%1>\r\n%2</%1>\r\n").arg(kRoot, elements).toUtf8();
}

Result<std::vector<MessTypeSettings>> ReadMessTypesFile(const QString& path, const ReferenceData& data)
{
    CXmlDocument xml;
    if (!xml.LoadFromFile(path) || !xml.FindNextElement(kRoot) || !xml.EnterChildLevel())
        return Failure{"Это не файл настроек сообщений, или он повреждён:\r\n" + path};

    std::vector<MessTypeSettings> settings;
    while (xml.FindNextElement("m")) {
        const qint64 code = TextToInt64(xml.GetAttrib("type"));
        if (!std::in_range<quint16>(code))
            continue;
        if (const s_MessTypeItem type = data.MessType(quint16(code)); IsEditableMessType(type))
            settings.push_back(SettingsOfElement(xml, type));
    }
    return settings;
}
