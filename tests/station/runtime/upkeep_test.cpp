#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/events/archive/saved_journal_loading.h"
#include "station/events/archive/saved_log_array.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/parts/database_upkeep.h"
#include "station/runtime/parts/journal_saver.h"
#include "tests/station/runtime/runtime_test.h"

#include <QDir>

namespace {

class Upkeep : public RuntimeTest {
protected:
    void FillJournal()
    {
        settings.SetLogLimit(1000);
        StartWithShop();
        const MessageProcessor::IntakePass pass(processor);
        for (int count = 0; count < 960; ++count)
            processor.ProMes_ProcessAlarmRecord(TestAlarm(kShop));
    }

    QFileInfoList Archives() const { return QDir(logFolder).entryInfoList({"*.ws"}); }

    int ArchivedRows()
    {
        int count = 0;
        for (const QFileInfo& file : Archives()) {
            CSavedLogArray rows;
            EXPECT_TRUE(LoadSavedJournal(file.filePath(), rows, ui));
            count += rows.Count();
        }
        return count;
    }

    int SaveAttempts() const { return ui.banners.count("Сохранение\r\nжурнала\r\nсобытий"); }

    int FailedSaves() const { return ui.banners.count("Ошибка при\r\nсохранении\r\nжурнала событий"); }

    const QString logFolder = platform::InstallationPath("LOG");
};

} // namespace

TEST_F(Upkeep, AFullJournalIsArchivedOnceTheConfiguratorIsDone)
{
    console.configuratorEditing = true;
    FillJournal();
    Pass(3s);
    EXPECT_EQ(SaveAttempts(), 0);

    console.configuratorEditing = false;
    settings.m_csLogSavePath__ = R"(D:\ARCH\)";
    ASSERT_TRUE(RunUntil([&] { return CountLogged(264) == 1; }));
    Pass(3s);
    EXPECT_EQ(SaveAttempts(), 1);
    EXPECT_EQ(ui.openBanners, 0);
    EXPECT_EQ(settings.m_csLogSavePath__, s_ProgramSettings::GetDefaultLogFolder());
    EXPECT_TRUE(ui.WasTold(R"(D:\ARCH\)"));
    // Every row waits, so the newest stay up to half way to the next save.
    EXPECT_EQ(journal.Rows().TotalCount(), 475 + 237 + 1);
    EXPECT_TRUE(ui.WasTold("больше не ждут квитирования: 248"));

    EXPECT_TRUE(runtime.Saver().SaveEventJournalToFile(100));
    EXPECT_TRUE(runtime.Saver().SaveEventJournalToFile(10));
    EXPECT_EQ(CountLogged(265), 2);
    EXPECT_EQ(Archives().size(), 3);
    EXPECT_EQ(ArchivedRows() + int(LoggedCodes().size()), 2 + 960 + 3);
}

TEST_F(Upkeep, AFailingArchiveDeletesNothingAndIsTriedOnceAMinute)
{
    ASSERT_TRUE(QDir(logFolder).removeRecursively());
    ASSERT_TRUE(platform::ReplaceFile(logFolder, "in the way"));
    FillJournal();
    ASSERT_TRUE(RunUntil([&] { return FailedSaves() == 1; }));
    Pass(55s);
    EXPECT_EQ(SaveAttempts(), 1);
    ASSERT_TRUE(RunUntil([&] { return FailedSaves() == 2; }));
    EXPECT_EQ(ui.Notices().size(), 1u);
    EXPECT_EQ(LoggedCodes().size(), 962u);
    EXPECT_TRUE(processor.AcceptsDeviceMessages());

    ASSERT_TRUE(QFile::remove(logFolder));
    Pass(60s);
    EXPECT_TRUE(RunUntil([&] { return CountLogged(264) == 1; }));
}

TEST_F(Upkeep, AlarmsAreShownDuringASaveAndAStopInItLosesNoRow)
{
    FillJournal();
    while (SaveAttempts() == 0)
        clock.Advance(100ms);
    Alarm(kShop, kMessZoneAlarm, 7);
    EXPECT_EQ(ui.openBanners, 1);
    EXPECT_EQ(journal.Rows().ItemAtRow(0)->dataWord, 7);

    runtime.StopWork();
    // Whether or not the save was past the point of no return: the start, the alarms, the stop and its own event.
    EXPECT_EQ(ArchivedRows() + int(LoggedCodes().size()), 2 + 961 + 2 + int(Archives().size()));
}

TEST_F(Upkeep, ANewStationKeepsTheUsualRemainderAndAStoredOneHolds)
{
    EXPECT_EQ(settings.m_dwdLogAutoSaveValue, 499'950u);
    EXPECT_EQ(settings.m_dwdLogRemainderValue, 100'000u);
    settings.UpdateLogAutoSave(300);
    Start();
    EXPECT_EQ(settings.m_dwdLogRemainderValue, 300u);
}

TEST_F(Upkeep, WhileAReloadKeepsFailingTheOperatorIsToldAndAlarmsGoByTheOldData)
{
    StartWithShop();
    db.Execute("alter table WS_RIGHTS alter CAN_REPORT to CAN_REPORT_GONE");
    data.m_db_changes_list[WatchedTable::WorkstationRights].changed = true;
    Pass(8s);
    EXPECT_TRUE(ui.WasTold("по прежним данным"));
    Alarm(kShop);
    EXPECT_EQ(CountLogged(kMessZoneAlarm), 1);
    Pass(70s);
    EXPECT_EQ(ui.NoticeTexts().filter("по прежним данным").size(), 1);
}

TEST_F(Upkeep, ARestartEndsTheNoticesOfAReloadThatFailedBeforeIt)
{
    StartWithShop();
    db.Execute("alter table WS_RIGHTS alter CAN_REPORT to CAN_REPORT_GONE");
    data.m_db_changes_list[WatchedTable::WorkstationRights].changed = true;
    Pass(2s);
    db.Execute("alter table WS_RIGHTS alter CAN_REPORT_GONE to CAN_REPORT");
    runtime.StopWork();
    runtime.StartWork();
    Pass(70s);
    EXPECT_FALSE(ui.WasTold("по прежним данным"));
}

TEST_F(Upkeep, AnotherWorkstationsEditArrivesWithoutResettingTheJournal)
{
    Start();
    int changes = 0;
    QObject watcher;
    Pass(1s);
    QObject::connect(&runtime.Refresh(), &DataRefresh::ObjectsChanged, &watcher, [&] { ++changes; });
    QObject::connect(&journal.Rows(), &JournalRowArray::RowsReset, &watcher, [] { ADD_FAILURE(); });
    Database other;
    other.Open(db.Location());
    StoreTestObject(other, kShop, Shop());

    Pass(12s);
    EXPECT_TRUE(data.m_Objects.m_a_ConditionsNP_contains(kShop));
    EXPECT_EQ(changes, 1);
}

TEST_F(Upkeep, ALostConnectionIsReopenedAndTheAlarmsOfTheGapAreWritten)
{
    StartWithShop();
    Database other;
    other.Open(db.Location());
    other.Execute("delete from MON$ATTACHMENTS where MON$ATTACHMENT_ID <> current_connection");
    ASSERT_TRUE(WaitFor([&] { return !TryDatabase([&] { db.Query("select * from OPERS"); }); }));
    ASSERT_TRUE(db.IsLost());
    Alarm(kShop);

    Pass(5s);
    EXPECT_FALSE(db.IsLost());
    EXPECT_TRUE(ui.WasTold("Потеряна связь с базой"));
    EXPECT_TRUE(journal.Rows().HasUnquitedOfObject(kShop));
}

TEST_F(Upkeep, ADatabaseThatCannotBeReopenedAfterItsOptimisationIsTriedAgain)
{
    StartWithShop();
    const QString file = db.Location().path;
    Database client;
    client.Open(db.Location());
    ui.whileAsking = [&] {
        client.Close();
        // The optimisation then has nothing to work on, as after a restore that was cut short.
        ASSERT_TRUE(QFile::rename(file, file + ".away"));
    };
    ui.WillAnswer(Answer::Ok);
    EXPECT_FALSE(DB_SafetyCopyBeforeUpgrade(state, ui));
    Alarm(kShop);

    ASSERT_TRUE(QFile::rename(file + ".away", file));
    Pass(4s);
    EXPECT_TRUE(journal.Rows().HasUnquitedOfObject(kShop));
}

TEST_F(Upkeep, AnArmingOutlastsAPowerCut)
{
    StartWithShop();
    Alarm(kShop, kMessArmed);
    Pass(2s);
    CZV3ObjectsList afterACrash;
    ASSERT_TRUE(m_a_SnapShot_FrFile(afterACrash, 1, {}));
    EXPECT_EQ(afterACrash.m_a_SnapShot[kShop].flags, s_LampSnapshotEntry::Armed);
}

TEST_F(Upkeep, TheHourlyCopyIsTakenAndItsFailureJournaled)
{
    const QString folder = platform::InstallationPath("copies");
    ASSERT_TRUE(platform::MakeFolders(folder));
    settings.m_rescopy_bOn = true;
    settings.m_rescopy_csPathTo__ = folder;
    Start();
    const auto copyEnded = [&] { return !runtime.Upkeep().Copier().IsBusy(); };

    clock.Advance(1h);
    ASSERT_TRUE(WaitFor(copyEnded));
    EXPECT_FALSE(QDir(folder).isEmpty());
    Pass(1s);
    EXPECT_EQ(CountLogged(280), 0);

    settings.m_rescopy_csPathTo__.clear();
    clock.Advance(1h);
    EXPECT_TRUE(RunUntil([&] { return CountLogged(280) == 1; }));
}

TEST_F(Upkeep, TheDatabaseServerRunsWhileAClientIsEnabled)
{
    Start();
    Pass(2s);
    DatabaseServer& server = runtime.Upkeep().Server();
    EXPECT_FALSE(server.IsRunning());

    state.m_workstations.GetOrInsert(2)->enabledToConnect = true;
    EXPECT_TRUE(RunUntil([&] { return server.IsRunning(); }));
    runtime.StopWork();
    EXPECT_FALSE(server.IsRunning());
}
