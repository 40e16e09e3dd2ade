#pragma once

#include <QByteArray>
#include <QString>

#include <stop_token>

constexpr int kHttpOk = 200;

struct HttpReply {
    int status = 0;           ///< 0 when no reply came.
    bool requestSent = false; ///< At least a part of the request has left.
    QByteArray body;
};

/// A host without a scheme means plain HTTP.
QString ServiceUrl(const QString& host, quint16 port, const QString& path);

// One request each, without headers of our own, retries or redirections. They wait up to 30 s, so they are for a worker
// thread; a stop request ends them at once.

HttpReply m_a_Http_Post(const QString& url, const QByteArray& body, const std::stop_token& stop = {});
HttpReply m_a_Http_Get(const QString& url, const std::stop_token& stop = {});
