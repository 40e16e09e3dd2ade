/*
 * Serves HTTP on a loopback port that the system picks. Each readyRead leads to Serve, which waits
 * until a whole request has arrived, records it, asks answer for the reply and closes the
 * connection after sending one.
 */
#include "tests/support/notify/http_server.h"

#include <QRegularExpression>
#include <QTcpSocket>

LoopbackHttpServer::LoopbackHttpServer()
{
    m_server.listen(QHostAddress::LocalHost);
    QObject::connect(&m_server, &QTcpServer::newConnection, [this] {
        while (QTcpSocket* client = m_server.nextPendingConnection()) {
            QObject::connect(client, &QTcpSocket::readyRead, client, [this, client] { Serve(*client); });
            QObject::connect(client, &QTcpSocket::disconnected, client, &QObject::deleteLater);
        }
    });
}

void LoopbackHttpServer::Serve(QTcpSocket& client)
{
    static const QRegularExpression contentLength(R"(Content-Length: (\d+))");
    // Peeking leaves the bytes in the socket, so an incomplete request is looked at afresh when
    // more arrive.
    const QByteArray arrived = client.peek(client.bytesAvailable());
    const int headLength = arrived.indexOf("\r\n\r\n") + 4;
    const QByteArray head = arrived.left(headLength);
    // Without a blank line indexOf gives -1 and head is at most 3 bytes, which fails the first
    // test; a missing Content-Length counts as 0.
    if (!head.endsWith("\r\n\r\n") || arrived.size() < headLength + contentLength.match(head).captured(1).toInt())
        return;

    const QByteArrayList words = head.split(' ');
    requests.push_back({words[0], words[1], client.readAll().mid(headLength)});
    if (const auto reply = answer(requests.back())) {
        client.write("HTTP/1.1 " + QByteArray::number(reply->status) +
                     " Reply\r\nConnection: close\r\nContent-Length: " + QByteArray::number(reply->body.size()) +
                     "\r\n\r\n" + reply->body);
        client.disconnectFromHost();
    }
}
