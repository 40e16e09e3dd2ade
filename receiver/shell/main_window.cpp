#include "receiver/shell/main_window.h"

#include "receiver/engine/receiver_engine.h"
#include "receiver/shell/about_box.h"
#include "receiver/shell/controls.h"
#include "receiver/shell/devices_model.h"
#include "receiver/shell/long_table.h"
#include "receiver/shell/messages_model.h"
#include "receiver/shell/messages_page.h"
#include "receiver/shell/settings/settings_dialog.h"
#include "receiver/shell/status_lamps.h"

#include <QApplication>
#include <QCloseEvent>
#include <QGridLayout>
#include <QLabel>
#include <QMenuBar>
#include <QMessageBox>
#include <QStatusBar>
#include <QTabWidget>
#include <QTableView>
#include <QToolButton>

namespace {

constexpr auto kProductName = "IP-приёмник Кирел";
constexpr QMargins kCentralMargins(9, 6, 9, 2);
constexpr QSize kSwitchSize(28, 22);
constexpr QMargins kSwitchMargins(7, 0, 7, 4);

QWidget* MakeDevicesPage(const ReceiverEngine& engine)
{
    QTableView* table = MakeNamed<LongTable>("m_CDevicesConnTCP_Model_View");
    new CDevicesConnTCP_Model(*table, engine);

    auto* page = MakeNamed<QWidget>("tab_ldr_connecteddevs_TCP");
    (new QVBoxLayout(page))->addWidget(table);
    return page;
}

/// For what keeps alarms from coming in.
QLabel* MakeFaultLabel(const QString& objectName)
{
    auto* label = MakeNamed<QLabel>(objectName);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setMargin(6);
    label->setStyleSheet("background-color: #F88; color: black; font-weight: bold;");
    label->hide();
    return label;
}

/// A button that stays down while what it shows is on screen. Its one sign says little, so a caption follows it.
QToolButton* AddSwitch(QStatusBar& bar, const QString& objectName, const QString& sign, const QString& caption)
{
    QToolButton* button = MakeToolButton(objectName, sign, caption);
    button->setCheckable(true);
    button->setFixedSize(kSwitchSize);

    auto* pair = new QWidget;
    auto* row = new QHBoxLayout(pair);
    row->setContentsMargins(kSwitchMargins);
    row->addWidget(button);
    row->addWidget(new QLabel(caption));
    bar.addWidget(pair);
    return button;
}

} // namespace

CMainWindow_ipreceiver::CMainWindow_ipreceiver(ReceiverEngine& engine)
    : m_engine(engine), m_settingsFault(MakeFaultLabel("settings_fault")), m_portFault(MakeFaultLabel("port_fault")),
      m_keyFault(MakeFaultLabel("key_fault")), m_messagesPage(new MessagesPage(engine)), m_serverLamps(new ServerLamps),
      m_linkLamps(new LinkLamps), m_trayIcon(new QSystemTrayIcon(this))
{
    setObjectName("CMainWindow_ipreceiver");
    setWindowFlags(Qt::Window | Qt::WindowTitleHint | Qt::WindowMinMaxButtonsHint | Qt::WindowCloseButtonHint);
    setWindowTitle(QString("%1 - %2").arg(kMakerName, kProductName));
    setWindowIcon(ReceiverImage(":/img/src/ip-receiver-kyrel.ico"));
    resize(950, 491);

    MakeCentralWidget();
    MakeMenus();
    MakeStatusBar();
    MakeTrayIcon();
    connect(&engine, &ReceiverEngine::StatusChanged, this, &CMainWindow_ipreceiver::UpdateStatusLamps);
}

void CMainWindow_ipreceiver::MakeCentralWidget()
{
    auto* tabs = MakeNamed<QTabWidget>("tabWidget");
    tabs->addTab(m_messagesPage, "Принятые сообщения");
    tabs->addTab(MakeDevicesPage(m_engine), "Приборы");

    setCentralWidget(new QWidget);
    auto* layout = new QGridLayout(centralWidget());
    layout->setContentsMargins(kCentralMargins);
    layout->addWidget(m_settingsFault, 0, 0, 1, 2);
    layout->addWidget(m_portFault, 1, 0, 1, 2);
    layout->addWidget(m_keyFault, 2, 0, 1, 2);
    layout->addWidget(tabs, 3, 0);
    layout->addWidget(m_serverLamps, 3, 1);
    layout->addWidget(m_linkLamps, 4, 0, 1, 2);
    layout->setColumnStretch(0, 1);
    layout->setRowStretch(3, 1);
    m_serverLamps->hide();
    m_linkLamps->hide();
}

void CMainWindow_ipreceiver::MakeMenus()
{
    QMenu* parameters = menuBar()->addMenu("Параметры");
    parameters->addAction("Настройки", this, [this] { showSettingsDialog(); })->setObjectName("mainMenuSettings");
    parameters->addSeparator();
    parameters->addAction("Выход", this, [this] { exitFromApp(); })->setObjectName("mainMenuExit");

    QMenu* help = menuBar()->addMenu("Справка");
    help->addAction("О программе", this, [this] { ShowAboutBox(*this); })->setObjectName("mainMenuAbout");
}

void CMainWindow_ipreceiver::MakeStatusBar()
{
    QToolButton* lamps = AddSwitch(*statusBar(), "toggle_lamps", "s", "Информация о сокетах");
    connect(lamps, &QToolButton::toggled, m_serverLamps, &QWidget::setVisible);
    connect(lamps, &QToolButton::toggled, m_linkLamps, &QWidget::setVisible);

    QToolButton* columns =
        AddSwitch(*statusBar(), "toggle_extra_columns", "|||", "Колонки с дополнительной информацией");
    connect(columns, &QToolButton::toggled, &m_messagesPage->Model(), &CLoaderDlgMessModel::ToggleExtraColumns);
}

void CMainWindow_ipreceiver::MakeTrayIcon()
{
    auto* menu = new QMenu(this);
    menu->setToolTipsVisible(true);
    menu->addAction("Выход", this, [this] { exitFromApp(); })->setObjectName("m_exitAction");

    m_trayIcon->setIcon(ReceiverImage(":/img/tray-kyrel.png"));
    m_trayIcon->setToolTip(QString("%1 запущен").arg(kProductName));
    m_trayIcon->setContextMenu(menu);
    m_trayIcon->show();
    connect(m_trayIcon, &QSystemTrayIcon::activated, this, &CMainWindow_ipreceiver::TriggerTrayClick);
}

bool CMainWindow_ipreceiver::HasTray() const
{
    return QSystemTrayIcon::isSystemTrayAvailable();
}

void CMainWindow_ipreceiver::closeEvent(QCloseEvent* event)
{
    event->setAccepted(m_exitRequested);
    if (m_exitRequested)
        return;
    // Without a tray, nothing could bring a hidden window back.
    if (HasTray())
        hide();
    else
        showMinimized();
}

void CMainWindow_ipreceiver::showEvent(QShowEvent* event)
{
    QMainWindow::showEvent(event);
    m_messagesPage->Model().ResetModel();
}

/// Minimising is told by the window's state: X11 also sends a hide event when the operator switches desktops.
void CMainWindow_ipreceiver::changeEvent(QEvent* event)
{
    QMainWindow::changeEvent(event);
    if (event->type() != QEvent::WindowStateChange)
        return;
    if (!isMinimized()) {
        m_wasMaximized = isMaximized();
    } else if (HasTray()) {
        // Qt is still in the middle of the change and would show the window again.
        QMetaObject::invokeMethod(this, &QWidget::hide, Qt::QueuedConnection);
    }
}

/// Many trays never report a double click, so the first click acts and a second one that follows it does not.
void CMainWindow_ipreceiver::TriggerTrayClick(QSystemTrayIcon::ActivationReason reason)
{
    const bool isClick = reason == QSystemTrayIcon::Trigger || reason == QSystemTrayIcon::DoubleClick;
    if (!isClick || m_trayClickPause.IsActive())
        return;
    m_trayClickPause.StartOnce(std::chrono::milliseconds(QApplication::doubleClickInterval()));
    if (isVisible() && !isMinimized())
        hide();
    else
        BringBack();
}

void CMainWindow_ipreceiver::BringBack()
{
    // The window manager has forgotten the size of a hidden window, and Qt 6.8 tells it only what changes.
    const bool maximized = m_wasMaximized;
    showNormal();
    if (maximized)
        showMaximized();
    raise();
    activateWindow();
}

void CMainWindow_ipreceiver::exitFromApp()
{
    if (!MayExit())
        return;
    m_exitRequested = true;
    m_trayIcon->hide();
    close();
    emit Exited();
}

/// The devices have forgotten what waits here.
bool CMainWindow_ipreceiver::MayExit()
{
    const std::size_t waiting = m_engine.PendingCount();
    const s_receiver_status status = m_engine.StatusSnapshot();
    const bool onlyRelays = m_engine.Settings().station.host.isEmpty();
    return waiting == 0 || (onlyRelays ? status.otherReceiverConnected : status.stationConnected) ||
           QMessageBox::question(this, windowTitle(),
                                 QString("Станция Zorvan3+ не на связи и не получила сообщений: %1. "
                                         "Если завершить приёмник сейчас, они пропадут!\n\nЗавершить приёмник?")
                                     .arg(waiting),
                                 QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes;
}

void CMainWindow_ipreceiver::showSettingsDialog()
{
    if (CSettingsDialog(this, m_engine.Settings(), !m_engine.SettingsFault().isEmpty()).exec() != QDialog::Accepted)
        return;
    if (const Status saved = m_engine.SaveSettings(); !saved) {
        QMessageBox::critical(
            this, "Настройки сервера",
            QString("Не удалось сохранить настройки в файл\n%1\n\n%2").arg(ConfigJsonPath(), saved.Reason()));
    }
}

void CMainWindow_ipreceiver::UpdateStatusLamps()
{
    const QString& fault = m_engine.SettingsFault();
    m_settingsFault->setText(QString("Не удалось прочитать настройки из файла %1: %2.\n"
                                     "Сообщения не принимаются, связи с сервером Zorvan3+ нет. "
                                     "Исправьте файл или сохраните настройки заново.")
                                 .arg(ConfigJsonPath(), fault));
    m_settingsFault->setVisible(!fault.isEmpty());

    const s_receiver_status status = m_engine.StatusSnapshot();
    ShowRefusedPorts(status);
    const QString& keyFault = m_engine.LinkKeyFault();
    m_keyFault->setText(
        QString("У станции Zorvan3+ другой ключ связи. Тревоги ждут в приёмнике, операторы их не видят!\n"
                "Исправьте link_key в файле %1, но не завершайте приёмник: тревоги пропадут.%2")
            .arg(ConfigJsonPath(), keyFault.isEmpty() ? "" : "\nСейчас этот файл не читается: " + keyFault + '.'));
    m_keyFault->setVisible(status.stationHasOtherKey);
    m_serverLamps->Show(status);
    m_linkLamps->Show(status, m_engine.Settings());
}

void CMainWindow_ipreceiver::ShowRefusedPorts(const s_receiver_status& status)
{
    QStringList ports;
    const auto add = [&ports](const QString& kind, const auto& servers) {
        for (const s_device_server_status& server : servers) {
            if (server.refused)
                ports += QString("%1 %2").arg(kind).arg(server.port);
        }
    };
    add("TCP", status.tcp);
    add("UDP", status.udp);
    m_portFault->setText(QString("Не удалось открыть порты: %1. Через них сообщения не принимаются!\n"
                                 "Скорее всего, они заняты другой программой или приёмником другого пользователя, "
                                 "либо порты ниже 1024 не разрешены. Как только порт освободится, он откроется сам.")
                             .arg(ports.join(", ")));
    m_portFault->setVisible(!ports.isEmpty());
}
