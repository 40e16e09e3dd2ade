#pragma once

#include "common/bytes/byte_queue.h"
#include "common/threads/mutexed.h"
#include "platform/time/wakeup.h"
#include "station/core/text_log.h"
#include "station/devices/change_notifier.h"

#include <atomic>

/// The two numbers of a +CSQ answer.
struct SignalQuality {
    static constexpr quint8 kUnknown = 99;

    quint8 strength = kUnknown; ///< 0..31
    quint8 errorRate = kUnknown;
};

/// Where the two modem threads, the running station and the settings pages meet. Every member is safe on any thread.
struct s_ModemLinkState {
    static constexpr std::size_t kQueueBytes = 64000;

    /// The port of the settings; empty for no modem. Naming the same port again does nothing.
    void SetConfiguredPort(const QString& name);
    QString ConfiguredPort() const { return m_configuredPort.Get(); }
    /// Has the port closed and opened again, and ends the exchange under way.
    void RequestReopen();

    void SetError(const QString& text);
    void Log(const QString& text, const QByteArray& bytes = {}) { log.AddFormatted(text, bytes); }

    std::atomic<bool> allow = false; ///< Until it is set the port stays closed and every exchange ends at once.
    std::atomic<bool> closeportonce = false;
    std::atomic<bool> portOpened = false;
    s_MutexedCString currentPort;
    s_lockedbytequeue toModem{kQueueBytes};
    s_lockedbytequeue fromModem{kQueueBytes};

    s_MutexedValue<SignalQuality> signalQuality;
    s_MutexedCString ussdAnswer;
    s_MutexedCString lastError;
    s_MutexedCString journalError;       ///< The same text, taken (`Exchange({})`) for the journal.
    std::atomic<bool> errorFlag = false; ///< Only a sent SMS clears it.
    /// Ends the hour that must pass between two errors in the journal.
    std::atomic<bool> journalErrorNow = false;
    s_TimedLogLines log;

    ChangeNotifier portChanges;      ///< Wakes the port thread.
    platform::Wakeup exchangeWakeup; ///< What the text-exchange thread sleeps on.

private:
    void WakeThreads();

    s_MutexedCString m_configuredPort;
};
