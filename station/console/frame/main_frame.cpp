#include "station/console/frame/main_frame.h"

#include "station/console/frame/indicator_panes.h"
#include "station/console/lamps/lamp_panel.h"
#include "station/console/view/main_view.h"
#include "station/network/companion/message_service.h"
#include "station/resources/help.h"
#include "station/resources/icons.h"
#include "station/runtime/station_runtime.h"
#include "station/runtime/supervisor.h"
#include "station/widgets/dialogs/info_dialog.h"
#include "station/widgets/look.h"
#include "station/widgets/widget_tools.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenu>
#include <QScopedValueRollback>
#include <QScreen>
#include <QSystemTrayIcon>
#include <QToolBar>

namespace {

constexpr QSize kIconSize(28, 28);
constexpr int kClockFontPixels = 30;
constexpr int kClockIndent = 8;
constexpr int kFlashCount = 6;
constexpr auto kFlashPause = 20ms;
constexpr int kTrayMenuLift = 15;

/// A window manager minimises the open windows with their frame, but forgets them once the frame has been hidden.
void RestoreOpenWindows(const QWidget& frame)
{
    for (QWidget* window : frame.findChildren<QWidget*>()) {
        if (window->isWindow() && window->isVisible() && window->isMinimized())
            BringToFront(*window);
    }
    if (QWidget* dialog = QApplication::activeModalWidget())
        BringToFront(*dialog);
}

} // namespace

CMainFrame::CMainFrame(StationRuntime& runtime)
    : m_runtime(runtime), m_view(new CZorvanNView(runtime, this)),
      m_indicators(new IndicatorPanes(runtime.Options(), this)),
      m_keyboard(*this, [this](HotKey key) { m_view->OnHotKey(key); })
{
    setObjectName("mainFrame");
    setWindowTitle(runtime.Title());
    setContextMenuPolicy(Qt::NoContextMenu);
    setAttribute(Qt::WA_AlwaysShowToolTips); // The lamp panel is often the active window.
    setCentralWidget(m_view);
    setStatusBar(m_indicators);
    MakeToolBar();
    MakeTrayIcon();
    // Without a window manager nothing maximises the frame.
    resize(screen()->availableSize());
    const auto showHelp = [this] { CInfoCopyableDialog(this, ConsoleHelpText()).Run(); };
    QAction* help = AddCommand(this, "help", "Помощь", showHelp);
    help->setShortcut(Qt::Key_F1);
    help->setShortcutContext(Qt::ApplicationShortcut); // The lamp panel is often the active window.

    connect(&runtime, &StationRuntime::StateChanged, this, [this] { setWindowTitle(m_runtime.Title()); });
    connect(&runtime.Supervision(), &Supervisor::IndicatorsRefreshed, this, &CMainFrame::ShowIndicators);
    connect(&runtime.Companion(), &CZorvanNMessServiceSocket::HideWindowRequested, this, &CMainFrame::ToTray);
    connect(&runtime.Companion(), &CZorvanNMessServiceSocket::RestoreWindowRequested, this, &CMainFrame::FromTray);
    connect(m_view, &CZorvanNView::ExitRequested, this, &CMainFrame::PostCloseRequest);
    ShowIndicators({});
}

void CMainFrame::MakeToolBar()
{
    QToolBar* toolBar = addToolBar(QString());
    toolBar->setObjectName("toolBar");
    toolBar->setMovable(false);
    toolBar->setIconSize(kIconSize);
    for (QAction* command : m_view->Commands().Actions()) {
        toolBar->addAction(command);
        toolBar->addSeparator();
    }
    m_clock = MakeLabel("toolBarClock");
    m_clock->setFont(MonoFont(kClockFontPixels, QFont::Black));
    m_clock->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    m_clock->setIndent(kClockIndent);
    auto* gap = new QWidget;
    gap->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    toolBar->addWidget(gap);
    toolBar->addWidget(m_clock);
}

void CMainFrame::MakeTrayIcon()
{
    const QString program = EditionName(m_runtime.Options().edition);
    auto* menu = new QMenu(this);
    AddCommand(menu, "trayShow", "показать " + program, [this] { FromTray(); });
    menu->addSeparator();
    AddCommand(menu, "trayExit", "выход из " + program, [this] {
        FromTray();
        PostCloseRequest();
    });
    menu->addSeparator();
    menu->addAction("закрыть меню (Ecs)");

    m_tray = new QSystemTrayIcon(DrawIcon(Icon::Station), this);
    m_tray->setToolTip(program);
    // Some trays report no double clicks and know only this way to a menu.
    m_tray->setContextMenu(menu);
    connect(m_tray, &QSystemTrayIcon::activated, menu, [menu](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::DoubleClick)
            menu->popup(QCursor::pos() - QPoint(0, kTrayMenuLift));
    });
}

void CMainFrame::ShowIndicators(const Indicators& indicators)
{
    ShowClock(*m_clock, indicators.clockDifference);
    // Or each new second would have the whole window laid out anew.
    m_clock->setFixedSize(m_clock->sizeHint());
    m_indicators->PaintIndicators(indicators);
}

void CMainFrame::ToTray()
{
    // A hidden window could not be brought back without a tray, nor while a modal dialog blocks the tray's icon.
    if (!QSystemTrayIcon::isSystemTrayAvailable() || QApplication::activeModalWidget()) {
        showMinimized();
        return;
    }
    m_tray->show();
    m_view->Lamps().hide();
    hide();
}

void CMainFrame::FromTray()
{
    m_tray->hide();
    showMaximized();
    activateWindow();
    if (m_view->IsReady())
        m_view->Lamps().showNormal();
    RestoreOpenWindows(*this);
}

void CMainFrame::changeEvent(QEvent* event)
{
    QMainWindow::changeEvent(event);
    // Hiding the window inside its own change of state confuses window managers.
    if (event->type() == QEvent::WindowStateChange && isMinimized() && m_runtime.Companion().WantsTrayOnMinimise())
        QMetaObject::invokeMethod(this, &CMainFrame::ToTray, Qt::QueuedConnection);
}

void CMainFrame::PostCloseRequest()
{
    QMetaObject::invokeMethod(this, &QWidget::close, Qt::QueuedConnection);
}

bool CMainFrame::AskToLeave()
{
    if (m_askingToClose)
        return false;
    if (QWidget* editing = m_view->EditingWindow(); editing && !m_runtime.IsRestartPending()) {
        BringToFront(*editing);
        FlashWindowRect(editing, kFlashCount, kFlashPause);
        return false;
    }
    const QScopedValueRollback asking(m_askingToClose, true);
    return m_view->CloseProgram();
}

void CMainFrame::closeEvent(QCloseEvent* event)
{
    event->ignore();
    if (AskToLeave())
        emit ExitConfirmed();
}
