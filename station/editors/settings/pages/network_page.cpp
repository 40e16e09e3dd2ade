#include "station/editors/settings/page_controls.h"
#include "station/editors/settings/pages/network_tables.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/objects/group_warnings.h"
#include "station/objects/storage/reference_rows.h"
#include "station/runtime/parts/data_refresh.h"
#include "station/runtime/parts/links/station_network.h"
#include "station/widgets/widget_tools.h"

namespace {

using Settings = s_ProgramSettings;

bool NeedsRestart(const Settings& live, const Settings& edited)
{
    return edited.GetWorkStation() != live.GetWorkStation() ||
           (WsNum_IsClient(edited.GetWorkStation()) &&
            edited.m_bEdiObjectsOnly_dntshow__log_Nmessz != live.m_bEdiObjectsOnly_dntshow__log_Nmessz);
}

class CPropNetSetsDialog final : public RecordPage {
public:
    explicit CPropNetSetsDialog(const SettingsContext& context) : RecordPage(context, "network")
    {
        WsNum_FillChoiceList(m_workstation);
        Watched(m_workstation);
        Watched(m_password);
        Bind([this](const Settings& settings) { ShowAccount(settings); },
             [this](Settings& settings) { ReadAccount(settings); });

        QPushButton* addresses = MakeButton("addresses", "посмотреть IP компьютера (команда ipconfig)",
                                            [this] { ShowIpConfigConsole(&m_sheet, false); });
        QLayout* server = InColumn({FormRows({{"Порт для подключения клиентов", m_listenPort}}), addresses, Stretch{}});
        m_serverAddress->setPlaceholderText("xxx.xxx.xxx.xxx");
        QLayout* client = InColumn({InRow({FormRows({{"IP сервера", m_serverAddress}, {"Порт сервера", m_serverPort}}),
                                           FormRows({{"Логин", m_login}, {"Пароль", m_password}})}),
                                    m_editingOnly});

        QVBoxLayout* column = InColumn({InRow({"Сетевой режим работы и № рабочей станции", m_workstation, Stretch{}}),
                                        InRow({MakeGroup("Сервер", server), MakeGroup("Клиент", client)})});
        column->addWidget(m_tables, 1);
        column->addLayout(
            MakePageButtons([this] { ShowNetworkDefaults(); }, "Настр. по умолчанию(кроме таблицы связей)"));
        setLayout(column);
        ShowCurrent();
    }

private:
    QWidget* MakeTables()
    {
        auto* tables = new QWidget;
        tables->setObjectName("tables");
        tables->setLayout(InColumn({
            MakeGroup("Таблица связей",
                      InColumn({"Строки - группы объектов, столбцы - рабочие станции. Щелчок по номеру группы включает "
                                "её, по клетке - показывает группу на станции.",
                                m_groups})),
            MakeGroup("Таблица свойств и прав рабочих станций",
                      InColumn({"Двойной щелчок - изменить клетку, правая кнопка мыши - права станции.", m_rights})),
        }));
        tables->layout()->setContentsMargins({});
        tables->setEnabled(m_state.IsServer());
        // The page's buttons stay where they are when the tables are hidden.
        QSizePolicy policy = tables->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        policy.setVerticalPolicy(QSizePolicy::Ignored);
        tables->setSizePolicy(policy);
        return tables;
    }

    void ShowAccount(const Settings& settings)
    {
        WsNum_SetChoice(m_workstation, settings.GetWorkStation());
        m_login->setText(settings.GetNetLogin());
        m_shownPassword = settings.GetNetPassword();
        m_password->ShowStored(!m_shownPassword.isEmpty());
    }

    void ReadAccount(Settings& settings) const
    {
        settings.SetWorkStation(std::max(WsNum_GetChoice(m_workstation), kServerWorkstation));
        settings.SetNetAccount(m_login->text(), m_password->Typed().value_or(m_shownPassword));
    }

    void EnableControls() override
    {
        const bool asServer = WsNum_IsServer(WsNum_GetChoice(m_workstation));
        m_tables->setVisible(asServer);
        m_listenPort->setEnabled(asServer);
        for (QWidget* ofClient :
             std::initializer_list<QWidget*>{m_serverAddress, m_serverPort, m_login, m_password, m_editingOnly})
            ofClient->setEnabled(!asServer);
    }

    void ShowCurrent() override
    {
        m_groups->SetGroups(m_data.m_a_ObjGroups);
        m_rights->SetWorkstations(m_state.m_workstations);
        RecordPage::ShowCurrent();
    }

    void ShowNetworkDefaults()
    {
        Settings defaults = m_state.m_settings;
        defaults.SetDefaults();
        m_groups->SetGroups(m_data.m_a_ObjGroups);
        ShowDefaults(defaults);
    }

    /// A table that could not be written does not hold up the other.
    bool StoreTables()
    {
        if (!RequireEditPermission(Action::EditNetwork))
            return false;
        const QString warningBefore = WarnOfGroups(m_data, m_state);
        const bool groupsStored = WriteRows("ошибка при корректировке связей", [this](Database& db) {
            return SaveObjectGroups(db, m_data, m_groups->Groups());
        });
        const bool rightsStored = WriteRows("ошибка при корректировке прав станций", [this](Database& db) {
            return SaveWorkstations(db, m_state, m_rights->Workstations());
        });
        m_runtime.Refresh().ReloadNow();
        if (const QString warning = WarnOfGroups(m_data, m_state); warning != warningBefore && !warning.isEmpty())
            Tell(warning);
        return groupsStored && rightsStored;
    }

    void Save() override
    {
        if (const Settings edited = EditedSettings(); NeedsRestart(m_state.m_settings, edited)) {
            RestartWith(edited);
            return ShowCurrent();
        }
        const bool tablesStored = !m_state.IsServer() || StoreTables();
        const bool settingsStored = StoreSettings(EditedSettings());
        RefilterJournal();
        if (m_state.IsServer())
            m_runtime.Network().NotifyClients();
        // What could not be stored stays on the page, for another try.
        if (tablesStored && settingsStored)
            ShowCurrent();
    }

    QString m_shownPassword;
    QComboBox* m_workstation = MakeCombo("workstation");
    NumberField* m_listenPort = BindPortText("listenPort", &Settings::m_netServerPort);
    QLineEdit* m_serverAddress = BindText("serverAddress", &Settings::m_netClientAddress);
    NumberField* m_serverPort = BindPortText("serverPort", &Settings::m_netClientPort);
    QLineEdit* m_login = Watched(MakeEdit("login", kWorkstationLoginLength));
    PasswordField* m_password = MakeWorkstationPasswordField("password");
    QCheckBox* m_editingOnly =
        BindCheck("editingOnly", "Только редактирование объектов (не скачивается журнал событий Rizezov)",
                  &Settings::m_bEdiObjectsOnly_dntshow__log_Nmessz);
    GroupLinksGrid* m_groups = new GroupLinksGrid([this] { SetChanged(true); });
    WorkstationRightsGrid* m_rights = new WorkstationRightsGrid([this] { SetChanged(true); });
    QWidget* m_tables = MakeTables();
};

} // namespace

QWidget* MakeNetworkPage(const SettingsContext& context)
{
    return new CPropNetSetsDialog(context);
}
