#pragma once

#include "station/database/console_rights.h"
#include "station/database/station_state.h"
#include "station/editors/settings/settings_windows.h"
#include "station/objects/reference_data.h"
#include "station/runtime/station_runtime.h"
#include "station/widgets/form_kit.h"
#include "station/widgets/prompts.h"

/// What the sheet gives each of its pages.
struct SettingsContext {
    StationRuntime& runtime;
    SettingsWindows& windows;
    QDialog& sheet;
    QWidget& tabs;
};

/// One tab of the settings sheet.
class SettingsPage : public QWidget {
protected:
    SettingsPage(const SettingsContext& context, const QString& name);

    /// Hides the lamp panel while it lives; it would cover the page's dialogs.
    class LampPanelAway {
    public:
        explicit LampPanelAway(SettingsPage& page);
        ~LampPanelAway();
        Q_DISABLE_COPY_MOVE(LampPanelAway)

    private:
        SettingsPage& m_page;
    };

    /// For work that runs the event loop: meanwhile the sheet takes no command and cannot be closed.
    void RunBusy(const std::function<void()>& work);

    /// For greying out.
    bool HasRight(Action action) const { return bool(CheckRights(m_state, action)); }
    /// True when the database may be edited in this way; otherwise the operator is told why not.
    bool RequireEditPermission(Action action = Action::EditTables);
    /// Runs `write` if the database may be edited. A failure is shown under `errorText`.
    bool WriteRows(const QString& errorText, const std::function<Status(Database&)>& write);
    /// Shows the reason of a failure.
    bool Succeeded(const Status& status);

    void Tell(const QString& text);
    void TellError(const QString& text);
    /// "Действительно ли хотите изменить настройки" of `subject`.
    bool ConfirmChange(const QString& subject);

    /// Makes these the live settings and stores them. After a failure, which is shown, the old ones stay.
    bool StoreSettings(const s_ProgramSettings& settings);
    /// Stops the work, for a restart of the program once the sheet has closed.
    void StopForRestart();
    /// For settings that a running station cannot take over: if the operator agrees, stops it, stores them and closes
    /// the sheet for the restart.
    void RestartWith(const s_ProgramSettings& settings);
    /// After a change of which rows the journal shows.
    void RefilterJournal();

    StationRuntime& m_runtime;
    StationState& m_state;
    ReferenceData& m_data;
    SettingsWindows& m_windows;
    QDialog& m_sheet;

private:
    QWidget& m_tabs;
    int m_lampPanelHolds = 0;
};

/// A page whose controls change nothing until "Сохранить изменения".
class SavedPage : public SettingsPage {
public:
    bool HasChanges() const { return m_changed && MaySave(); }
    /// Asks before what has been typed is lost.
    bool MayDropChanges();

protected:
    using SettingsPage::SettingsPage;

    virtual void Save() = 0;
    /// Fills the controls from the live values and clears the changed flag.
    virtual void ShowCurrent() = 0;
    /// Runs whenever the changed flag is set or cleared.
    virtual void EnableControls() {}
    virtual bool MaySave() const { return true; }

    void SetChanged(bool changed);
    /// For commands that work on the saved settings. False, with a word to the operator, while there are unsaved ones.
    bool RequireSaved();

    // A change of a watched control sets the changed flag.
    QLineEdit* Watched(QLineEdit* edit);
    NumberField* Watched(NumberField* field);
    QCheckBox* Watched(QCheckBox* check);
    QComboBox* Watched(QComboBox* combo);

    QPushButton* SaveButton() const { return m_save; }
    /// Save, the defaults if the page has any, and "Текущие настройки".
    QLayout* MakePageButtons(std::function<void()> showDefaults = {},
                             const QString& defaultsCaption = "Настройки по умолчанию");

private:
    bool m_changed = false;
    QPushButton* m_save = MakeButton("save", "Сохранить изменения", [this] { Save(); });
};

/// A page whose controls stand for members of the settings record. The bound controls are watched.
class RecordPage : public SavedPage {
protected:
    using SavedPage::SavedPage;

    QCheckBox* BindCheck(const QString& name, const QString& caption, bool s_ProgramSettings::*member);
    QLineEdit* BindText(const QString& name, QString s_ProgramSettings::*member);
    /// A port number that the record keeps as text, which may be empty.
    NumberField* BindPortText(const QString& name, QString s_ProgramSettings::*member);

    /// What is typed is brought into the range.
    template <typename Number, typename Record>
    NumberField* BindNumber(const QString& name, Number Record::*member, qint64 minimum = 0,
                            qint64 maximum = std::numeric_limits<Number>::max())
    {
        NumberField* field = Watched(new NumberField(name, minimum, maximum));
        Bind([=](const s_ProgramSettings& settings) { field->SetValue(settings.*member); },
             [=](s_ProgramSettings& settings) { settings.*member = Number(field->Clamped()); });
        return field;
    }

    void Bind(std::function<void(const s_ProgramSettings&)> show, std::function<void(s_ProgramSettings&)> read);

    void ShowCurrent() override;
    void ShowDefaults(const s_ProgramSettings& defaults = {});
    /// A copy of the live settings with the values of the bound controls.
    s_ProgramSettings EditedSettings() const;

private:
    struct Binding {
        std::function<void(const s_ProgramSettings&)> show;
        std::function<void(s_ProgramSettings&)> read;
    };

    void Show(const s_ProgramSettings& settings);

    std::vector<Binding> m_bindings;
};
