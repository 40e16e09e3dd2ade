#include "station/database/upgrade.h"

#include "common/threads/event_wait.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/core/settings/stored_secrets.h"
#include "station/database/backup/database_files.h"
#include "station/database/firebird/firebird_folder.h"
#include "station/database/message_hold.h"
#include "station/database/schema/default_rows.h"
#include "station/database/schema/schema_operations.h"
#include "station/database/schema/structure_update.h"

#include <QDebug>
#include <QFile>
#include <QScopeGuard>

namespace {

constexpr auto kCopySuffix = "_old";
/// A generator that exists from the safety copy until the update has succeeded. It lies in the database and not beside
/// it, so that a file which the operator puts in its place is copied afresh.
constexpr auto kUnfinishedMark = "UPGRADE_UNFINISHED";

/// The backup stays on the disk when the restore fails.
Status RebuildFile(const QString& path)
{
    const QString backup = platform::InstallationPath("temp.fbk");
    if (Status saved = DB_GbakBackup(path, backup); !saved)
        return saved;
    if (Status restored = DB_GbakRestore(backup, path); !restored)
        return restored;
    QFile::remove(backup);
    return {};
}

/// Nobody else may have the file open, or what he writes after the backup would vanish with the restore. The question
/// comes while our own connection is open: nothing is journaled without it.
Status CloseOnceAlone(Database& db, OperatorInterface& ui)
{
    for (;;) {
        db.Close();
        if (platform::IsFileUnlocked(db.Location().path))
            return {};
        if (Status reopened = TryDatabase([&db] { db.Reopen(); }); !reopened)
            return reopened;
        if (!AskToStopClients(ui))
            return Failure{"База данных занята"};
    }
}

Status SecureClosedFile(const QString& path, Rebuild rebuild, bool halfUpgraded)
{
    Status status;
    RunBesideEventLoop([&] {
        if (rebuild == Rebuild::Run)
            status = RebuildFile(path);
        const bool originalIsKept = halfUpgraded && QFile::exists(path + kCopySuffix);
        if (status && !originalIsKept)
            status = CopyDatabaseFile(path, path + kCopySuffix);
    });
    return status;
}

/// One run of the upgrade, with the windows in which the operator follows it.
class Upgrade {
public:
    Upgrade(StationState& state, OperatorInterface& ui, Progress* progress)
        : m_state(state), m_db(state.m_db), m_ui(ui), m_progress(progress)
    {
    }

    bool Run(const AskUpgradeConsent& askConsent)
    {
        if (!Passed(CheckChiefPassword(), kUpgradeCaption))
            return false;
        ShowProgress(false);
        const UpgradeConsent consent = askConsent();
        if (!consent.IsGiven())
            return false;
        Announce();

        const bool updated = Update(consent.m_bSkipOptimization ? Rebuild::Skip : Rebuild::Run);
        SetPercent(99);
        if (!updated)
            m_db.Close();
        const bool current = updated && Passed(CheckVersionMark(), "Ошибка 0003 при корректировке базы");
        SetPercent(100);
        return current;
    }

    /// For a database whose version is current, at every start.
    bool Finish()
    {
        CompleteStructure();
        const auto finish = [this] {
            if (DB_GeneratorExists(m_db, kUnfinishedMark))
                m_db.Execute(QString("drop generator %1").arg(kUnfinishedMark));
            DB_HashClearPasswords(m_db);
            // Earlier updates left the table empty. No operator does: the settings write a row for every group.
            Transaction transaction(m_db);
            WriteFirstGroups(m_db);
            transaction.Commit();
        };
        return Passed(TryDatabase(finish), kUpgradeCaption);
    }

private:
    /// Converting or indexing a long journal takes as long as it takes.
    auto LiftTimeout()
    {
        const auto usual = m_db.StatementTimeout();
        m_db.SetStatementTimeout(Database::kNoTimeout);
        return qScopeGuard([this, usual] { m_db.SetStatementTimeout(usual); });
    }

    /// A station works better with a database that lacks something than not at all.
    void CompleteStructure()
    {
        const auto restoreTimeout = LiftTimeout();
        QStringList failures;
        const auto complete = [&] {
            failures = DB_CompleteStructure(m_db);
            AddNewMessageTypes(m_db);
        };
        if (const Status completed = TryDatabase(complete); !completed)
            failures << completed.Reason();
        if (failures.isEmpty())
            return;
        qWarning().noquote() << "The database lacks:" << failures.join("; ");
        m_ui.Notify({"Не удалось дополнить структуру базы данных. Часть сообщений может не попасть в журнал.\n\n" +
                         failures.join('\n'),
                     kUpgradeCaption, Severity::Error});
    }

    /// The update may add the emergency chief, whose password nobody would know.
    Status CheckChiefPassword() const
    {
        const s_ProgramSettings& settings = m_state.m_settings;
        return settings.IsLocked(settings.m_chiefPassword) ? Failure{DescribeLockedSecrets(settings)} : Status();
    }

    void Announce()
    {
        m_ui.Ask({"Внимание! В процессе обработки на экране появятся\r\nДВА КОНСОЛЬНЫХ ОКНА.\r\n\r\n"
                  "ОБЯЗАТЕЛЬНО ДОЖДИТЕСЬ, КОГДА ОНИ САМИ ЗАКРОЮТСЯ!!!\r\n\r\n"
                  "Иначе может нарушиться целостность базы данных .",
                  kUpgradeCaption, Choices::Ok, Answer::Ok, Severity::Warning});
        if (!m_progress)
            return;
        m_progress->SetText("Корректировка структуры базы данных");
        m_progress->EnableStop(false);
        m_progress->Show(true);
        m_progress->SetPercent(0);
    }

    bool Update(Rebuild rebuild)
    {
        const auto restoreTimeout = LiftTimeout();
        return Passed(DB_SafetyCopyBeforeUpgrade(m_state, m_ui, rebuild), kUpgradeCaption) &&
               Passed(TryDatabase([this] { MarkUnfinished(); }), kUpgradeCaption) &&
               Passed(TryDatabase([this] { ReleaseColumns(); }), "Ошибка 0001 при корректировке базы") &&
               Passed(TryDatabase([this] { UpdateStructure(); }), "Ошибка 0002 при корректировке базы");
    }

    void MarkUnfinished()
    {
        if (!DB_GeneratorExists(m_db, kUnfinishedMark))
            m_db.Execute(QString("create generator %1").arg(kUnfinishedMark));
    }

    void ReleaseColumns()
    {
        DB_DropOldTriggers(m_db);
        DB_StoredProcedureNames(m_db);
    }

    void UpdateStructure()
    {
        DB_EnsureGenerators(m_db);
        DB_UpdateStructure(m_db, {.emergencyChiefPassword = m_state.m_settings.m_chiefPassword,
                                  .progress = [this](int percent) { SetPercent(percent); },
                                  .notify = [this](const Notice& notice) { m_ui.Notify(notice); }});
        m_db.Execute("update SYS_PARAM set DB_VERSION=?", {kStructureVersion});
    }

    Status CheckVersionMark()
    {
        return DB_NeedsStructureUpdate(m_state) ? Failure{"Не удалось сменить версию базы"} : Status();
    }

    /// The program closes after a failure, so the message waits to be read.
    bool Passed(const Status& status, const QString& caption)
    {
        if (status)
            return true;
        ShowProgress(false);
        m_ui.Ask({status.Reason(), caption, Choices::Ok, Answer::Ok, Severity::Error});
        return false;
    }

    void ShowProgress(bool visible)
    {
        if (m_progress)
            m_progress->Show(visible);
    }

    void SetPercent(int percent)
    {
        if (m_progress)
            m_progress->SetPercent(percent);
    }

    StationState& m_state;
    Database& m_db;
    OperatorInterface& m_ui;
    Progress* m_progress;
};

} // namespace

bool DB_NeedsStructureUpdate(StationState& state)
{
    try {
        return state.IsServer() && state.m_db.QueryInt("select first 1 DB_VERSION from SYS_PARAM") != kStructureVersion;
    } catch (const DatabaseError&) {
        return true;
    }
}

Status DB_SafetyCopyBeforeUpgrade(StationState& state, OperatorInterface& ui, Rebuild rebuild)
{
    Database& db = state.m_db;
    if (!state.IsServer() || !db.IsOpen() || !db.Location().IsLocal())
        return Failure{"Операция возможна только на сервере, при открытой базе данных"};
    // Before the operator stops all clients.
    if (Status same = CheckFirebirdIsOneVersion(); rebuild == Rebuild::Run && !same)
        return same;
    bool halfUpgraded = false;
    if (Status read = TryDatabase([&] { halfUpgraded = DB_GeneratorExists(db, kUnfinishedMark); }); !read)
        return read;
    if (Status closed = CloseOnceAlone(db, ui); !closed)
        return closed;
    const MessageHold hold(state);
    const auto banner = ui.ShowBanner("Обработка базы данных.\r\nНовые тревоги появятся после неё");
    const Status secured = SecureClosedFile(db.Location().path, rebuild, halfUpgraded);
    const Status reopened = TryDatabase([&] { db.Reopen(); });
    return secured ? reopened : secured;
}

bool DB_UpdateStructure_Driver(StationState& state, OperatorInterface& ui, const AskUpgradeConsent& askConsent,
                               Progress* progress)
{
    if (!state.m_db.IsOpen())
        return false;
    if (!state.IsServer())
        return true;
    Upgrade upgrade(state, ui, progress);
    return (!DB_NeedsStructureUpdate(state) || upgrade.Run(askConsent)) && upgrade.Finish();
}
