#include "station/editors/settings/settings_sheet.h"

#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"

#include <QTabWidget>

namespace {

struct Tab {
    const char* text;
    QWidget* (*make)(const SettingsContext&);
    quint32 needsAnyOf = 0;
    bool serverOnly = false;
};

constexpr Tab kTabs[] = {
    {"Свойства", MakeCommonPage},
    {"Операторы", MakeOperatorsPage, C_oper_create | C_oper_del | C_oper_edit},
    {"Объекты", MakeObjectsPage},
    {"Смещение", MakeNumberShiftsPage},
    {"Типы объектов", MakeObjectTypesPage, C_objtype_create | C_objtype_del | C_objtype_edit},
    {"Шрифты", MakeFontsPage},
    {"Праздн.", MakeHolidaysPage},
    {"Сетевые настр.", MakeNetworkPage, C_net_edit},
    {"Почта и SMS", MakeMailAndSmsPage, C_GlobalFB_edit},
    {"Обр. связь", MakeFeedbackPage, C_GlobalFB_edit},
    {"Сервисы", MakeServicesPage, C_GlobalFB_edit},
    {"Модемы", MakeModemsPage, C_GlobalFB_edit, true},
    {"Брелки", MakeKeyFobsPage},
    {"ГБР", MakeResponseTeamsPage},
};

bool IsOffered(const Tab& tab, const StationState& state)
{
    return (tab.needsAnyOf == 0 || state.m_configuratorOperator.Has(tab.needsAnyOf)) &&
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
    for (const Tab& tab : kTabs) {
        if (IsOffered(tab, runtime.State()))
            m_tabs->addTab(tab.make(context), tab.text);
    }
}

void CProp_ertiesTabDialog::reject()
{
    if (m_tabs->isEnabled())
        FormDialog::reject();
}
