#include "station/editors/settings/settings_page.h"

#include "station/events/journal/journal.h"

#include <QScopeGuard>

namespace {

constexpr auto kRestartQuestion = "Произведены изменения, которые требуют перезапуска программы.\r\n\r\n"
                                  "На это время приём и обработка сообщений ОСТАНОВЯТСЯ.\r\n\r\n"
                                  "Если хотите произвести перезапуск прямо сейчас, нажмите Да,\r\n"
                                  "Иначе останутся прежние настройки\r\n";

} // namespace

SettingsPage::SettingsPage(const SettingsContext& context, const QString& name)
    : m_runtime(context.runtime), m_state(context.runtime.State()), m_data(context.runtime.Data()),
      m_windows(context.windows), m_sheet(context.sheet), m_tabs(context.tabs)
{
    setObjectName(name);
}

SettingsPage::LampPanelAway::LampPanelAway(SettingsPage& page) : m_page(page)
{
    if (m_page.m_lampPanelHolds++ == 0)
        m_page.m_windows.SetLampPanelHidden(true);
}

SettingsPage::LampPanelAway::~LampPanelAway()
{
    if (--m_page.m_lampPanelHolds > 0 || m_page.m_runtime.IsRestartPending())
        return;
    m_page.m_windows.SetLampPanelHidden(false);
    m_page.m_sheet.activateWindow();
}

void SettingsPage::RunBusy(const std::function<void()>& work)
{
    if (!m_tabs.isEnabled())
        return work();
    m_tabs.setEnabled(false);
    m_sheet.setCursor(Qt::WaitCursor);
    const auto ready = qScopeGuard([this] {
        m_sheet.unsetCursor();
        m_tabs.setEnabled(true);
    });
    work();
}

bool SettingsPage::RequireEditPermission(Action action)
{
    const Permission permission = CheckEdit(m_state, action);
    if (!permission)
        TellError(permission.Reason());
    return bool(permission);
}

bool SettingsPage::WriteRows(const QString& errorText, const std::function<Status(Database&)>& write)
{
    if (!RequireEditPermission())
        return false;
    const Status status = write(*m_state.GetDatabaseForEdit());
    if (!status)
        TellError(errorText + "\n\n" + status.Reason());
    return bool(status);
}

bool SettingsPage::Succeeded(const Status& status)
{
    if (!status)
        TellError(status.Reason());
    return bool(status);
}

void SettingsPage::Tell(const QString& text)
{
    const LampPanelAway away(*this);
    ShowInfo(&m_sheet, text);
}

void SettingsPage::TellError(const QString& text)
{
    const LampPanelAway away(*this);
    ShowError(&m_sheet, text, "Ошибка");
}

bool SettingsPage::ConfirmChange(const QString& subject)
{
    const LampPanelAway away(*this);
    return AskYesNo(&m_sheet, "Действительно ли хотите изменить настройки\r\n" + subject, "Подтверждение",
                    EnterMeans::Yes);
}

bool SettingsPage::StoreSettings(const s_ProgramSettings& settings)
{
    const s_ProgramSettings previous = std::exchange(m_state.m_settings, settings);
    if (m_runtime.SaveSettings())
        return true;
    m_state.m_settings = previous;
    return false;
}

void SettingsPage::StopForRestart()
{
    m_windows.HideWorkWindows();
    RunBusy([this] { m_runtime.StopForRestart(); });
}

void SettingsPage::RestartWith(const s_ProgramSettings& settings)
{
    const LampPanelAway away(*this);
    // The station works on under the question, which may stay open for any length of time.
    if (ShowMessageBox(&m_sheet, QMessageBox::Warning, kRestartQuestion, {}, QMessageBox::Yes | QMessageBox::No,
                       QMessageBox::Yes) != QMessageBox::Yes)
        return;
    // The work ends in the role in which it began.
    StopForRestart();
    StoreSettings(settings);
    m_sheet.accept();
}

void SettingsPage::RefilterJournal()
{
    m_runtime.EventJournal().Refilter();
    m_windows.RedrawMainWindow();
}

void SavedPage::SetChanged(bool changed)
{
    m_changed = changed;
    m_save->setEnabled(changed && MaySave());
    EnableControls();
}

bool SavedPage::MayDropChanges()
{
    if (!HasChanges())
        return true;
    const LampPanelAway away(*this);
    return AskYesNo(&m_sheet, "Изменения не сохранены. Продолжить без них?");
}

bool SavedPage::RequireSaved()
{
    if (!m_changed)
        return true;
    Tell("Изменения настроек ещё не сохранены, нажмите кнопку 'Сохранить изменения'");
    return false;
}

QLineEdit* SavedPage::Watched(QLineEdit* edit)
{
    connect(edit, &QLineEdit::textChanged, this, [this] { SetChanged(true); });
    return edit;
}

NumberField* SavedPage::Watched(NumberField* field)
{
    Watched(static_cast<QLineEdit*>(field));
    return field;
}

QCheckBox* SavedPage::Watched(QCheckBox* check)
{
    connect(check, &QCheckBox::toggled, this, [this] { SetChanged(true); });
    return check;
}

QComboBox* SavedPage::Watched(QComboBox* combo)
{
    connect(combo, &QComboBox::currentIndexChanged, this, [this] { SetChanged(true); });
    return combo;
}

QLayout* SavedPage::MakePageButtons(std::function<void()> showDefaults, const QString& defaultsCaption)
{
    QHBoxLayout* row = InRow({m_save, Stretch{}});
    if (showDefaults)
        row->addWidget(MakeButton("defaults", defaultsCaption, std::move(showDefaults)));
    row->addWidget(MakeButton("current", "Текущие настройки", [this] { ShowCurrent(); }));
    return row;
}

QCheckBox* RecordPage::BindCheck(const QString& name, const QString& caption, bool s_ProgramSettings::*member)
{
    QCheckBox* check = Watched(MakeCheck(name, caption));
    Bind([=](const s_ProgramSettings& settings) { check->setChecked(settings.*member); },
         [=](s_ProgramSettings& settings) { settings.*member = check->isChecked(); });
    return check;
}

QLineEdit* RecordPage::BindText(const QString& name, QString s_ProgramSettings::*member)
{
    QLineEdit* edit = Watched(MakeEdit(name));
    Bind([=](const s_ProgramSettings& settings) { edit->setText(settings.*member); },
         [=](s_ProgramSettings& settings) { settings.*member = edit->text(); });
    return edit;
}

NumberField* RecordPage::BindPortText(const QString& name, QString s_ProgramSettings::*member)
{
    NumberField* field = Watched(new NumberField(name, 0, std::numeric_limits<quint16>::max()));
    Bind([=](const s_ProgramSettings& settings) { field->setText(settings.*member); },
         [=](s_ProgramSettings& settings) {
             settings.*member = field->text().isEmpty() ? QString() : QString::number(field->Clamped());
         });
    return field;
}

void RecordPage::Bind(std::function<void(const s_ProgramSettings&)> show, std::function<void(s_ProgramSettings&)> read)
{
    m_bindings.push_back({std::move(show), std::move(read)});
}

void RecordPage::ShowCurrent()
{
    Show(m_state.m_settings);
    SetChanged(false);
}

void RecordPage::ShowDefaults(const s_ProgramSettings& defaults)
{
    Show(defaults);
    SetChanged(true);
}

s_ProgramSettings RecordPage::EditedSettings() const
{
    s_ProgramSettings settings = m_state.m_settings;
    for (const Binding& binding : m_bindings)
        binding.read(settings);
    return settings;
}

void RecordPage::Show(const s_ProgramSettings& settings)
{
    for (const Binding& binding : m_bindings)
        binding.show(settings);
}
