#pragma once

#include "station/editors/tools/while_visible.h"
#include "station/widgets/form_dialog.h"

class StationRuntime;

/// "Окно логов": what the modem, the mail server and the USB port have said, and how the receiver link is doing.
/// Made once, hidden.
class CCommonLogDialog : public FormDialog {
public:
    CCommonLogDialog(QWidget* parent, StationRuntime& runtime);

private:
    enum class Log { Modem, Mail, Usb, Receiver };

    QPushButton* MakeLogButton(Log log, const QString& name, const QString& caption);
    QString LogText() const;
    void Refresh();
    void ClearLog();
    void CopyLog();

    StationRuntime& m_runtime;
    Log m_log = Log::Modem;
    QString m_shown;
    QPlainTextEdit* m_text;
    QCheckBox* m_frozen;
    WhileVisible m_refresh;
};
