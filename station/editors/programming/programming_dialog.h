#pragma once

#include "common/threads/locked_queue.h"
#include "platform/time/timer.h"
#include "station/devices/programming/programming_session.h"
#include "station/widgets/form_dialog.h"

#include <map>

class QScrollArea;

namespace FX2 {
class CUBPage;
}

/// Reads, edits and writes the parameters of the station's control panel over USB.
/// The port kind must be `e_comport_PKP_libusb`.
class CFX2progDialog : public FormDialog {
    Q_OBJECT

public:
    CFX2progDialog(QWidget* parent, CPKPUsbPort& usb, OperatorInterface& console, QString programmingPassword);

    /// Resets the panel. While a step is running the dialog stays open.
    void done(int result) override;

private:
    /// One of the port's logs, newest line first.
    struct LogView {
        s_LockedQueue<QString>& source;
        int maxLength;
        QPlainTextEdit* pane;
        QString text = {};
        bool changed = false;
    };

    QWidget* MakeCommands();
    QGroupBox* MakeOutcomes();
    QGroupBox* MakeLogs();

    void OnConnect();
    void OnRead();
    void OnWrite();
    void ShowOutcome(ProgrammingStep step, const QString& state);
    /// Runs steps that wait for the panel, with everything that could start another one disabled.
    void TalkToDevice(const std::function<void()>& steps);
    void CreatePage();
    void DeletePage();
    void RefreshLogs();
    void ClearLogs();

    const QString m_programmingPassword;
    ProgrammingSession m_session;
    bool m_busy = false;

    QLineEdit* m_password = MakePasswordEdit("password");
    QLineEdit* m_mapSize = MakeEdit("mapSize", 0, "0");
    QCheckBox* m_freezeLogs = MakeCheck("freezeLogs", "Остановить лог");
    QWidget* m_commands = nullptr;
    QPushButton* m_write = nullptr;
    QScrollArea* m_pageArea = nullptr;
    FX2::CUBPage* m_page = nullptr;
    std::map<ProgrammingStep, QLineEdit*> m_outcomes;
    std::array<LogView, 2> m_logs;
    platform::Timer m_refreshTimer{[this] { RefreshLogs(); }};
};
