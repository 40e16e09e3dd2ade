#include "station/widgets/window_operator.h"
#include "tests/support/test_clock.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QApplication>

#include <gmock/gmock.h>

#include <thread>

namespace {

QStringList OpenNotices()
{
    QApplication::processEvents();
    QStringList texts;
    for (const QWidget* window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && window->objectName() == "notice")
            texts << window->property("text").toString();
    }
    texts.sort();
    return texts;
}

TEST(WindowOperator, NoticesFromAnyThreadDoNotBlockOrPileUp)
{
    WindowOperator console;
    std::thread([&] {
        for (int repeat = 0; repeat < 50; ++repeat)
            console.Notify({"Диск заполнен"});
    }).join();
    ASSERT_EQ(OpenNotices(), QStringList{"Диск заполнен"});
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr);

    FindOpenWindow("notice")->close();
    EXPECT_EQ(OpenNotices(), QStringList{});
    console.Notify({"Диск заполнен"});
    console.Notify({"База недоступна"});
    EXPECT_EQ(OpenNotices(), QStringList({"База недоступна", "Диск заполнен"}));
}

TEST(WindowOperator, ANoticeThatIsToldAgainComesToTheFrontAlsoOfADialog)
{
    struct : QObject {
        int raised = 0;
        bool eventFilter(QObject* /*watched*/, QEvent* event) override
        {
            raised += event->type() == QEvent::ZOrderChange ? 1 : 0;
            return false;
        }
    } watch;
    WindowOperator console;
    const auto tell = [&] {
        console.Notify({"Команда не отправлена"});
        ASSERT_EQ(OpenNotices().size(), 1);
    };
    tell();
    FindOpenWindow("notice")->installEventFilter(&watch);
    tell();
    EXPECT_EQ(watch.raised, 1);

    QDialog editor;
    editor.setModal(true);
    editor.show();
    tell();
    EXPECT_EQ(FindOpenWindow("notice")->parentWidget(), &editor) << "under the dialog it could not be closed";
    editor.hide();
    tell();
    EXPECT_NE(FindOpenWindow("notice")->parentWidget(), &editor);
}

TEST(WindowOperator, AnUnreadNoticeOutlivesTheDialogThatItOpenedOver)
{
    WindowOperator console;
    {
        QDialog editor;
        editor.setModal(true);
        editor.show();
        console.Notify({"Запись не удалась"});
        ASSERT_EQ(OpenNotices().size(), 1);
        EXPECT_EQ(FindOpenWindow("notice")->parentWidget(), &editor);
    }
    EXPECT_EQ(OpenNotices(), QStringList{"Запись не удалась"});
}

TEST(WindowOperator, AnswersAreThoseOfTheButtonsAndAnUnansweredQuestionBacksOut)
{
    WindowOperator console;
    ModalScript script;
    script.Message("Повторить?", QMessageBox::Retry);
    EXPECT_EQ(console.Ask({"Повторить?", {}, Choices::RetryCancel}), Answer::Retry);
    script.Dialog([](QWidget& box) { PressKey(box, Qt::Key_Return); });
    EXPECT_EQ(console.Ask({"Выйти?", {}, Choices::YesNo, Answer::Yes}), Answer::Yes);
    script.Dialog([](QWidget&) {});
    EXPECT_EQ(console.Ask({"Удалить?", {}, Choices::YesNo, Answer::Yes}), Answer::No);
}

TEST(WindowOperator, ProgressAppearsAfterItsDelayAndStopEndsTheWaits)
{
    TestClock clock;
    QWidget frame;
    ShowWindow(frame);
    WindowOperator console(&frame);
    auto progress = console.StartProgress({"Загрузка объектов", 2s});
    progress->SetPercent(150);
    EXPECT_EQ(progress->GetPos(), 100);
    EXPECT_FALSE(FindOpenWindow("progress"));

    clock.Advance(2s);
    progress->SetPercent(40);
    QWidget* window = FindOpenWindow("progress");
    ASSERT_TRUE(window);
    SaveScreenshot(*window, "widgets-progress");
    EXPECT_EQ(TextOf(*window, "percent"), "40%");
    EXPECT_EQ(QApplication::activeModalWidget(), window);

    Click(*window, "stop");
    EXPECT_FALSE(progress->WaitForFlag(1h, [] { return false; }));
    progress->ResetStop();
    EXPECT_TRUE(progress->WaitForFlag(1h, [] { return true; }));
    progress.reset();
    EXPECT_FALSE(FindOpenWindow("progress"));
}

TEST(WindowOperator, BannerAndProgressSurviveTheLossOfTheirParent)
{
    auto frame = std::make_unique<QWidget>();
    WindowOperator console(frame.get());
    const auto banner = console.ShowBanner("\r\nПодключение к базе данных");
    const auto progress = console.StartProgress({});
    progress->SetPercent(1);
    ASSERT_TRUE(FindOpenWindow("banner"));
    SaveScreenshot(*FindOpenWindow("banner"), "widgets-banner");
    frame.reset();
    EXPECT_FALSE(FindOpenWindow("banner"));
    EXPECT_FALSE(progress->PumpAndIsStopped());
}

} // namespace
