#pragma once

#include <QTcpServer>

#include <functional>
#include <optional>
#include <vector>

struct HttpRequest {
    QByteArray method;
    QByteArray path;
    QByteArray body;
};

struct HttpAnswer {
    int status = 200;
    QByteArray body = {};
};

/// An HTTP service on the loopback interface. It works while its thread's event loop runs.
class LoopbackHttpServer {
public:
    LoopbackHttpServer();

    quint16 Port() const { return m_server.serverPort(); }

    /// Nothing leaves the request unanswered and its connection open.
    std::function<std::optional<HttpAnswer>(const HttpRequest&)> answer = [](const HttpRequest&) {
        return HttpAnswer();
    };
    std::vector<HttpRequest> requests;

private:
    void Serve(QTcpSocket& client);

    QTcpServer m_server;
};
