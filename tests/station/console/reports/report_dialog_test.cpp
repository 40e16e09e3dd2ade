#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/console/reports/report_dialog.h"
#include "station/events/reports/report_writer.h"
#include "station/objects/event_codes.h"
#include "tests/support/events/processing_station.h"
#include "tests/support/wait_for.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QCalendarWidget>
#include <QDir>
#include <QTimeEdit>

namespace {

class ReportDialog : public EventsTest {
protected:
    /// The desktop's opener only notes what it was given.
    ReportDialog()
    {
        const QString opener = platform::InstallationPath("opener");
        EXPECT_TRUE(
            platform::ReplaceFile(opener, "#!/bin/sh\nprintf %s \"$1\" > \"$0.new\"; mv \"$0.new\" \"$0.log\"\n"));
        QFile::setPermissions(opener, QFile::ReadOwner | QFile::ExeOwner);
        qputenv("ZORVAN_OPENER", opener.toUtf8());
    }

    static QString TakeOpenedPath()
    {
        QFile log(platform::InstallationPath("opener.log"));
        EXPECT_TRUE(WaitFor([&] { return log.exists(); }) && log.open(QIODevice::ReadOnly));
        const QString path = log.readAll();
        log.remove();
        return path;
    }

    void Open(const std::function<void(QWidget&)>& work)
    {
        script.Dialog([&](QWidget& dialog) {
            work(dialog);
            dialog.close();
        });
        launcher.FlexReport_RunDialog(nullptr, journal.Rows());
    }

    ReportLauncher launcher{state, data, ui};
    ModalScript script;
};

TEST_F(ReportDialog, ReportsTheTypedObjectsAndKeepsItsSettings)
{
    for (const quint16 number : {3, 4, 17}) {
        AddObject({number, 1});
        ASSERT_TRUE(Receive({number, 1}, kMessArmed));
    }
    journal.safe_LoadNewWatcherMessagesFromBase();

    Open([](QWidget& dialog) {
        Type(dialog, "objectList", "20-15, 3,x,3");
        Type(dialog, "partition", "0");
        Click(dialog, "excel");
        for (const char* column :
             {"journalColumn0", "journalColumn1", "journalColumn4", "journalColumn5", "journalColumn7"})
            SetChecked(dialog, column, false);
        Click(dialog, "objectsReport");
        EXPECT_EQ(::TextOf(dialog, "objectList"), "3,15-20");
        EXPECT_EQ(::TextOf(dialog, "partition"), "1");

        Click(dialog, "useFragment");
        Type(dialog, "fragment", "аптека");
        PressKey(Find(dialog, "fragment"), Qt::Key_Return);
        EXPECT_TRUE(dialog.isVisible());
        Type(dialog, "days", "123");
    });
    const QString report = QString::fromUtf8(*platform::ReadFile(TakeOpenedPath()));
    EXPECT_EQ(report.section("\"объект\"", 1).remove('"').remove("\\1").simplified(), "17 3");

    Open([](QWidget& dialog) {
        EXPECT_EQ(::TextOf(dialog, "objectList"), "3,15-20");
        EXPECT_EQ(::TextOf(dialog, "fragment"), "АПТЕКА");
        EXPECT_EQ(::TextOf(dialog, "days"), "12");
        EXPECT_TRUE(Find<QRadioButton>(dialog, "excel").isChecked());
        EXPECT_FALSE(Find<QCheckBox>(dialog, "journalColumn4").isChecked());
    });
}

TEST_F(ReportDialog, SaysWhyThereIsNoReport)
{
    Open([this](QWidget& dialog) {
        script.Message("в журнале нет сообщений объекта");
        Click(dialog, "armedTimeReport");
    });
}

TEST_F(ReportDialog, SaysWhereAReportLiesThatNoProgramOpens)
{
    qputenv("ZORVAN_OPENER", "false");
    Open([](QWidget& dialog) { Click(dialog, "simpleReport"); });
    EXPECT_TRUE(WaitFor([this] { return !ui.Notices().empty(); }));
    EXPECT_TRUE(ui.Notices().front().text.contains(ReportsFolder() + "/Отчёт за количество дней 3.htm"));
}

TEST_F(ReportDialog, CanBeClosedUnderAReportWhichThenLeavesNoFile)
{
    Open([](QWidget& dialog) {
        const auto closeMeanwhile = [&dialog] {
            EXPECT_FALSE(Find(dialog, "simpleReport").isEnabled());
            dialog.close();
        };
        QMetaObject::invokeMethod(&dialog, closeMeanwhile, Qt::QueuedConnection);
        Find<QPushButton>(dialog, "smsReport").click();
        EXPECT_FALSE(dialog.isVisible());
    });
    EXPECT_EQ(QDir(ReportsFolder()).entryList(QDir::Files), QStringList());
}

TEST_F(ReportDialog, EachButtonOpensItsOwnReport)
{
    AddObject({1, 1});
    ASSERT_TRUE(Receive({1, 1}, kMessArmed));
    journal.safe_LoadNewWatcherMessagesFromBase();

    const std::pair<const char*, QString> reports[] = {
        {"simpleReport", "Отчёт за количество дней 3.htm"},  {"objectsReport", "Гибкий отчёт, объект 00001"},
        {"operatorReport", "Отчёт по действиям оператора,"}, {"armedTimeReport", "Отчёт о времени охраны,"},
        {"smsReport", "Отчёт об отправленных СМС,"},         {"smsCountReport", "Отчёт о количестве отправленных СМС,"},
    };
    Open([&](QWidget& dialog) {
        for (const auto& [button, name] : reports) {
            Click(dialog, button);
            EXPECT_TRUE(TakeOpenedPath().startsWith(ReportsFolder() + '/' + name)) << button;
        }
        Click(dialog, "panelNumber");
        Click(dialog, "filePerObject");
        Click(dialog, "objectsReport");
        EXPECT_EQ(TakeOpenedPath(), ReportsFolder());
        EXPECT_TRUE(QDir(ReportsFolder()).exists("Гибкий отчёт, объект ПКП.htm"));
    });
}

TEST_F(ReportDialog, CheckBoxesEnableTheirControlsAndNoSecondWindowOpens)
{
    const std::pair<const char*, QStringList> switches[] = {
        {"usePeriod", {"beginDate", "beginTime", "dayStart", "endDate", "endTime", "dayEnd"}},
        {"useNumbers", {"objectList", "partition", "panelNumber", "filePerObject"}},
        {"onlyUser", {"user"}},
        {"useFilter", {"editFilter"}},
        {"useFragment", {"fragment"}},
        {"onlyOperator", {"operator"}},
    };
    Open([&](QWidget& dialog) {
        SaveScreenshot(dialog, "reports-window-default");
        for (const auto& [box, controls] : switches) {
            for (const bool on : {false, true}) {
                SetChecked(dialog, box, on);
                for (const QString& control : controls)
                    EXPECT_EQ(Find(dialog, control).isEnabled(), on) << control.toStdString();
            }
        }
        SaveScreenshot(dialog, "reports-window");
        launcher.FlexReport_RunDialog(&dialog, journal.Rows());
        launcher.FlexReport_RunDialog(&dialog, journal.Rows());
    });
}

TEST_F(ReportDialog, StoresThePeriodTheFilterAndTheSendWay)
{
    s_SendWay way;
    way.m_GUID = QUuid::createUuid();
    way.m_defaultness = e_defaultness_UserSet;
    data.m_a_SendWays[way.m_GUID] = way;
    ReportSettings settings;
    CFlexReportNewDialog dialog(nullptr, settings, {state, data, journal.Rows()}, ui);
    ShowWindow(dialog);

    Click(dialog, "usePeriod");
    Find<QCalendarWidget>(dialog, "beginDate").setSelectedDate({2021, 3, 9});
    Find<QTimeEdit>(dialog, "beginTime").setTime({10, 20, 30});
    Find<QCalendarWidget>(dialog, "endDate").setSelectedDate({2021, 3, 2});
    Click(dialog, "swapPeriod");
    EXPECT_EQ(Find<QTimeEdit>(dialog, "endTime").time(), QTime(10, 20, 30));
    Click(dialog, "dayStart");
    Click(dialog, "dayEnd");

    script.Dialog([](QWidget& filter) {
        Click(filter, "code80");
        Click(filter, "ok");
    });
    Click(dialog, "useFilter");
    Click(dialog, "editFilter");
    Find<QComboBox>(dialog, "sendWay").setCurrentIndex(1);
    PressKey(dialog, Qt::Key_Escape);

    EXPECT_FALSE(dialog.isVisible());
    EXPECT_TRUE(settings.m_Period.m_bUse);
    EXPECT_EQ(settings.m_Period.m_dtBegin, QDateTime({2021, 3, 2}, {0, 0, 0}));
    EXPECT_EQ(settings.m_Period.m_dtEnd, QDateTime({2021, 3, 9}, {23, 59, 59}));
    EXPECT_TRUE(settings.m_MessFilter.on && settings.m_MessFilter.classes[80 - 1]);
    EXPECT_EQ(settings.m_guidSendWay, way.m_GUID);
}

} // namespace
