#pragma once

#include "platform/result.h"

#include <QDateTime>
#include <QThread>

#include <memory>
#include <stop_token>

class Database;
class StationState;

struct ReserveCopyJob {
    QString databaseFile;
    QString folder;
    QDateTime localTime; ///< Names the copy.
    int copiesToKeep = 1;
};

/// Takes a consistent copy of a database that is being written to, and then removes the oldest copies. It blocks.
Status DB_CopyDatabaseFileToDatedFolder(const ReserveCopyJob& job, const std::stop_token& stop = {});

/// During a copy the engine writes to a side file. This merges one that a crash left behind. Throws DatabaseError.
void EndInterruptedReserveCopy(Database& db);

/// Copies the server's database at every full hour, on a thread of its own. Used from the GUI thread.
class ReserveCopier : public QObject {
    Q_OBJECT

public:
    explicit ReserveCopier(StationState& state);
    ~ReserveCopier() override;

    /// Plans the next copy for the next full hour. For the start, and after the settings were saved.
    void Schedule();
    /// For the station's timer.
    void CopyIfDue();
    /// Starts a copy, unless copying is off, this is not the server or one is under way. Fails when that hangs.
    void CopyNow();
    bool IsBusy() const { return m_worker != nullptr; }

signals:
    /// The station raises its event 280 for this.
    void Failed(const QString& reason);

private:
    void Finish();

    StationState& m_state;
    std::stop_source m_stop;
    std::unique_ptr<QThread> m_worker; ///< While a copy is under way.
    const std::shared_ptr<Status> m_outcome = std::make_shared<Status>();
};
