#include "station/console/reports/picture_window.h"
#include "station/core/object_pictures.h"
#include "tests/station/console/view/console_test.h"

#include <QBuffer>
#include <QPainter>
#include <QTest>

namespace {

constexpr s_ObjAddr kShop{12, 1};
constexpr s_ObjAddr kGarage{13, 1};

QByteArray FloorPlan()
{
    QImage plan(1600, 900, QImage::Format_RGB32);
    plan.fill(Qt::white);
    QPainter(&plan).drawRects(QList<QRect>{{100, 100, 900, 700}, {1000, 100, 500, 300}, {1000, 400, 500, 400}});
    QBuffer file;
    plan.save(&file, "PNG");
    return file.data();
}

TEST(ReportCommands, OpenTheReportAndSwitchTheViewerWhichTheStopCloses)
{
    OpenConsole console;
    EXPECT_FALSE(console.Button("flexReport").isEnabled() || console.Button("savedJournals").isEnabled());
    console.Start();

    ModalScript script;
    script.Dialog([](QWidget& report) {
        Type(report, "days", "7");
        report.close();
    });
    Click(console.frame, "flexReport");

    Click(console.frame, "savedJournals");
    ASSERT_TRUE(FindOpenWindow("savedJournal"));
    script.Dialog([](QWidget& report) { EXPECT_EQ(TextOf(report, "days"), "7"); });
    Click(*FindOpenWindow("savedJournal"), "report");
    Click(console.frame, "savedJournals");
    EXPECT_FALSE(FindOpenWindow("savedJournal"));

    s_ProgramSettings& settings = console.station.state.m_settings;
    settings.SetWorkStation(2);
    settings.m_OwnWsRecord.rights.canReport = false;
    Click(console.frame, "savedJournals");
    EXPECT_TRUE(console.Button("savedJournals").isChecked());
    EXPECT_FALSE(console.Button("flexReport").isEnabled());
    script.Message("Станция не имеет прав на создание отчётов");
    Click(*FindOpenWindow("savedJournal"), "report");

    settings.SetWorkStation(1);
    console.station.runtime.StopWork();
    EXPECT_FALSE(FindOpenWindow("savedJournal"));
}

TEST(PictureCommand, FollowsTheSelectedObjectAndWorksAboveAModalDialog)
{
    OpenConsole console;
    console.Start();
    console.station.AddObject(kShop);
    console.station.AddObject(kGarage);
    ASSERT_TRUE(SaveObjectPictureFile(kGarage, 0, FloorPlan()));
    const auto shown = [] { return qobject_cast<CShowPictureDialog*>(FindOpenWindow("objectPicture")); };

    for (const s_ObjAddr address : {kShop, kGarage}) {
        console.view.SelectObject(address);
        Click(console.frame, "objectPicture");
        ASSERT_TRUE(shown());
        EXPECT_EQ(shown()->GetObjAddr(), address);
    }
    SaveScreenshot(*shown(), "reports-picture");
    Click(console.frame, "objectPicture");
    EXPECT_FALSE(shown());

    ModalScript script;
    script.Dialog([&](QWidget& card) {
        console.view.ShowObjectPicture(kShop);
        ASSERT_TRUE(shown());
        // Through the window system, which drops the keys of a blocked window.
        QTest::keyClick(shown()->windowHandle(), Qt::Key_Escape);
        EXPECT_FALSE(shown());
        EXPECT_TRUE(card.isVisible());
    });
    QDialog(&console.frame).exec();
}

} // namespace
