#pragma once

#include "station/events/event_context.h"
#include "station/events/processing/link_losses.h"
#include "station/events/processing_record.h"
#include "station/events/texts/loader_row.h"
#include "station/objects/event_sink.h"

#include <QObject>

#include <deque>
#include <functional>
#include <memory>

class JournalWriter;
class ImeiRecorder;
class MessageRepeats;
class UnknownObjects;
struct s_ObjEditRequest;

/// What an operator event carries beside its code and object.
struct OperatorEventDetails {
    quint16 value = 0;                       ///< The minutes of 547; the variant 1..6 of 526 and 527.
    quint8 zone = 0;                         ///< Of 764..766; 0 stands for several zones.
    quint16 team = 0;                        ///< Of 548.
    std::optional<s_OperatorRecord> by = {}; ///< The current operator unless given.
    QString text = {};
};

/// Every message that the station acts on passes through here: it is decoded, matched to its object, applied to it,
/// journaled and passed on. For the GUI thread. Nothing in here waits for the operator or runs the event loop.
class MessageProcessor : public QObject, public SystemEventSink {
    Q_OBJECT

public:
    /// While one exists, journal rows are collected and committed a hundred at a time; its end commits the rest.
    /// Put one around every loop that empties an intake queue, and do not run the event loop inside it.
    class IntakePass {
    public:
        explicit IntakePass(MessageProcessor& processor);
        ~IntakePass();
        Q_DISABLE_COPY_MOVE(IntakePass)

    private:
        MessageProcessor& m_processor;
    };

    MessageProcessor(StationState& state, ReferenceData& data, Journal& journal, OperatorInterface& operatorInterface);
    ~MessageProcessor() override;

    /// Whoever owns an output enters it here, and takes it out before it dies.
    EventOutputs& Outputs() { return m_context.outputs; }
    EventContext& Context() { return m_context; }

    /// While this is false, the receiver's and the control panel's messages must stay in their queues.
    bool AcceptsDeviceMessages() const;
    /// A record from the receiver. False when it was not taken and must be offered again.
    bool ProMes_ProcessAlarmRecord(const s_decoded_six_bytes& alarm);
    /// A packet from the control panel's port. False when it was not taken and must be offered again.
    bool ProcessPanelPacket(const QByteArray& packet);
    /// A copy from another workstation. False when processing is held and it must be offered again.
    bool ProcessNetMessage(const s_NetMess& message);

    bool AcceptsSystemEvents() const override;
    void ProMes_MakeSystemEvent(SystemEventCode code, s_ObjAddr address = {}, bool repeatMark = false) override;
    void ProMes_MakeSystemEventWithText(SystemEventCode code, s_ObjAddr address, const QString& text);
    /// Returns the id of the new row; 0 when this workstation wrote none.
    qint64 ProMes_MakeOperatorEvent(OperatorEventCode code, s_ObjAddr address = {},
                                    const OperatorEventDetails& details = {});

    /// Whether alarms wait for a database that takes no rows. No journal shows them yet.
    bool HasUnwrittenAlarms() const;

    /// Whether the operator at the console may acknowledge this row here and now.
    bool CanAcknowledge(const CJournalElement& row) const;
    /// Acknowledges the row now, in the name of the operator at the console.
    void Acknowledge(const CJournalElement& row);

    /// A message of any kind; the functions above only build its record. False when it was held back or refused.
    /// One that is raised while another is being processed is taken up right after it.
    bool ProMes_ProcessIncomingMessage(s_MessForProcessing& message);

    /// Holds processing while `save` stores the edit, then journals the event whose code it returns (0 for none).
    quint16 ApplyObjectEditThroughSluice(const s_ObjEditRequest& request, const std::function<quint16()>& save);
    /// At exit: the messages that still wait, and the end of the shift and of the workstation's work.
    void LogProgramStopEvents();

    /// Call it once a second, for what waits: held messages, rows that the database could not take, event 281 for
    /// black-listed users, and the notice of objects without a card.
    void Tick();

signals:
    void LoaderRow(const s_LoaderRowTexts& row);
    /// Once for each message, or for a whole intake pass.
    void LampsChanged();

private:
    struct Deferred {
        s_MessForProcessing message;
        Hold hold;
    };

    void FollowObject(s_ObjAddr from, s_ObjAddr to);
    bool Submit(s_MessForProcessing& message, Hold hold);
    bool PassesGates(const s_MessForProcessing& message) const;
    void Dispatch(s_MessForProcessing& message, Hold hold);
    void ProcessEvent(s_MessForProcessing& message);
    void ProcessAcknowledgement(s_MessForProcessing& message);
    void PassOnAcknowledgement(const CJournalElement& row);
    bool MayAcknowledge(const s_MessForProcessing& message) const;
    s_MessForProcessing MakeAcknowledgement(const CJournalElement& row) const;

    void ProcessDeviceMessage(s_MessForProcessing& message, Hold hold);
    void ProcessDecoded(s_MessForProcessing& message, Hold hold);
    void ProcessHeldBack(std::vector<s_MessForProcessing> messages);
    bool MatchToObject(s_MessForProcessing& message, const QDateTime& arrival);
    void MarkIgnored(s_MessForProcessing& message) const;
    void NoteArrival(s_MessForProcessing& message, const QDateTime& arrival);
    bool LacksCard(const s_MessForProcessing& message) const;
    bool IsToBeJournaled(const s_MessForProcessing& message) const;
    qint64 EndOfWork();

    EventContext m_context;
    PendingLinkLosses m_linkLosses;
    std::unique_ptr<JournalWriter> m_writer;
    std::unique_ptr<ImeiRecorder> m_imeis;
    std::unique_ptr<MessageRepeats> m_repeats;
    std::unique_ptr<UnknownObjects> m_unknownObjects;
    std::deque<Deferred> m_deferred;
    bool m_processing = false;
    int m_openPasses = 0;
    bool m_lampsChanged = false;
};
