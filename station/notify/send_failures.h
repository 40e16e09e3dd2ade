#pragma once

#include "station/core/told_once.h"
#include "station/events/event_outputs.h"
#include "station/notify/sendways/sending_record.h"

#include <functional>
#include <map>

class OperatorInterface;
struct s_SendWay;

/// What the operator hears about notifications that do not arrive: rarely, and always in the same words, since an
/// outage fails hundreds. Only of an emergency he hears within a minute: somebody must telephone.
class SendFailures {
public:
    /// A service may try for days to deliver an SMS, and nobody should call the fire brigade to yesterday's fire.
    static constexpr auto kLongestUrgency = std::chrono::hours(1);

    /// `ways` is the live list of the reference data.
    SendFailures(const std::map<QUuid, s_SendWay>& ways, OperatorInterface& ui);

    /// What concerns an emergency is also told at the clients: perhaps nobody sits at the server.
    void TellClientsBy(std::function<void(const QString& text)> tell) { m_tellClients = std::move(tell); }

    void NoteMissingWay(const s_SendQueueItem& item);
    /// Its provider cannot send.
    void NoteUselessWay(const QString& way) { m_uselessWay = way; }
    void NoteLoss() { m_hasLosses = true; }
    /// At the start. No client is connected yet, so they are told once more when they have had time to.
    void NoteEmergencyOfLastRun(s_ObjAddr object);

    /// A sender has this emergency, recorded in the row `uid`. One of the two below will tell its end.
    void AwaitEmergency(qint64 uid, s_ObjAddr object) { m_emergencies[uid] = object; }
    void NoteReport(const s_smshttp_result& report);
    void NoteOutcome(qint64 uid, bool isLost);
    void ForgetEmergencies();

    /// `waits` are the times for which each sender has sent nothing. The `listener`, who is on shift, hears once of
    /// each that stands still.
    void TellOperator(std::initializer_list<std::chrono::milliseconds> waits, quint16 listener);

private:
    void NoteUnsentEmergency(s_ObjAddr object);
    void TellOfLosses();
    void TellOfUnsentEmergencies();
    void Tell(const QString& text, bool isEmergency);

    const std::map<QUuid, s_SendWay>& m_ways;
    OperatorInterface& m_operator;
    std::function<void(const QString& text)> m_tellClients;

    s_TickTimer m_clientsReturn;
    QString m_forReturningClients; ///< What they are told then.

    s_TickTimer m_notices;
    s_TickTimer m_waitNotices; ///< Apart, since what then fails for good must be told at once.
    quint16 m_listener = 0;
    quint32 m_knownStuck = 0; ///< A bit for each sender that he knows to stand still.
    bool m_hasLosses = false; ///< Of which the operator does not know yet.
    QString m_uselessWay;     ///< The same.
    ToldOnce m_wrongAddresses;
    ToldOnce m_unsentEmergencies{1min};
    std::map<qint64, s_ObjAddr> m_emergencies; ///< Which a sender has, by their rows.
    /// Which an SMS service has accepted but not delivered yet.
    std::map<qint64, std::pair<s_ObjAddr, s_TickTimer>> m_acceptedEmergencies;
};
