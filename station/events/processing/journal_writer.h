#pragma once

#include "station/events/processing/link_losses.h"
#include "station/events/processing/row_queue.h"

struct s_MessOutcome;

/// Gives a message its effect: on the object, in the journal and the bottom table, and as a sound or a notification.
/// Only the server writes rows; they wait in `Rows()` for its owner to commit them.
class JournalWriter {
public:
    JournalWriter(EventContext& context, PendingLinkLosses& linkLosses);

    void WriteDeviceMessage(s_MessForProcessing& message, const QDateTime& arrival, Hold hold);
    void WriteSystemEvent(s_MessForProcessing& message);
    /// False when the command could not be carried out. It then has no row, and the operator has been told.
    bool WriteOperatorEvent(s_MessForProcessing& message);
    /// Commits at once. True when the row was still waiting.
    bool WriteAcknowledgement(const s_MessForProcessing& message);

    JournalRowQueue& Rows() { return m_rows; }

private:
    s_MessOutcome PresetForDevice(const s_MessForProcessing& message) const;
    bool CarryOutCommand(s_MessForProcessing& message, s_MessOutcome& outcome);
    void Finish(s_MessForProcessing& message, const QDateTime& time, s_MessOutcome& outcome, JournalInsert row);
    void PlaySound(quint16 code, const s_MessOutcome& outcome) const;

    EventContext& m_context;
    PendingLinkLosses& m_linkLosses;
    JournalRowQueue m_rows;
};
