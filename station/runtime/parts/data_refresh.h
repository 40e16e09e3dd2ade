#pragma once

#include "common/threads/tick_timer.h"
#include "station/runtime/hub.h"

#include <QObject>

class FireMonitoring;
class Progress;

/// Keeps the reference data and the journal in memory in step with the database, and the lamps' snapshot on the disk.
class DataRefresh : public QObject, public StationPart {
    Q_OBJECT

public:
    DataRefresh(const StationContext& station, FireMonitoring& fireMonitoring);

    /// The first load after connecting; the lamps get the state of their snapshot.
    bool LoadWorkingData(Progress* progress);
    /// For an editor that has just written: reloads what has changed without waiting for the next poll.
    bool ReloadNow();

    void EndWork() override;

signals:
    /// After every reload that has succeeded.
    void Reloaded();
    /// The lists of the configurator and of the object search are out of date.
    void ObjectsChanged();
    void LampsChanged();

private:
    void LoadSnapshot();
    bool MayUseDatabase() const;
    bool MayPoll() const;
    void PollTables();
    void ReloadIfMarked();
    void WatchFailingReload();
    void AnnounceChanges();
    void SaveSnapshot();

    FireMonitoring& m_fireMonitoring;
    bool m_reloadFails = false;
    int m_secondsOfFailure = 0;
    bool m_snapshotFailed = false;
    s_TickTimer m_snapshotPause;
};
