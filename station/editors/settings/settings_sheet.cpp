#include "station/editors/settings/settings_sheet.h"

#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"

#include <QTabWidget>

namespace {

struct Tab {
    const char* text;
    QWidget* (*make)(const SettingsContext&);
    std::vector<Action> actions = {}; ///< The tab is for an operator who may do one of them, if it has any.
    bool serverOnly = false;
};

std::vector<Tab> AllTabs()
{
    return {
        {"Свойства", MakeCommonPage},
        {"Операторы", MakeOperatorsPage, {Action::CreateOperator, Action::DeleteOperator, Action::EditOperator}},
        {"Объекты", MakeObjectsPage},
        {"Смещение", MakeNumberShiftsPage},
        {"Типы объектов",
         MakeObjectTypesPage,
         {Action::CreateObjectType, Action::DeleteObjectType, Action::EditObjectType}},
        {"Шрифты", MakeFontsPage},
        {"Праздн.", MakeHolidaysPage},
        {"Сетевые настр.", MakeNetworkPage, {Action::EditNetwork}},
        {"Почта и SMS", MakeMailAndSmsPage, {Action::EditServices}},
        {"Обр. связь", MakeFeedbackPage, {Action::EditServices}},
        {"Сервисы", MakeServicesPage, {Action::EditServices}},
        {"Модемы", MakeModemsPage, {Action::EditServices}, true},
        {"Брелки", MakeKeyFobsPage},
        {"ГБР", MakeResponseTeamsPage},
    };
}

bool IsOffered(const Tab& tab, const StationState& state)
{
    const auto isAllowed = [&state](Action action) { return bool(CheckRights(state, action)); };
    return (tab.actions.empty() || std::ranges::any_of(tab.actions, isAllowed)) &&
           (!tab.serverOnly || state.IsServer());
}

} // namespace

CProp_ertiesTabDialog::CProp_ertiesTabDialog(QWidget* parent, StationRuntime& runtime, SettingsWindows& windows,
                                             Mode mode)
    : FormDialog(parent, "settingsSheet", "СПРАВОЧНИКИ"), m_tabs(new QTabWidget)
{
    m_tabs->setObjectName("tabs");
    m_tabs->setUsesScrollButtons(false);
    Add(m_tabs, 1);
    IgnoreEnter();
    IgnoreEscape();

    const SettingsContext context{runtime, windows, *this, *m_tabs};
    if (mode == Mode::DatabaseOperations) {
        m_tabs->addTab(MakeDatabaseOperationsPage(context), "Операции с базой");
        return;
    }
    for (const Tab& tab : AllTabs()) {
        if (IsOffered(tab, runtime.State()))
            m_tabs->addTab(tab.make(context), tab.text);
    }
    resize(sizeHint());
}

void CProp_ertiesTabDialog::reject()
{
    if (m_tabs->isEnabled() && MayDropChanges())
        FormDialog::reject();
}

/// One question is enough for all pages.
bool CProp_ertiesTabDialog::MayDropChanges()
{
    for (int tab = 0; tab < m_tabs->count(); ++tab) {
        if (auto* page = dynamic_cast<SavedPage*>(m_tabs->widget(tab)); page && page->HasChanges()) {
            m_tabs->setCurrentIndex(tab);
            return page->MayDropChanges();
        }
    }
    return true;
}
