#pragma once

#include "station/widgets/form_dialog.h"

/// "Записная книжка": the operators' free text, kept in a file of the installation folder. Made once, hidden.
class CCommonNotebookDialog : public FormDialog {
public:
    explicit CCommonNotebookDialog(QWidget* parent = nullptr);

    /// Asks about a changed text and acts on the answer. False while that is not settled: the operator has cancelled,
    /// or the text could not be saved.
    bool m_AskToSave();

    void reject() override;

private:
    bool Save();

    QPlainTextEdit* m_text;
    QPushButton* m_save;
};
