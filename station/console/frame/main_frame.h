#pragma once

#include "station/console/frame/keyboard_hook.h"

#include <QMainWindow>

class IndicatorPanes;
class QLabel;
class QSystemTrayIcon;
class StationRuntime;
struct Indicators;

/// The program's main window: the toolbar with its clock, the view and the status bar.
class CMainFrame : public QMainWindow {
    Q_OBJECT

public:
    /// `runtime` must outlive the frame.
    explicit CMainFrame(StationRuntime& runtime);

    CZorvanNView& View() const { return *m_view; }

    /// As a click on the close box, but from the event loop.
    void PostCloseRequest();

    /// What the close box asks. False also while a window with unsaved work is open, which comes to the front.
    bool AskToLeave();

signals:
    /// The operator has agreed to leave. The window stays until its owner has closed the runtime and destroys it.
    void ExitConfirmed();

private:
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;

    void MakeToolBar();
    void MakeTrayIcon();
    void ShowIndicators(const Indicators& indicators);
    void ToTray();
    void FromTray();

    StationRuntime& m_runtime;
    CZorvanNView* m_view;
    IndicatorPanes* m_indicators;
    QLabel* m_clock = nullptr;
    QSystemTrayIcon* m_tray = nullptr;
    KeyboardHook m_keyboard;
    bool m_askingToClose = false;
};
