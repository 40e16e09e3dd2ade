#pragma once

#include <QString>
#include <QUuid>

#include <array>
#include <optional>

constexpr int kTcpServerCount = 6;
constexpr int kUdpServerCount = 4;

constexpr quint32 kMinMessageCount = 10;
constexpr quint32 kDefaultMessageCount = 10000;
constexpr quint32 kMaxMessageCount = 1000000;
constexpr quint32 kMinRepeatIntervalSec = 10;
constexpr quint32 kMaxRepeatIntervalSec = 300;

/// How a device reaches the receiver. The programming tool sees these numbers.
enum class e_transport : quint8 { None = 0, Tcp = 1, Udp = 2 };

/// One TCP or UDP port on which devices report.
struct s_server_port_setting {
    bool ison = false;
    quint16 port = 0;
    QUuid security_guid; ///< The rule that judges the messages of this port.

    bool operator==(const s_server_port_setting&) const = default;
};

/// Section "Common" of config.json. Device server number n is element n - 1.
struct s_common_settings {
    std::array<s_server_port_setting, kTcpServerCount> tcp_server;
    std::array<s_server_port_setting, kUdpServerCount> udp_server;
    quint16 fendix4tech_port = 9091; ///< For the device-programming tool; 0 closes it.
    QString RetrToIpReceiver_host;
    quint16 RetrToIpReceiver_port = 0;
    bool RetrToIpReceiver_ison = false;
    quint32 in_tcp_udp_messages_max_count = kDefaultMessageCount;
    quint32 m_tmf_x_interval_sec = 29; ///< An equal message within this time is a repeat.

    bool operator==(const s_common_settings&) const = default;
};

/// The entry of TCP server 1..6 or UDP server 1..4.
std::optional<s_server_port_setting> FindServerPortSetting(const s_common_settings& common, int number,
                                                           e_transport kind);
