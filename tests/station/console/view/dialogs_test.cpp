#include "platform/storage/files.h"
#include "station/console/app/command_line.h"
#include "station/console/dialogs/operator_access_dialog.h"
#include "tests/station/console/view/console_test.h"
#include "tests/support/station/test_database.h"
#include "tests/support/test_clock.h"

namespace {

constexpr quint16 kGuard = 3;
constexpr quint16 kTrainee = 7;

OperatorLogin Login(LoginPurpose purpose, quint16 preselected)
{
    s_OperatorRecord guard{.rights = J_quiting, .name = "Иванова", .number = kGuard};
    guard.SetPassword("Тайна");
    const s_OperatorRecord trainee{.name = "Стажёр", .number = kTrainee};
    return {{{kGuard, guard}, {kTrainee, trainee}}, preselected, purpose, 2};
}

TEST(OperatorAccess, ARefusalLocksTheDialogForASecondAndNeverUncoversThePassword)
{
    TestClock clock;
    const OperatorLogin login = Login(LoginPurpose::StartUp, 300);
    COperAccessDialog dialog(nullptr, login);
    ShowWindow(dialog);
    auto& password = Find<QLineEdit>(dialog, "password");
    EXPECT_EQ(TextOf(dialog, "workstation"), "2");
    Click(dialog, "ok");
    EXPECT_EQ(password.displayText(), " ** НЕ ВЫБРАН ОПЕРАТОР **");
    clock.Advance(1s);

    auto& operators = Find<QComboBox>(dialog, "operator");
    operators.setFocus();
    PressKey(operators, Qt::Key_Down);
    EXPECT_TRUE(operators.hasFocus());
    operators.showPopup();
    PressKey(*operators.view(), Qt::Key_Return);
    EXPECT_TRUE(password.hasFocus());

    Select(dialog, "operator", "Иванова");
    Type(dialog, "password", "тайна");
    SaveScreenshot(dialog, "console-login");
    Click(dialog, "ok");
    EXPECT_EQ(password.displayText(), " ** ПАРОЛЬ НЕВЕРЕН **");
    EXPECT_FALSE(password.isUndoAvailable() || Find(dialog, "ok").isVisible());
    PressKey(dialog, Qt::Key_Escape);
    dialog.accept();
    dialog.close();
    EXPECT_TRUE(dialog.isVisible());

    clock.Advance(1s);
    EXPECT_EQ(password.text(), "");
    EXPECT_EQ(password.echoMode(), QLineEdit::Password);
    Type(dialog, "password", "Тайна");
    EXPECT_EQ(password.displayText(), "?????");
    PressKey(password, Qt::Key_Return);
    EXPECT_EQ(dialog.m_GetSelectedOperId(), kGuard);
}

TEST(OperatorAccess, AnEmptyPasswordPassesButMissingRightsDoNot)
{
    ConsoleDialogs dialogs;
    ModalScript script;

    script.Dialog(LogIn(""));
    EXPECT_EQ(dialogs.AskOperator(Login(LoginPurpose::ChangeOperator, kTrainee)), kTrainee);

    script.Dialog([](QWidget& dialog) {
        LogIn("Тайна")(dialog);
        EXPECT_TRUE(dialog.isVisible());
    });
    script.Message("** Нет прав на редактирование базы **");
    EXPECT_EQ(dialogs.AskOperator(Login(LoginPurpose::Configurator, kGuard)), std::nullopt);
}

TEST(WorkstationPassword, MayNotBeEmpty)
{
    ConsoleDialogs dialogs;
    ModalScript script;
    script.Dialog([](QWidget& dialog) {
        EXPECT_EQ(TextOf(dialog, "login"), "post");
        SaveScreenshot(dialog, "console-workstation-password");
        Click(dialog, "ok");
        EXPECT_TRUE(dialog.isVisible());
        Type(dialog, "password", "secret");
        Click(dialog, "ok");
    });
    script.Message("Введите пароль");
    EXPECT_EQ(dialogs.AskWorkstationPassword("post"), "secret");
}

TEST(DatabaseDialogs, AnUnreadableDatabaseIsReportedAndOpenedOnceItIsPutRight)
{
    OpenConsole console;
    const QString path = s_DBLocation::Default().path;
    ASSERT_TRUE(platform::ReplaceFile(path, QByteArray(8192, 'x')));

    ModalScript script;
    script.Message("Не удалось подключиться к базе данных");
    script.Dialog([&](QWidget& dialog) {
        SaveScreenshot(dialog, "console-connect");
        Click(dialog, "ok");
        EXPECT_TRUE(dialog.isVisible());
        QFile::remove(path);
        CopyTestDatabase();
        Click(dialog, "ok");
    });
    script.Message("Не удалось подключиться к базе данных").Dialog(LogIn());
    console.station.Start();
    EXPECT_TRUE(console.view.IsReady());
}

TEST(DatabaseDialogs, TheUpgradeNeedsAllThreeTicksAndOk)
{
    const auto tickAllAnd = [](const char* button) {
        return [button](QWidget& dialog) {
            for (const char* box : {"skipOptimization", "confirmation3", "confirmation1", "confirmation2"}) {
                Click(dialog, "ok");
                EXPECT_TRUE(dialog.isVisible());
                SetChecked(dialog, box, true);
            }
            SaveScreenshot(dialog, "console-upgrade");
            Click(dialog, button);
        };
    };
    ConsoleDialogs dialogs;
    ModalScript script;
    script.Dialog(tickAllAnd("cancel")).Dialog(tickAllAnd("ok"));
    EXPECT_FALSE(dialogs.AskUpgradeConsent().IsGiven());
    const UpgradeConsent consent = dialogs.AskUpgradeConsent();
    EXPECT_TRUE(consent.IsGiven() && consent.m_bSkipOptimization);
}

TEST(AboutBox, NamesTheEditionUnfoldsTheRightsAndLeadsToTheHelp)
{
    OpenConsole console({.edition = Edition::Basic});
    console.Start();
    ModalScript script;
    script.Dialog([](QWidget& about) {
        EXPECT_TRUE(TextOf(about, "program").startsWith("Zorvan3\n"));
        const QSize compact = about.size();
        Click(about, "redShield");
        EXPECT_TRUE(Find(about, "operatorRights").isVisible());
        EXPECT_TRUE(TextOf(about, "operatorRights").contains("-C_come_in= 1"));
        SaveScreenshot(about, "console-about");
        Click(about, "redShield");
        EXPECT_EQ(about.size(), compact);
        Click(about, "help");
    });
    script.Dialog([](QWidget& help) { EXPECT_TRUE(TextOf(help, "text").contains("столбце «Объект»")); });
    Click(console.frame, "about");
}

TEST(CommandLine, SwitchesActAloneOrAnywhereAsEachIsMeantTo)
{
    using Task = CommandLine::Task;
    const struct {
        QStringList arguments;
        Task task = Task::RunStation;
        bool fireMonitoring = false;
        bool serviceView = false;
    } cases[] = {
        {{}},
        {{"/maxnum"}, Task::ShowNumberLimits},
        {{"/maxnum", "-sc"}, Task::RunStation, true},
        {{"/COPYitselfTOworkFOLDER"}, Task::Nothing},
        {{"/COPYitselfTOworkFOLDER", "-scan"}},
        {{"-sc", "x/stopFireBird"}, Task::StopFirebird, true},
        {{"/093417", "-sc"}, Task::RunStation, true, true},
        {{"/094417"}},
    };
    for (const auto& expected : cases) {
        const CommandLine line = CommandLine::Parse(expected.arguments, {9, 38});
        EXPECT_EQ(std::tie(line.task, line.fireMonitoring, line.serviceView),
                  std::tie(expected.task, expected.fireMonitoring, expected.serviceView))
            << expected.arguments.join(' ').toStdString();
    }
}

} // namespace
