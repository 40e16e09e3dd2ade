#pragma once

#include "station/devices/modems/modem_port_thread.h"
#include "station/devices/modems/modem_text_thread.h"

/// The station's GSM modem: its shared state and its two threads.
class GsmModem {
public:
    explicit GsmModem(ModemOptions options = {});
    ~GsmModem() { Stop(); }

    /// Allows modem work and starts the threads. The port is named through `Link().SetConfiguredPort`.
    void Start();
    /// Ends the exchange under way and joins. Waiting SMS stay queued.
    void Stop();

    s_ModemLinkState& Link() { return m_link; }
    CModemTextExchange_Thread& Exchange() { return m_exchange; }
    ModemSmsQueues& Sms() { return m_exchange.Sms(); }

    // For the settings page. Both wait while the event loop runs, so alarms keep flowing.
    std::vector<FoundModem> SearchModems();
    /// Nothing when no answer came within 10 s.
    std::optional<QString> AskBalance(const QString& ussdCode);

private:
    s_ModemLinkState m_link;
    CModemRawWork_Thread m_port{m_link};
    CModemTextExchange_Thread m_exchange;
};
