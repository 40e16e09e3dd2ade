#include "receiver/settings/relay_link_settings.h"

#include "receiver/settings/section_reader.h"

namespace {

struct s_link_vocabulary {
    const char* keyPrefix;
    s_constant_name modes[3];

    QString Key(const char* name) const { return QString(keyPrefix) + name; }
};

constexpr s_link_vocabulary kCid{
    "m_cid_communication_",
    {{0, "m_cid_communication_off"}, {1, "m_cid_communication_com"}, {2, "m_cid_communication_tcp"}}};

constexpr s_link_vocabulary kKyr2000{
    "m_kyr2000_communication_",
    {{0, "m_kyr2000_communication_off"}, {1, "m_kyr2000_communication_com"}, {2, "m_kyr2000_communication_tcp"}}};

constexpr s_constant_name kRates[] = {{1200, "Baud1200"},   {2400, "Baud2400"},    {4800, "Baud4800"},
                                      {9600, "Baud9600"},   {19200, "Baud19200"},  {38400, "Baud38400"},
                                      {57600, "Baud57600"}, {115200, "Baud115200"}};

constexpr auto kSendIntervalKey = "m_cid_communication_com_send_int_ms";

s_relay_link ReadLink(const CSectionReader& reader, const s_link_vocabulary& words)
{
    s_relay_link link;
    reader.ReadConstant(words.Key("MODE"), link.mode, words.modes);
    reader.Read(words.Key("tcp_host"), link.tcp_host);
    reader.Read(words.Key("tcp_port"), link.tcp_port);
    reader.Read(words.Key("com_name"), link.com_name);
    reader.ReadConstant(words.Key("com_rate"), link.com_rate, kRates);
    link.tcp_host = link.tcp_host.trimmed();
    link.com_name = link.com_name.trimmed();
    return link;
}

QVariantMap WriteLink(const s_relay_link& link, const s_link_vocabulary& words)
{
    return {{words.Key("MODE"), StoredConstant(link.mode, words.modes)},
            {words.Key("tcp_host"), link.tcp_host},
            {words.Key("tcp_port"), QString::number(link.tcp_port)},
            {words.Key("com_name"), link.com_name},
            {words.Key("com_rate"), StoredConstant(link.com_rate, kRates)}};
}

} // namespace

s_CID_converter_new_communication ReadCidCommunication(const QVariant& section)
{
    const CSectionReader reader(section);
    s_CID_converter_new_communication link{ReadLink(reader, kCid)};
    reader.Read(kSendIntervalKey, link.com_send_int_ms);
    return link;
}

QVariantMap WriteCidCommunication(const s_CID_converter_new_communication& link)
{
    QVariantMap section = WriteLink(link, kCid);
    section[kSendIntervalKey] = link.com_send_int_ms;
    return section;
}

s_kyr2000_converter_communication ReadKyr2000Communication(const QVariant& section)
{
    return ReadLink(CSectionReader(section), kKyr2000);
}

QVariantMap WriteKyr2000Communication(const s_kyr2000_converter_communication& link)
{
    return WriteLink(link, kKyr2000);
}

bool ComSettingsChanged(const s_relay_link& applied, const s_relay_link& fresh)
{
    return applied.com_name != fresh.com_name || applied.com_rate != fresh.com_rate;
}
