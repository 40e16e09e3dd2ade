#pragma once

#include "common/threads/event_thread.h"
#include "common/threads/tick_timer.h"
#include "platform/time/timer.h"

class CSerialPort;
struct s_ModemLinkState;

enum e_thr_mode { e_thr_mode_usual, e_thr_mode_search };

/// The only code that touches the modem's serial port: keeps it open and moves bytes between it and the link's queues.
class CModemRawWork_Thread {
public:
    explicit CModemRawWork_Thread(s_ModemLinkState& link) : m_link(link) {}
    ~CModemRawWork_Thread() { Stop(); }

    void Start();
    void Stop();

    // For the modem search. Both wait for this thread, which must be running.
    /// Closes the port. The usual mode opens the configured one again.
    void SwitchMode(e_thr_mode mode);
    /// In search mode: opens this port instead of the last one. False when it does not open.
    bool SwitchPort(const QString& name);

private:
    void CreatePort();
    void Tend();
    void FollowConfiguredPort();
    bool LookForPort(const QString& name);
    bool OpenPort(const QString& name);
    void ClosePort();
    void Send();
    void ReadStep();

    s_ModemLinkState& m_link;
    EventThread m_thread{"modem port"};
    CSerialPort* m_port = nullptr;
    platform::Timer* m_retryTimer = nullptr;
    e_thr_mode m_mode = e_thr_mode_usual;
    s_TickTimer m_lookLogTimer = s_TickTimer::Expired(std::chrono::seconds(5));
    s_TickTimer m_attemptLogTimer = s_TickTimer::Expired(std::chrono::seconds(5));
};
