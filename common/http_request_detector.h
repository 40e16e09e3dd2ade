#pragma once

#include <QByteArray>

/// What a port's log counts them as.
constexpr auto kRefusedHttpRequests = "closed connections that began with an HTTP request, as a web page makes them";

/// Tells whether a connection begins with an HTTP request. Any web page that is open in a browser on this machine can
/// send one to any port, past every firewall, and put a forged packet into its body. A port that skips junk would find
/// it.
class HttpRequestDetector {
public:
    /// Give it the bytes in the order of their arrival, before anything else reads them. Once true, it stays so.
    bool Feed(const QByteArray& bytes);

private:
    QByteArray m_lineEnd;
    bool m_lineIsOver = false;
    bool m_isRequest = false;
};
