#pragma once

#include "common/threads/tick_timer.h"
#include "platform/serial_ports.h"
#include "station/devices/modems/modem_dialogue.h"
#include "station/devices/modems/sms_queues.h"

#include <future>
#include <thread>

class CModemRawWork_Thread;

struct FoundModem {
    QString port;
    QString imei;

    bool operator==(const FoundModem&) const = default;
};

/// The functions are called on the modem's thread.
struct ModemOptions {
    /// The control panel's open port, which a search must leave alone.
    std::function<QString()> busyPort = [] { return QString(); };
    std::function<QStringList()> listPorts = platform::ListSerialPorts;
    /// Stretches the waits of 50..500 ms for answers that a modem gives at once.
    int timeoutScale = 1;
};

/// Talks to the modem: sends SMS and USSD requests, rings numbers, polls the signal, searches ports for modems and
/// notices when the modem goes and comes back.
class CModemTextExchange_Thread {
public:
    /// As the `tries` of a call: if it fails, it is queued once more.
    static constexpr quint32 kSpareTry = std::numeric_limits<quint32>::max();

    CModemTextExchange_Thread(s_ModemLinkState& link, CModemRawWork_Thread& port, ModemOptions options);
    ~CModemTextExchange_Thread() { Stop(); }

    void Start();
    void RequestQuit();
    void Stop();
    bool IsRunning() const { return m_thread.joinable(); }

    ModemSmsQueues& Sms() { return m_sms; }
    /// The answer appears in the link state.
    void PushUssd(const QString& code, quint32 tries = 0);
    void PushCall(const QString& number, quint32 tries = 0);
    /// The search starts once the exchange under way has ended.
    std::future<std::vector<FoundModem>> RequestSearch();

    bool IsModemLost() const { return m_modemLost; }
    /// True once for each loss.
    bool TakeDisappeared() { return m_disappeared.exchange(false); }
    /// True once for each return after a loss.
    bool TakeAppeared() { return m_appeared.exchange(false); }

private:
    using SearchRequest = std::promise<std::vector<FoundModem>>;

    void Run();
    void RunCycle();
    std::chrono::milliseconds TimeToNextCycle() const;

    // Each of these tells whether the modem has answered.
    bool PollSignal();
    bool ServeUssd();
    bool ServeCall();
    bool ServeSms();
    bool ProbeBeforeLoss();

    void WatchForLoss();
    void NoteContact();
    void ResetAlive();
    std::vector<FoundModem> Search();
    QStringList SearchablePorts() const;

    s_ModemLinkState& m_link;
    CModemRawWork_Thread& m_port;
    const ModemOptions m_options;
    std::atomic<bool> m_quit = false;
    ModemDialogue m_dialogue;

    ModemSmsQueues m_sms;
    s_LockedQueue<ModemRequest> m_ussdCodes{ModemSmsQueues::kMaxWaiting};
    s_LockedQueue<ModemRequest> m_calls{ModemSmsQueues::kMaxWaiting};
    s_LockedQueue<SearchRequest> m_searches{ModemSmsQueues::kMaxWaiting};

    std::atomic<bool> m_modemLost = false;
    std::atomic<bool> m_disappeared = false;
    std::atomic<bool> m_appeared = false;

    // Used by the thread alone.
    s_TickTimer m_alive;
    s_TickTimer m_smsPacing;
    s_TickTimer m_probePacing;
    s_TickTimer m_signalPoll;
    s_TickTimer m_signalValidity;
    bool m_hadPort = false;
    bool m_lossAnnounced = false;

    std::thread m_thread;
};
