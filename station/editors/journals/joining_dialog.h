#pragma once

#include "station/widgets/form_dialog.h"

#include <stop_token>

class QTreeWidget;
struct JournalJoin;

/// Joins saved journals into one file: `CJournalsJoiningDialog(parent, state.Workstation()).exec()`.
class CJournalsJoiningDialog : public FormDialog {
    Q_OBJECT

public:
    /// The new file is marked as written by `workstation`.
    CJournalsJoiningDialog(QWidget* parent, quint8 workstation);

    /// Breaks off a join that is under way.
    void done(int result) override;

private:
    void OnChooseFiles();
    void OnJoin();
    void ShowJoin(const JournalJoin& join);

    const quint8 m_workstation;
    QStringList m_names;
    std::stop_source m_closed;

    QLineEdit* m_folder = MakeEdit("folder");
    QPushButton* m_open = MakeButton("open", "открыть", [this] { OnChooseFiles(); });
    QTreeWidget* m_files;
    QLineEdit* m_targetFolder = MakeEdit("targetFolder");
    QLineEdit* m_targetName = MakeEdit("targetName");
    QCheckBox* m_moveSources = MakeCheck("moveSources", "Переместить исходные файлы в папку", true);
    QLineEdit* m_processedFolder = MakeEdit("processedFolder");
    QPushButton* m_join = MakeButton("join", "Выполнить слияние", [this] { OnJoin(); });
};
