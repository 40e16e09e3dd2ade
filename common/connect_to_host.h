#pragma once

#include <QAbstractSocket>

/// Starts to connect, past any proxy. Of a name it takes only the IPv4 addresses: Qt would begin with an IPv6 one, and
/// wait half a minute for it where a firewall keeps silent or the network's IPv6 leads nowhere.
void ConnectToHost(QAbstractSocket& socket, const QString& host, quint16 port);
