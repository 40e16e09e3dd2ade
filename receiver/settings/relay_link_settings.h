#pragma once

#include <QVariantMap>

/// How a relay reaches the other monitoring software. Any other stored number leaves it idle.
enum class e_relay_mode : quint32 { Off = 0, Com = 1, Tcp = 2 };

/// What the Contact ID relay and the KYR2000 relay have in common. In config.json each name carries
/// its relay's prefix, "m_cid_communication_" or "m_kyr2000_communication_".
struct s_relay_link {
    e_relay_mode mode = e_relay_mode::Off;
    QString tcp_host = "127.0.0.1";
    quint16 tcp_port = 0;
    QString com_name;
    qint32 com_rate = 38400;

    bool IsOn() const { return mode == e_relay_mode::Com || mode == e_relay_mode::Tcp; }
    bool operator==(const s_relay_link&) const = default;
};

struct s_CID_converter_new_communication : s_relay_link {
    quint32 com_send_int_ms = 200; ///< Pause between two lines on the serial port.

    bool operator==(const s_CID_converter_new_communication&) const = default;
};

using s_kyr2000_converter_communication = s_relay_link;

s_CID_converter_new_communication ReadCidCommunication(const QVariant& section);
QVariantMap WriteCidCommunication(const s_CID_converter_new_communication& link);

s_kyr2000_converter_communication ReadKyr2000Communication(const QVariant& section);
QVariantMap WriteKyr2000Communication(const s_kyr2000_converter_communication& link);

/// Whether an open serial port has to be closed and opened again.
bool ComSettingsChanged(const s_relay_link& applied, const s_relay_link& fresh);
