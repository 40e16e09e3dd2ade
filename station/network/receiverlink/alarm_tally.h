#pragma once

#include <QString>

/// The receiver link has no acknowledgements, so a connection that breaks takes the alarms that were under way with it.
/// The receiver's status says how many it has sent since its start; this finds how many of them have not arrived.
class AlarmTally {
public:
    void NoteAlarm() { ++m_accountedFor; }
    /// Returns how many alarms are missing, each of them once. The first status of a receiver only sets the count.
    quint64 NoteStatus(const QByteArray& json);

    /// How many alarms of the receiver's present run have arrived, were found missing or came before the first status.
    quint64 AccountedFor() const { return m_accountedFor; }

private:
    QString m_receiverRun;
    quint64 m_accountedFor = 0;
};
