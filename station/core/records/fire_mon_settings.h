#pragma once

#include <QString>

/// How the station reaches the fire-monitoring service: the M_FIREMONITORING_ columns of INTER_WS_SETTS.
struct s_FireMonConnSetts {
    // Column widths.
    static constexpr int kHostLength = 1024;
    static constexpr int kAccountLength = 100;
    static constexpr int kPortTextLength = 10;

    bool on = false;
    quint8 workstation = 0; ///< The workstation that runs the exchange.
    quint16 port = 0;
    QString host = "localhost";

    // Sent inside every request, as "username", "password", "server" and "port".
    QString parUser = {};
    QString parPassword = {};
    QString parHost = {};
    QString parPort = {};

    bool operator==(const s_FireMonConnSetts&) const = default;
};
