#pragma once

#include "station/editors/tools/while_visible.h"
#include "station/widgets/form_dialog.h"

class CColorProBarVyx;
class Journal;
struct s_ProgramSettings;
struct s_comport_shared;

/// How full the memory, the journal and the Loader are, and how long the control panel has been silent. Made once,
/// hidden.
class CMemoStatsDlg : public FormDialog {
public:
    struct LoaderFill {
        qint64 lines = 0;
        qint64 capacity = 0;
    };

    /// Its button hides it and calls `showLogs`.
    CMemoStatsDlg(QWidget* parent, const Journal& journal, const s_ProgramSettings& settings,
                  const s_comport_shared& panelPort, std::function<LoaderFill()> loaderFill,
                  std::function<void()> showLogs);

private:
    void ShowFills();
    void ShowPanelPort();

    const Journal& m_events;
    const s_ProgramSettings& m_settings;
    const s_comport_shared& m_panelPort;
    const std::function<LoaderFill()> m_loaderFill;
    QLabel* m_memory = MakeLabel("memory");
    QLabel* m_memoryLoad = MakeLabel("memoryLoad");
    QLabel* m_swapLoad = MakeLabel("swapLoad");
    QLabel* m_journal = MakeLabel("journal");
    QLabel* m_journalLoad = MakeLabel("journalLoad");
    QLabel* m_loader = MakeLabel("loader");
    QLabel* m_loaderLoad = MakeLabel("loaderLoad");
    CColorProBarVyx* m_panelSilence;
    CColorProBarVyx* m_systemSilence;
    QPlainTextEdit* m_port = MakeLogPane("port");
    WhileVisible m_refresh;
};
