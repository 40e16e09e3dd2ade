#pragma once

#include "platform/time/timer.h"

#include <QMainWindow>
#include <QSystemTrayIcon>

class LinkLamps;
class MessagesPage;
class QLabel;
class ReceiverEngine;
class ServerLamps;
struct s_receiver_status;

/// The receiver's window and tray icon. Closing or minimising only puts it away, since alarms must keep coming in;
/// "Выход" alone ends the program.
class CMainWindow_ipreceiver : public QMainWindow {
    Q_OBJECT

public:
    /// The engine must outlive the window.
    explicit CMainWindow_ipreceiver(ReceiverEngine& engine);

signals:
    /// The operator has chosen "Выход" and the window has closed.
    void Exited();

protected:
    /// Asked each time, because a desktop's tray can come and go.
    virtual bool HasTray() const;

private:
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void changeEvent(QEvent* event) override;

    void MakeCentralWidget();
    void MakeMenus();
    void MakeStatusBar();
    void MakeTrayIcon();

    void TriggerTrayClick(QSystemTrayIcon::ActivationReason reason);
    void BringBack();
    void exitFromApp();
    bool MayExit();
    void showSettingsDialog();
    void UpdateStatusLamps();
    void ShowRefusedPorts(const s_receiver_status& status);

    ReceiverEngine& m_engine;
    QLabel* const m_settingsFault;
    QLabel* const m_portFault;
    QLabel* const m_keyFault;
    MessagesPage* const m_messagesPage;
    ServerLamps* const m_serverLamps;
    LinkLamps* const m_linkLamps;
    QSystemTrayIcon* const m_trayIcon;
    platform::Timer m_trayClickPause;
    bool m_wasMaximized = false;
    bool m_exitRequested = false;
};
