#pragma once

#include "platform/result.h"
#include "station/events/journal/journal_arrays.h"
#include "station/events/journal/red_lamps.h"

#include <QObject>

class OperatorInterface;
class ReferenceData;
class StationState;

/// The recent part of MESS_LOG in memory, and the bottom table of open alarms. For the GUI thread.
class Journal : public QObject {
    Q_OBJECT

public:
    Journal(StationState& state, ReferenceData& data, OperatorInterface& operatorInterface);

    /// Its maximum follows the settings' row limit at every load.
    CWatcherGridArray& Rows() { return m_journalRows; }
    const CWatcherGridArray& Rows() const { return m_journalRows; }
    CWatcherBottomGridArray& BottomRows() { return m_bottomRows; }
    const CWatcherBottomGridArray& BottomRows() const { return m_bottomRows; }

    /// Takes over the acknowledgements and the rows that are new in the database. Call it once a second.
    void safe_LoadNewWatcherMessagesFromBase();
    /// Starts afresh from the database, with a banner, and sets every object's red lamp from it.
    void Reload();
    /// Ends in the same state after the rows up to `lastId` except `kept` were archived, without reading the others
    /// again. `kept` is in ascending order.
    void DropArchivedRows(qint64 lastId, const std::vector<qint64>& kept);

    /// Acknowledges a row that still waits, in the database and then in memory. False when it no longer waited.
    Result<bool> Acknowledge(const Acknowledgement& acknowledgement);
    /// The configurator opens in front of the journal, and nobody may see what arrives from here on.
    void NoteCovered();
    /// Marks every row of MESS_LOG that still waits as acknowledged by force, but for those that nobody can have seen,
    /// and takes that over.
    Status AcknowledgeAllByForce(quint16 operatorNumber);
    /// Puts out the red lamps of objects whose waiting rows have left the journal. Call it twice a second, but not
    /// while alarms wait to be written.
    void CorrectRedLamps();
    /// See `RedLamps`.
    void AwaitRow(const CJournalElement& alarm) { m_redLamps.AwaitRow(alarm); }
    /// After a change of which objects this workstation shows. The red lamps follow at the next correction.
    void Refilter();

    bool IsGroupFilterOn() const { return m_journalRows.Filter().workstationOn; }
    /// While it is on, as at the start, only the objects of this workstation's groups are shown.
    void SetGroupFilter(bool on);
    /// True for an object that this workstation serves, and for an address without an object.
    bool PassesGroupFilter(s_ObjAddr address) const;
    bool CheckIsJEForThisWS_whenShowLog(const CJournalElement& element) const;

    /// Adds to the bottom table, in place of an older row that says the same of the same zone.
    void AddJournalItemLocked(const CJournalElement& element);
    /// Takes the object's rows out of the bottom table. A hidden alarm stays unless `reload`, which also loads.
    void SetObjectQuitedMark(s_ObjAddr address, bool reload);
    /// The same, unless processing is held.
    void SetObjectQuitedMark_Locked(s_ObjAddr address, bool reload);

signals:
    void LampsChanged();
    /// A row that waited has been acknowledged at another workstation, or by force.
    void AcknowledgedElsewhere(const CJournalElement& row);
    /// The settings ask for the cursor to go to this new row, which waits for acknowledgement.
    void CursorWanted(qint64 id);

private:
    void FollowObject(s_ObjAddr from, s_ObjAddr to);
    bool HoldsRows() const;
    bool MayLoad() const;
    void RefreshAcknowledgements();
    std::vector<CJournalElement> ApplyAcknowledgements(const std::vector<Acknowledgement>& acknowledgements);
    void TellOfOthers(const std::vector<CJournalElement>& acknowledgedRows);
    void LoadWithRedLamps();
    void LoadNewRows();
    void AddLoadedRows(std::vector<CJournalElement> oldestFirst);
    void RunLoadStep(void (Journal::*step)(), const QString& heading, bool& failureReported);

    StationState& m_state;
    ReferenceData& m_data;
    OperatorInterface& m_operator;
    CWatcherGridArray m_journalRows;
    CWatcherBottomGridArray m_bottomRows;
    RedLamps m_redLamps{m_state, m_data, m_journalRows};
    qint64 m_newestSeenId = 0; ///< As of the last `NoteCovered`.
    bool m_loading = false;
    bool m_refreshFailureReported = false;
    bool m_loadFailureReported = false;
};
