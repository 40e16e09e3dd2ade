#pragma once

#include "receiver/settings/common_settings.h"

#include <QWidget>

class QLabel;
struct s_receiver_status;
struct s_settings;

/// One lamp for each device port: green while it listens.
class ServerLamps : public QWidget {
public:
    ServerLamps();

    void Show(const s_receiver_status& status);

private:
    std::array<QLabel*, kTcpServerCount> m_tcp;
    std::array<QLabel*, kUdpServerCount> m_udp;
};

/// The lamps of the station link and the two relays, and the object counter.
class LinkLamps : public QWidget {
public:
    LinkLamps();

    void Show(const s_receiver_status& status, const s_settings& settings);

private:
    QLabel* const m_station;
    QLabel* const m_cidRelay;
    QLabel* const m_kyr2000Relay;
    QLabel* const m_objectCounter;
};
