#include "platform/storage/installation.h"
#include "station/console/journal/journal_cells.h"
#include "station/console/journal/journal_models.h"
#include "station/console/reports/report_dialog.h"
#include "station/console/reports/saved_log_viewer.h"
#include "station/events/archive/journal_archiving.h"
#include "station/events/reports/report_writer.h"
#include "station/objects/event_codes.h"
#include "tests/support/events/processing_station.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QFileDialog>

namespace {

/// The texts and colours of all cells but the ids, which a file does not keep.
QVariantList Cells(const QAbstractItemModel& model)
{
    QVariantList cells;
    for (int row = 0; row < model.rowCount(); ++row) {
        for (int column = 0; column < kJournalId; ++column) {
            for (const int role : {Qt::DisplayRole, Qt::BackgroundRole, Qt::ForegroundRole})
                cells << model.index(row, column).data(role);
        }
    }
    return cells;
}

class SavedLogViewer : public EventsTest {
protected:
    SavedLogViewer()
    {
        AddObject({12, 1});
        AddObject({13, 1});
        Receive({12, 1}, kMessArmed, {}, 2);
        Receive({12, 1}, 80, 3);
        Receive({13, 1}, 82, 1);
        journal.safe_LoadNewWatcherMessagesFromBase();
        processor.Acknowledge(CJournalElement(*journal.Rows().ItemAtRow(1)));
        journal.safe_LoadNewWatcherMessagesFromBase();
        ArchiveOrder everything(state, 0);
        everything.waitingRowsToKeep = 0;
        file = ArchiveJournal(everything)->path;
        OpenViewer();
    }

    ~SavedLogViewer() override { delete viewer; }

    void OpenViewer()
    {
        viewer = new CSavedLogViewDialog(nullptr, state, data, ui, launcher);
        ShowWindow(*viewer);
    }

    void Load(const QString& path)
    {
        script.File(path);
        Click(*viewer, "load");
    }

    QTableView& Grid() const { return Find<QTableView>(*viewer, "grid"); }

    bool IsDeleted() const
    {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return !viewer;
    }

    QString file;
    ReportLauncher launcher{state, data, ui};
    QPointer<CSavedLogViewDialog> viewer;
    ModalScript script;
};

TEST_F(SavedLogViewer, ShowsArchivedRowsAsTheLiveJournalDidAndNarrowsThemToOneObject)
{
    Load(file);
    ASSERT_TRUE(journal.Rows().ItemAtRow(1)->QuitReasonIs1or3());
    EXPECT_EQ(Cells(*Grid().model()), Cells(CWatcherGridModel(processor)));
    EXPECT_EQ(viewer->windowTitle(), "Просмотр сохранённого журнала. (Загружено записей: 3 )");
    SaveScreenshot(*viewer, "reports-viewer");

    Type(*viewer, "number", "12");
    Click(*viewer, "sort");
    EXPECT_EQ(Grid().model()->rowCount(), 2);
    EXPECT_TRUE(viewer->windowTitle().endsWith(": 2 )"));
    Click(*viewer, "unsort");
    EXPECT_EQ(Grid().model()->rowCount(), 3);

    Click(*viewer, "sort");
    Load(file);
    EXPECT_EQ(Grid().model()->rowCount(), 3);
}

TEST_F(SavedLogViewer, ReportsItsOwnRowsAndMayBeClosedUnderTheReportWindow)
{
    qputenv("ZORVAN_OPENER", "true");
    Load(file);
    journal.Rows().Clear();
    clock.Advance(1h); // The database stamps its rows by the real clock, which has run on.
    script.Dialog([&](QWidget& report) {
        Click(report, "simpleReport");
        viewer->close();
        EXPECT_FALSE(report.isVisible());
        EXPECT_FALSE(IsDeleted());
    });
    Click(*viewer, "report");
    EXPECT_TRUE(IsDeleted());

    QFile report(ReportsFolder() + "/Отчёт за количество дней 3.htm");
    ASSERT_TRUE(report.open(QIODevice::ReadOnly));
    EXPECT_EQ(report.readAll().count("<tr>"), 1 + 3);
}

TEST_F(SavedLogViewer, LetsTheStationWorkWhileItLoads)
{
    std::optional<bool> couldLoadAgain;
    const auto look = [&] { couldLoadAgain = couldLoadAgain.value_or(Find(*viewer, "load").isEnabled()); };
    // The load begins by emptying the grid.
    QObject::connect(Grid().model(), &QAbstractItemModel::modelReset, viewer, look, Qt::QueuedConnection);
    Load(file);
    EXPECT_EQ(couldLoadAgain, false);
    EXPECT_TRUE(Find(*viewer, "load").isEnabled());
}

TEST_F(SavedLogViewer, ComesBackAsItWasLeftAndAClientWithItsLastFolder)
{
    state.m_settings.SetWorkStation(2);
    const QString copy = platform::InstallationPath("PICT/copy.ws");
    ASSERT_TRUE(QFile::copy(file, copy));
    Load(copy);
    Grid().setColumnWidth(kJournalMessage, 123);
    viewer->resize(790, 333);
    viewer->close();
    ASSERT_TRUE(IsDeleted());

    OpenViewer();
    EXPECT_EQ(Grid().columnWidth(kJournalMessage), 123);
    EXPECT_EQ(viewer->height(), 333);
    script.Dialog(
        [&](QWidget& chooser) { EXPECT_EQ(static_cast<QFileDialog&>(chooser).selectedFiles().value(0), copy); });
    Click(*viewer, "load");
    EXPECT_EQ(Grid().model()->rowCount(), 0);
}

} // namespace
