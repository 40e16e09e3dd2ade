#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"

namespace {

using Settings = s_ProgramSettings;

class CPropFeedBackCommonSetsDialog final : public RecordPage {
public:
    explicit CPropFeedBackCommonSetsDialog(const SettingsContext& context) : RecordPage(context, "feedback")
    {
        QComboBox* modem = Watched(MakeCombo("modemOwner", {{"компьютеру", 0}, {"ПКП", 1}}));
        Bind([=](const Settings& settings) { modem->setCurrentIndex(settings.m_byModemPodkluchenK_comp0_PKP1); },
             [=](Settings& settings) {
                 if (modem->currentIndex() >= 0)
                     settings.m_byModemPodkluchenK_comp0_PKP1 = quint8(modem->currentIndex());
             });

        setLayout(InColumn({MakeGroup("Настройка способа отправки сообщений от Zorvan3 к объектовым приборам",
                                      InRow({"Модем для отправки подключен к", modem, Stretch{}})),
                            MakeGroup("Канал для передачи через Интернет в случае известного IP-адреса объекта",
                                      InColumn({m_direct, m_server1, m_server2})),
                            Stretch{}, MakePageButtons()}));
        ShowCurrent();
    }

private:
    void EnableControls() override
    {
        m_server1->setEnabled(!m_direct->isChecked());
        m_server2->setEnabled(!m_direct->isChecked());
    }

    void Save() override
    {
        if (StoreSettings(EditedSettings()))
            ShowCurrent();
    }

    QCheckBox* m_direct = BindCheck("direct", "Передавать через прямое подключение интернета (приоритет)",
                                    &Settings::m_bInternetIsPriorityFroFB14);
    QCheckBox* m_server1 = BindCheck("server1", "Сервер \"Кирел BS\" № 1", &Settings::m_bServer1_forFB14);
    QCheckBox* m_server2 = BindCheck("server2", "Сервер \"Кирел BS\" № 2", &Settings::m_bServer2_forFB14);
};

} // namespace

QWidget* MakeFeedbackPage(const SettingsContext& context)
{
    return new CPropFeedBackCommonSetsDialog(context);
}
