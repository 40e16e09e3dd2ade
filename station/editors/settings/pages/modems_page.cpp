#include "platform/time/timer.h"
#include "station/devices/modems/gsm_modem.h"
#include "station/editors/settings/page_controls.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"

#include <QPlainTextEdit>
#include <QProgressBar>

namespace {

using Settings = s_ProgramSettings;

constexpr auto kStatusPeriod = 200ms;

int SignalPercent(quint8 strength)
{
    constexpr int kSteps = 32;
    return strength == SignalQuality::kUnknown ? 0 : std::min(strength * 100 / kSteps, 100);
}

/// From red without a signal to yellow-green at full strength.
QColor SignalColor(int percent)
{
    return {255 - 127 * percent / 100, 255 * percent / 100, 0};
}

QLineEdit* MakeReadOnlyEdit(const QString& name)
{
    QLineEdit* field = MakeEdit(name);
    field->setReadOnly(true);
    return field;
}

class CPropModemIdentDialog final : public RecordPage {
public:
    explicit CPropModemIdentDialog(const SettingsContext& context) : RecordPage(context, "modems")
    {
        Bind([this](const Settings& settings) { Show(settings); }, [this](Settings& settings) { Read(settings); });
        setLayout(
            InColumn({MakeModemGroup(), MakeBalanceGroup(),
                      MakeNote("ПРИМЕЧАНИЕ. Для  просмотра лога поиска модема или лога запроса баланса нажмите F11 "
                               "и в появившемся окне нажмите на кнопку 'AT-команды'"),
                      MakePageButtons([] {}, "Настр. по умолчанию(кроме таблицы связей)")}));
        findChild<QWidget*>("defaults")->setEnabled(false); // This page has none.
        ShowCurrent();
        ShowStatus();
        m_statusTimer.Start(kStatusPeriod);
    }

private:
    QGroupBox* MakeModemGroup()
    {
        m_signal->setObjectName("signal");
        m_signal->setTextVisible(false);
        QLayout* ports =
            InRow({m_port, MakeSmallButton("clearPort", "X", [this] { SetPort({}); }),
                   MakeButton("takePort", "<---", [this] { SetPort(m_foundPort->text().trimmed()); }), m_foundPort,
                   MakeButton("search", "Выбор номера COM порта, куда подключен модем", [this] { Search(); })});
        QCheckBox* keepLog = MakeCheck("keepLog", "Вести рабочий лог обмена AT командами с модемом");
        keepLog->setEnabled(false);
        return MakeGroup("Модем № 0 (для SMS и обратной связи)", FormRows({{"COM-порт", ports},
                                                                           {"Уровень сигнала:", m_signal},
                                                                           {"Код последней ошибки:", m_lastError},
                                                                           {{}, m_searchText},
                                                                           {{}, keepLog}}));
    }

    QGroupBox* MakeBalanceGroup()
    {
        m_ussdCode->setPlaceholderText("например, *100#, *102# или *105#");
        m_balance->setReadOnly(true);
        return MakeGroup(
            "Баланс",
            FormRows({{"Как часто выполнять автозапрос баланса для модемов",
                       InRow({m_period, "(примерно в 10 часов утра)", Stretch{}})},
                      {"Отправлять результат на сотовый или почту:", m_resultAddress},
                      {"Номер запроса баланса", m_ussdCode},
                      {"Запросить вручную",
                       InRow({MakeButton("askBalance", "Запросить баланс", [this] { AskBalance(); }), Stretch{}})},
                      {{}, m_balance}}));
    }

    void Show(const Settings& settings)
    {
        m_port->setText(settings.m_ModemsList.m_Modem_N0_COM);
        m_ussdCode->setText(settings.m_ModemsList.m_UssdAdr_N0);
        FillBalanceScheduleCombo(m_period, settings.m_AutoAskBalansInfo.m_period);
        m_resultAddress->setText(settings.m_AutoAskBalansInfo.m_Address);
    }

    void Read(Settings& settings) const
    {
        settings.m_ModemsList = {m_port->text(), m_ussdCode->text()};
        settings.SetBalancePeriod(qint32(ComboGetSelectedItemData(m_period)));
        settings.m_AutoAskBalansInfo.m_Address = m_resultAddress->text();
    }

    void ShowStatus()
    {
        const s_ModemLinkState& link = m_runtime.Modem().Link();
        const int percent = SignalPercent(link.signalQuality.Get().strength);
        QPalette colors = m_signal->palette();
        colors.setColor(QPalette::Highlight, SignalColor(percent));
        m_signal->setPalette(colors);
        m_signal->setValue(percent);

        const QString error = link.lastError.Get();
        m_lastError->setText(error.isEmpty() ? "---" : error);
    }

    void SetPort(const QString& name)
    {
        m_port->setText(name);
        SetChanged(true);
    }

    void Search()
    {
        m_searchText->clear();
        std::vector<FoundModem> modems;
        RunBusy([&] { modems = m_runtime.Modem().SearchModems(); });
        QStringList texts;
        for (const FoundModem& modem : modems)
            texts << modem.port + ", " + modem.imei;
        if (const auto chosen = ChoosePortFromMenu(&m_sheet, texts))
            m_foundPort->setText(modems[*chosen].port);
    }

    void AskBalance()
    {
        if (!RequireSaved())
            return;
        RunBusy([this] {
            const auto answer = m_runtime.Modem().AskBalance(m_state.m_settings.m_ModemsList.m_UssdAdr_N0);
            m_balance->setPlainText(answer.value_or("Не удалось получить баланс"));
        });
    }

    void Save() override
    {
        if (StoreSettings(EditedSettings()))
            ShowCurrent();
    }

    QLineEdit* m_port = MakeReadOnlyEdit("port");
    QLineEdit* m_foundPort = MakeReadOnlyEdit("foundPort");
    QProgressBar* m_signal = new QProgressBar;
    QLineEdit* m_lastError = MakeReadOnlyEdit("lastError");
    QPlainTextEdit* m_searchText = MakeTextBox("searchText");
    QComboBox* m_period = Watched(MakeCombo("period"));
    QLineEdit* m_resultAddress = Watched(MakeEdit("resultAddress"));
    QLineEdit* m_ussdCode = Watched(MakeEdit("ussdCode"));
    QPlainTextEdit* m_balance = MakeTextBox("balance");
    platform::Timer m_statusTimer{[this] { ShowStatus(); }};
};

} // namespace

QWidget* MakeModemsPage(const SettingsContext& context)
{
    return new CPropModemIdentDialog(context);
}
