#include "station/console/frame/indicator_panes.h"

#include "platform/time/clock.h"
#include "station/runtime/station_runtime.h"
#include "station/widgets/form_kit.h"
#include "station/widgets/look.h"

#include <QGuiApplication>

namespace {

constexpr int kNarrowPane = 100;
constexpr int kWidePane = 150;
constexpr int kLockKeyPane = 48;
constexpr int kPaneFontPixels = 13;
constexpr int kTooltipMilliseconds = 5000;

QColor ColorOf(IndicatorState state)
{
    switch (state) {
    case IndicatorState::Working:
        return {0, 128, 0};
    case IndicatorState::Busy:
        return {200, 200, 0};
    default:
        return Qt::red;
    }
}

void ShowState(QLabel& label, IndicatorState state, const QString& text)
{
    QPalette colors = label.palette();
    colors.setColor(label.foregroundRole(), ColorOf(state));
    label.setPalette(colors);
    label.setText(state == IndicatorState::NotSet ? QString() : text);
}

IndicatorState WorkingIf(bool runs)
{
    return runs ? IndicatorState::Working : IndicatorState::NotSet;
}

} // namespace

QString ClockText()
{
    return platform::LocalNow().toString("HH:mm:ss");
}

void ShowClock(QLabel& clock, std::chrono::milliseconds difference)
{
    if (difference == 0ms)
        ShowState(clock, IndicatorState::Working, ClockText());
    else
        ShowState(clock, IndicatorState::Fault,
                  QString::asprintf("%+05lldсек ", qint64{difference / 1s}) + ClockText());
}

IndicatorPanes::IndicatorPanes(const RuntimeOptions& options, QWidget* parent)
    : QStatusBar(parent), m_plusEdition(options.edition == Edition::Plus)
{
    const QString runsHere =
        "Индикатор работы " + EditionName(options.edition) + " %1\n(если сейчас на этой машине запущен)";
    m_receiver = AddPane("receiverPane", kNarrowPane, "Статус подключения к\nIP-приёмнику");
    m_cabinet = AddPane("cabinetPane", kWidePane, "Статус подключения Личного Кабинета");
    m_server = AddPane("serverPane", kWidePane, runsHere.arg("сервера"));
    m_client = AddPane("clientPane", kWidePane, runsHere.arg("клиента"));
    m_modem = AddPane("modemPane", kNarrowPane, "Сигнал пропадания модема");
    m_fireMonitoring = AddPane("fireMonitoringPane", kNarrowPane, options.fireMonitoring ? "\"Безопасный город\"" : "");
    if (!m_plusEdition) {
        m_receiver->hide();
        m_cabinet->hide();
    }
    AddLockKeyPanes();
}

void IndicatorPanes::AddLockKeyPanes()
{
    QLabel* caps = AddPane("capsLockPane", kLockKeyPane, "Caps Lock");
    QLabel* num = AddPane("numLockPane", kLockKeyPane, "Num Lock");
    QLabel* scroll = AddPane("scrollLockPane", kLockKeyPane, "Scroll Lock");
    if (QGuiApplication::platformName() != "xcb")
        return;
    m_lockKeys.emplace([=](platform::LockKeys keys) {
        caps->setText(keys.caps ? "CAP" : "");
        num->setText(keys.num ? "NUM" : "");
        scroll->setText(keys.scroll ? "SCRL" : "");
    });
}

QLabel* IndicatorPanes::AddPane(const QString& name, int width, const QString& tooltip)
{
    QLabel* pane = MakeLabel(name);
    pane->setMinimumWidth(width);
    pane->setAlignment(Qt::AlignCenter);
    pane->setFrameStyle(int{QFrame::StyledPanel} | QFrame::Sunken);
    pane->setFont(SansFont(kPaneFontPixels, QFont::Bold));
    pane->setToolTip(tooltip);
    pane->setToolTipDuration(kTooltipMilliseconds);
    addWidget(pane);
    return pane;
}

void IndicatorPanes::PaintIndicators(const Indicators& indicators)
{
    const QString program = m_plusEdition ? "ZV3+" : "ZV3";
    ShowState(*m_receiver, indicators.receiver, "IP-приёмник");
    ShowState(*m_cabinet, indicators.cabinet, "личный кабинет");
    ShowState(*m_server, WorkingIf(indicators.serverPort.has_value()),
              program + " сервер: " + indicators.serverPort.value_or(""));
    ShowState(*m_client, indicators.client, program + " клиент");
    ShowState(*m_modem, indicators.modem, "МОДЕМ");
    ShowState(*m_fireMonitoring, indicators.fireMonitoring, "Безоп.город");
}
