#pragma once

#include <QByteArrayList>

#include <atomic>
#include <chrono>
#include <vector>

struct s_ModemLinkState;

struct s_modem_command {
    QByteArray text;
    /// One regular expression for each line awaited, in the modem's order. Other lines (echo, RING) are skipped.
    std::vector<const char*> patterns;
    std::chrono::milliseconds timeout;
    bool sendAsIs = false;       ///< Without the closing carriage return.
    QByteArray prompt = {};      ///< A text that counts as a line although no line end follows it.
    bool endsOnError = false;    ///< A bare "ERROR" that no pattern awaits ends the exchange.
    bool reportsTimeout = false; ///< A time-out is a modem error.
};

struct ModemAnswer {
    enum class Outcome {
        Complete,
        Refused,   ///< A bare "ERROR".
        ErrorLine, ///< +CME ERROR or +CMS ERROR; it has become the modem error.
        Timeout,
        Interrupted,
    };

    Outcome outcome = Outcome::Complete;
    std::vector<QByteArrayList> groups; ///< The capture groups of each pattern that has matched.
    QByteArray errorLine = {};

    explicit operator bool() const { return outcome == Outcome::Complete; }
    /// Empty when there is no such capture.
    QByteArray Group(std::size_t pattern, int group = 0) const;
};

/// Sends one AT command through the link's queues and waits for its answer. One thread at a time may use a link.
ModemAnswer ExchangeCommands(s_ModemLinkState& link, const std::atomic<bool>& quit, const s_modem_command& command);
