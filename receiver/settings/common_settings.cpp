#include "receiver/settings/common_settings.h"

std::optional<s_server_port_setting> FindServerPortSetting(const s_common_settings& common, int number,
                                                           e_transport kind)
{
    if (number < 1)
        return std::nullopt;
    const auto index = static_cast<size_t>(number - 1);
    if (kind == e_transport::Tcp && index < common.tcp_server.size())
        return common.tcp_server[index];
    if (kind == e_transport::Udp && index < common.udp_server.size())
        return common.udp_server[index];
    return std::nullopt;
}
