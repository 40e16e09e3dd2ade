#include "station/database/maintenance.h"
#include "station/editors/settings/page_controls.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/runtime/parts/data_refresh.h"

namespace {

using Settings = s_ProgramSettings;

constexpr int kPhoneLength = 80;
constexpr int kLastPort = std::numeric_limits<quint16>::max();

class CPropServicesDialog final : public RecordPage {
public:
    explicit CPropServicesDialog(const SettingsContext& context) : RecordPage(context, "services")
    {
        Bind(
            [this](const Settings& settings) {
                m_emergencyOn->setChecked(settings.m_SMSforR5T.m_ON);
                m_emergencyPhone->setText(settings.m_SMSforR5T.m_CELL);
            },
            [this](Settings& settings) {
                settings.m_SMSforR5T = {m_emergencyPhone->text().trimmed(), m_emergencyOn->isChecked()};
            });
        NumberField* companionPort = BindNumber("companionPort", &Settings::m_messageServicePort);
        companionPort->setEnabled(false);

        setLayout(InColumn({
            MakeGroupOfPlusEdition(
                "IP-приёмник Кирел",
                FormRows({{{}, m_receiverOn},
                          {"номер TCP-порта для подключения приёмника", m_receiverPort},
                          {"Номер UPD-порта, указанный в объектовом приборе для получения сообщений обратной связи",
                           m_feedbackPort}})),
            MakeGroupOfPlusEdition(
                "\"Личный кабинет\"",
                FormRows({{{}, m_cabinetOn},
                          {"номер TCP-порта для подключения \"Личного кабинета\" к Zorvan3", m_cabinetPort},
                          {{}, m_cabinetUnregistered}})),
            m_fireMonitoring,
            InRow({MakeEmergencyGroup(),
                   MakeGroup("Работа с программой \"АвтоКИРЕЛ\"", FormRows({{"номер TCP-порта", companionPort}}))}),
            Stretch{},
            MakePageButtons([this] {
                ShowFireMonitoring();
                ShowDefaults(Defaults());
            }),
        }));
        ShowCurrent();
    }

private:
    /// The basic edition leaves these settings alone, since the other may use the same folder.
    QGroupBox* MakeGroupOfPlusEdition(const QString& title, QLayout* content) const
    {
        QGroupBox* group =
            MakeGroup(IsPlus() ? title : title + ": есть только в " + EditionName(Edition::Plus), content);
        group->setEnabled(IsPlus());
        return group;
    }

    /// The server alone sends these messages, by its own settings.
    QGroupBox* MakeEmergencyGroup() const
    {
        const QString title = "Отправка сообщений в МЧС";
        QGroupBox* group = MakeGroup(m_state.IsClient() ? title + ": задаётся на сервере" : title,
                                     FormRows({{{}, m_emergencyOn}, {"Номер сотового телефона", m_emergencyPhone}}));
        group->setEnabled(!m_state.IsClient());
        return group;
    }

    bool IsPlus() const { return m_state.m_edition == Edition::Plus; }

    QGroupBox* MakeFireMonitoringGroup()
    {
        WsNum_FillChoiceList(m_fireWorkstation);
        Watched(m_fireWorkstation);
        QLayout* service = FormRows({{{}, m_fireOn},
                                     {"Рабочая станция, которая подключается к сервису", m_fireWorkstation},
                                     {"Адрес HTTP сервиса", m_fireHost},
                                     {"TCP-порт", m_firePort}});
        QLayout* parameters = FormRows({{"Пользователь", m_fireUser},
                                        {"Пароль", m_firePassword},
                                        {"Сервер", m_fireServer},
                                        {"Порт", m_fireServerPort}});
        return MakeGroupOfPlusEdition("\"Безопасный город\"",
                                      InRow({service, MakeGroup("передаваемые в сервис параметры", parameters)}));
    }

    Settings Defaults() const
    {
        Settings defaults;
        defaults.m_cabinetPort = m_state.m_settings.m_cabinetPort;
        if (m_state.IsClient())
            defaults.m_SMSforR5T = m_state.m_settings.m_SMSforR5T;
        return defaults;
    }

    void EnableControls() override
    {
        m_receiverPort->setEnabled(m_receiverOn->isChecked());
        m_feedbackPort->setEnabled(m_receiverOn->isChecked());
        m_cabinetPort->setEnabled(m_cabinetOn->isChecked());
        m_cabinetUnregistered->setEnabled(m_cabinetOn->isChecked());
        m_emergencyPhone->setEnabled(m_emergencyOn->isChecked());
        m_fireMonitoring->setEnabled(IsPlus() && m_runtime.Options().fireMonitoring && m_state.GetDatabaseForEdit());
    }

    /// Another workstation may have changed these.
    void ShowFireMonitoring()
    {
        m_runtime.Refresh().ReloadNow();
        const s_FireMonConnSetts service = m_data.m_FireMonConnSetts.Get();
        m_fireOn->setChecked(service.on);
        WsNum_SetChoice(m_fireWorkstation, service.workstation);
        m_fireHost->setText(service.host);
        m_firePort->SetValue(service.port);
        m_fireUser->setText(service.parUser);
        m_firePassword->setText(service.parPassword);
        m_fireServer->setText(service.parHost);
        m_fireServerPort->setText(service.parPort);
    }

    Status StoreFireMonitoring(Database& db)
    {
        const s_FireMonConnSetts service{.on = m_fireOn->isChecked(),
                                         .workstation = WsNum_GetChoice(m_fireWorkstation),
                                         .port = quint16(m_firePort->Clamped()),
                                         .host = m_fireHost->text(),
                                         .parUser = m_fireUser->text(),
                                         .parPassword = m_firePassword->text(),
                                         .parHost = m_fireServer->text(),
                                         .parPort = m_fireServerPort->text()};
        const Status status = SaveToBase(db, service);
        if (status)
            m_data.m_FireMonConnSetts.Set(service);
        return status;
    }

    void ShowCurrent() override
    {
        ShowFireMonitoring();
        RecordPage::ShowCurrent();
    }

    void Save() override
    {
        // Without a database the other settings can still be changed; the service's controls are disabled then.
        if (m_state.GetDatabaseForEdit() && !WriteRows("Не удалось сохранить настройки сервиса \"Безопасный город\"",
                                                       [this](Database& db) { return StoreFireMonitoring(db); }))
            return;
        if (!StoreSettings(EditedSettings()))
            return;
        ShowCurrent();
        m_windows.RedrawMainWindow();
        // Better now than at the first fire.
        const QString phone = m_emergencyPhone->text();
        if (!m_state.IsClient() && m_emergencyOn->isChecked() &&
            (!m_a_IsPhoneNumber(phone) || m_a_IsMistypedMobile(phone)))
            TellError("МЧС может не получить СМС. Введите номер правильно, без пробелов и дефисов.");
    }

    QCheckBox* m_receiverOn = BindCheck("receiverOn", "включен", &Settings::m_IPReceiv_On);
    NumberField* m_receiverPort = BindNumber("receiverPort", &Settings::m_25server_TCP_port);
    NumberField* m_feedbackPort =
        BindNumber("feedbackPort", &Settings::m_25server_listener_udp_port_of_obxetherdet_ForZorlink);

    QCheckBox* m_cabinetOn =
        BindCheck("cabinetOn", "разрешена передача данных в \"Личный кабинет\"", &Settings::m_Cabinet_ison);
    NumberField* m_cabinetPort = BindPortText("cabinetPort", &Settings::m_cabinetPort);
    QCheckBox* m_cabinetUnregistered = BindCheck("cabinetUnregistered", "пересылать незарегистрированные объекты",
                                                 &Settings::m_Cabinet_send_unreg_obj);

    QCheckBox* m_fireOn = Watched(MakeCheck("fireOn", "включен"));
    QComboBox* m_fireWorkstation = MakeCombo("fireWorkstation");
    QLineEdit* m_fireHost = Watched(MakeEdit("fireHost", s_FireMonConnSetts::kHostLength));
    NumberField* m_firePort = Watched(new NumberField("firePort", 0, kLastPort));
    QLineEdit* m_fireUser = Watched(MakeEdit("fireUser", s_FireMonConnSetts::kAccountLength));
    QLineEdit* m_firePassword = Watched(MakePasswordEdit("firePassword", s_FireMonConnSetts::kAccountLength));
    QLineEdit* m_fireServer = Watched(MakeEdit("fireServer", s_FireMonConnSetts::kHostLength));
    QLineEdit* m_fireServerPort = Watched(MakeEdit("fireServerPort", s_FireMonConnSetts::kPortTextLength));
    QGroupBox* m_fireMonitoring = MakeFireMonitoringGroup();

    QCheckBox* m_emergencyOn = Watched(MakeCheck("emergencyOn", "включена"));
    QLineEdit* m_emergencyPhone = Watched(MakeEdit("emergencyPhone", kPhoneLength));
};

} // namespace

QWidget* MakeServicesPage(const SettingsContext& context)
{
    return new CPropServicesDialog(context);
}
