#pragma once

#include "station/editors/settings/settings_windows.h"
#include "station/widgets/form_dialog.h"

class QTabWidget;
class StationRuntime;

/// "СПРАВОЧНИКИ": the station's settings and its small reference tables, one tab each. Which tabs there are depends on
/// the configurator operator's rights. Closing asks before it discards what a page has not saved.
///
///     CProp_ertiesTabDialog(this, runtime, windows, CProp_ertiesTabDialog::Mode::AllSettings).Run();
///     if (runtime.IsRestartPending())
///         ... ask the main window to close ...
///
/// A page may stop the station's work, which closes the configurator: `parent` may be hidden then, but not destroyed.
class CProp_ertiesTabDialog : public FormDialog {
public:
    enum class Mode { AllSettings, DatabaseOperations };

    CProp_ertiesTabDialog(QWidget* parent, StationRuntime& runtime, SettingsWindows& windows, Mode mode);

    /// Not while a page waits for a long operation.
    void reject() override;

private:
    bool MayDropChanges();

    QTabWidget* m_tabs;
};
