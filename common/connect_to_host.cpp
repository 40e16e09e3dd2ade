#include "common/connect_to_host.h"

#include <QHostAddress>
#include <QNetworkProxy>

void ConnectToHost(QAbstractSocket& socket, const QString& host, quint16 port)
{
    const bool isName = QHostAddress(host).isNull();
    socket.setProxy(QNetworkProxy::NoProxy);
    socket.connectToHost(host, port, QIODevice::ReadWrite,
                         isName ? QAbstractSocket::IPv4Protocol : QAbstractSocket::AnyIPProtocol);
}
