#pragma once

#include "station/notify/mail/smtp_error.h"

#include <QEventLoop>
#include <QSslSocket>

#include <chrono>
#include <functional>
#include <stop_token>

struct SmtpReply {
    int code = 0;
    QByteArray text; ///< All its lines, with their codes and line ends.
};

/// The socket under an SMTP dialogue. Each call returns when its work is done and throws ECSmtp when it fails, when its
/// time is over or when a stop is requested. For a worker thread.
class SmtpConnection {
public:
    explicit SmtpConnection(std::stop_token stop);

    void Connect(const QString& server, quint16 port);
    /// The certificate must be trusted by the system and carry the server's name.
    void StartTls();
    void Write(const QByteArray& bytes, std::chrono::seconds timeout);
    SmtpReply ReadReply(std::chrono::seconds timeout);
    void Close() { m_socket.abort(); }

    bool IsOpen() const { return m_socket.state() == QAbstractSocket::ConnectedState; }
    QString PeerAddress() const;

private:
    /// False when the connection ends first.
    bool Await(const std::function<bool()>& condition, std::chrono::seconds timeout,
               ECSmtp::Code onTimeout = ECSmtp::NotResponding);
    /// Moves the lines that have arrived into `reply`; true once its last line is there.
    bool CollectReply(SmtpReply& reply);

    std::stop_token m_stop;
    QEventLoop m_loop; ///< Made before the socket, which needs the thread's event dispatcher.
    QSslSocket m_socket;
};
