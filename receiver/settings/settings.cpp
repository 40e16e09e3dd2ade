#include "receiver/settings/settings.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "receiver/settings/section_reader.h"

#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

void ReadServers(const QVariant& value, std::span<s_server_port_setting> servers, const s_kyrel_security_list& rules)
{
    const QVariantMap entries = value.toMap();
    int number = 0;
    for (auto& server : servers) {
        const CSectionReader entry(entries.value(QString::number(++number)));
        entry.Read("ison", server.ison);
        entry.Read("port", server.port);
        server.security_guid = rules.GuidOrDefault(QUuid(entry.Value("security_guid").toString()));
    }
}

QVariantMap WriteServers(std::span<const s_server_port_setting> servers)
{
    QVariantMap entries;
    int number = 0;
    for (const auto& server : servers) {
        entries[QString::number(++number)] = QVariantMap{
            {"ison", server.ison}, {"port", server.port}, {"security_guid", server.security_guid.toString()}};
    }
    return entries;
}

s_common_settings ReadTopKeys(const QVariant& section, const s_kyrel_security_list& rules)
{
    const CSectionReader reader(section);
    s_common_settings common;
    ReadServers(reader.Value("tcp_server"), common.tcp_server, rules);
    ReadServers(reader.Value("udp_server"), common.udp_server, rules);
    reader.Read("fendix4tech_port", common.fendix4tech_port);
    reader.Read("RetrToIpReceiver_host", common.RetrToIpReceiver_host);
    reader.Read("RetrToIpReceiver_port", common.RetrToIpReceiver_port);
    reader.Read("RetrToIpReceiver_ison", common.RetrToIpReceiver_ison);
    reader.ReadWithin("in_tcp_udp_messages_max_count", common.in_tcp_udp_messages_max_count, kMinMessageCount,
                      kMaxMessageCount);
    reader.ReadWithin("m_tmf_x_interval_sec", common.m_tmf_x_interval_sec, kMinRepeatIntervalSec,
                      kMaxRepeatIntervalSec);
    return common;
}

QVariantMap WriteTopKeys(const s_common_settings& common)
{
    return {{"tcp_server", WriteServers(common.tcp_server)},
            {"udp_server", WriteServers(common.udp_server)},
            {"fendix4tech_port", common.fendix4tech_port},
            {"RetrToIpReceiver_host", common.RetrToIpReceiver_host},
            {"RetrToIpReceiver_port", common.RetrToIpReceiver_port},
            {"RetrToIpReceiver_ison", common.RetrToIpReceiver_ison ? 1 : 0},
            {"in_tcp_udp_messages_max_count", common.in_tcp_udp_messages_max_count},
            {"m_tmf_x_interval_sec", common.m_tmf_x_interval_sec}};
}

void ReadHostPort(const QVariant& section, s_host_port& address)
{
    const CSectionReader reader(section);
    reader.Read("host", address.host);
    reader.Read("port", address.port);
}

QVariantMap WriteHostPort(const s_host_port& address)
{
    return {{"host", address.host}, {"port", address.port}};
}

Result<QJsonObject> ReadDocument(const QString& path)
{
    const auto text = platform::ReadFile(path);
    if (!text)
        return Failure{text.Reason()};

    QJsonParseError error{};
    const QJsonDocument document = QJsonDocument::fromJson(*text, &error);
    if (error.error != QJsonParseError::NoError)
        return Failure{QString("ошибка JSON в позиции %1: %2").arg(error.offset).arg(error.errorString())};
    if (!document.isObject())
        return Failure{"документ не является объектом JSON"};
    return document.object();
}

/// One stray comma must not cost the station its ports and rules for good.
Status PutAsideIfDamaged(const QString& path)
{
    if (!QFileInfo(path).isFile() || ReadDocument(path))
        return {};
    return platform::RenameOver(path, platform::DamagedCopyPath(path));
}

} // namespace

s_settings s_settings::FromJsonObject(const QJsonObject& document)
{
    const QVariantMap sections = document.toVariantMap();
    s_settings settings;
    settings.security =
        s_kyrel_security_list::FromJsonSections(sections["Security"], sections["Admin"], sections["Filters"]);
    settings.common = ReadTopKeys(sections["Common"], settings.security);
    ReadHostPort(sections["Zorvan"], settings.station);
    settings.cidLink = ReadCidCommunication(sections["CID_converter_new_communication"]);
    settings.cidAssembly = ReadCidAssembly(sections["CID_converter_new_stream"]);
    settings.kyr2000Link = ReadKyr2000Communication(sections["kyr2000_converter_communication"]);
    settings.keys = ReadCipherKeys(sections["Keys"]);
    return settings;
}

QVariantMap s_settings::ToVariantMap() const
{
    QVariantMap sections{{"Common", WriteTopKeys(common)},
                         {"Zorvan", WriteHostPort(station)},
                         {"Security", security.ToJsonMap()},
                         {"ReaderSources", QVariantMap()},
                         {"CID_converter_new_communication", WriteCidCommunication(cidLink)},
                         {"CID_converter_new_stream", WriteCidAssembly(cidAssembly)},
                         {"kyr2000_converter_communication", WriteKyr2000Communication(kyr2000Link)}};
    if (const QVariantMap ownKeys = WriteCipherKeys(keys); !ownKeys.isEmpty())
        sections["Keys"] = ownKeys;
    return sections;
}

Status s_settings::LoadFromFile(const QString& path)
{
    *this = {};
    if (!QFileInfo::exists(path))
        return {};

    const auto document = ReadDocument(path);
    if (!document)
        return Failure{document.Reason()};
    *this = FromJsonObject(*document);
    return {};
}

Status s_settings::SaveToFile(const QString& path) const
{
    if (Status kept = PutAsideIfDamaged(path); !kept)
        return kept;
    const QJsonDocument document(QJsonObject::fromVariantMap(ToVariantMap()));
    return platform::ReplaceFile(path, document.toJson(), platform::FileAccess::OwnerOnly);
}

QString ConfigJsonPath()
{
    return platform::InstallationPath("config.json");
}
