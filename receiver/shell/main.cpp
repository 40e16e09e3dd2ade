#include "common/light_palette.h"
#include "common/light_style.h"
#include "common/own_look.h"
#include "common/text/qt_texts.h"
#include "common/wheel_guard.h"
#include "platform/awake/stay_awake.h"
#include "platform/display_loss.h"
#include "platform/instance_lock.h"
#include "platform/program_log.h"
#include "platform/quit_signals.h"
#include "platform/storage/installation.h"
#include "receiver/engine/receiver_engine.h"
#include "receiver/shell/main_window.h"

#include <QApplication>
#include <QDebug>
#include <QFont>
#include <QMessageBox>
#include <QStyle>

namespace {

constexpr int kExitAlreadyRunning = 1;
constexpr int kExitNoLock = 2;

/// Ends with the desktop session. QApplication would first ask the window to close, and that always declines.
class ReceiverApplication final : public QApplication {
public:
    ReceiverApplication(int& argc, char** argv) : QApplication(argc, argv)
    {
        setQuitOnLastWindowClosed(false);
        // A desktop's helper that ends would otherwise end the program.
        setQuitLockEnabled(false);
    }

private:
    bool event(QEvent* event) override
    {
        if (event->type() != QEvent::Quit)
            return QApplication::event(event);
        exit();
        return true;
    }
};

/// The lamps and the rows of the tables have fixed heights and colours, which the desktop's own may not fit.
void UseOwnLook()
{
    KeepOwnLook([] {
        QApplication::setPalette(LightPalette());
        QFont font("Arial");
        font.setStyleHint(QFont::SansSerif);
        font.setPixelSize(12);
        QApplication::setFont(font);
        // Last: what has a style sheet, such as the tables, takes over the colours and font of this moment.
        if (!dynamic_cast<LightStyle*>(QApplication::style())) {
            QApplication::setStyle(new LightStyle);
            // With a new style Qt brings back the desktop's fonts for menus, buttons and headers.
            QApplication::setFont(font);
        }
    });
}

int Run()
{
    UseOwnLook();
    UseRussianQtTexts();
    KeepWheelOffFields();
    const platform::QuitSignals quitSignals([] { QCoreApplication::exit(); });
    platform::QuitInOrderWhenDisplayEnds();

    ReceiverEngine engine;
    CMainWindow_ipreceiver window(engine);
    QObject::connect(&window, &CMainWindow_ipreceiver::Exited, [] { QCoreApplication::exit(); });
    engine.Start();
    window.show();
    const platform::StayAwake awake("Приёмник принимает сообщения приборов");
    const int exitCode = QApplication::exec();
    // The alarms leave before the windows are taken down: the display may be gone.
    engine.Stop();
    return exitCode;
}

int Refuse(int exitCode)
{
    qDebug("return %d;", exitCode);
    return exitCode;
}

int RefuseWithoutFolder(int argc, char** argv, const Status& created)
{
    const QString reason =
        created ? QString("Нет доступа к папке %1").arg(platform::InstallationFolder()) : created.Reason();
    const ReceiverApplication application(argc, argv);
    const platform::QuitSignals quitSignals([] { QCoreApplication::exit(); });
    qWarning().noquote() << reason;
    QMessageBox::critical(nullptr, "IP-приёмник не запущен", reason);
    return Refuse(kExitNoLock);
}

} // namespace

int main(int argc, char** argv)
{
    platform::PreferXServer();
    platform::KeepWindowSize();
    const Status created = platform::CreateInstallationFolder();
    using Outcome = platform::InstanceLock::Outcome;
    platform::InstanceLock lock("KEY_KYREL_SERVER_UNIQUE");
    const Outcome outcome = lock.Acquire();
    if (outcome == Outcome::HeldByAnother)
        return Refuse(kExitAlreadyRunning);
    if (outcome == Outcome::Failed)
        return RefuseWithoutFolder(argc, argv, created);
    platform::KeepProgramLog("receiver.log");
    if (!created)
        qWarning().noquote() << created.Reason();

    auto application = std::make_unique<ReceiverApplication>(argc, argv);
    const int exitCode = Run();
    platform::DestroyOrExit(std::move(application), exitCode);
    return exitCode;
}
