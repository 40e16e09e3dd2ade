#pragma once

#include <QByteArray>

/// What a port's log counts them as.
constexpr auto kRefusedHttpRequests =
    "closed connections that began with an HTTP or HTTPS request, as a web page makes them";

/// Tells whether a caller begins as a browser does: with a method and " /", or with the greeting of HTTPS. Any web page
/// that is open in a browser on this machine can make one call any port, past every firewall, and put a forged packet
/// into the address, the body or the greeting. A port that skips junk would find it.
class HttpRequestDetector {
public:
    /// Give it the bytes in the order of their arrival, before anything else reads them. Once true, it stays so.
    bool Feed(const QByteArray& bytes);

private:
    char m_previous = 0;
    bool m_isDecided = false;
    bool m_isRequest = false;
};
