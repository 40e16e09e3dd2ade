#include "station/editors/tools/common_log_dialog.h"

#include "station/database/station_state.h"
#include "station/devices/modems/gsm_modem.h"
#include "station/notify/notifier.h"
#include "station/objects/reference_data.h"
#include "station/runtime/parts/links/panel_port.h"
#include "station/runtime/parts/links/receiver_link.h"
#include "station/runtime/station_runtime.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPlainTextEdit>

namespace {

constexpr auto kRefreshPeriod = 1s;
constexpr QSize kSize(900, 560);

QString ReceiverStatisticsText(ReceiverLink& receiver, int registeredObjects)
{
    const s_MutexedTickTimer& alive = receiver.Server().Presence().AliveTimer();
    const QString state =
        alive.IsExpired() ? "Нет сообщений от IP-приёмника"
                          : QString("Сообщение от IP-приёмника получено %1 секунд назад").arg(alive.GetElapsed() / 1s);
    return QString("%1\n\nКоличество  %2 из %3\n")
        .arg(state)
        .arg(receiver.ObjectsTable().HeadersStats().m_table_count_curr)
        .arg(registeredObjects);
}

QString Joined(const std::vector<QString>& lines)
{
    QString text;
    for (const QString& line : lines)
        text += line + '\n';
    return text;
}

} // namespace

CCommonLogDialog::CCommonLogDialog(QWidget* parent, StationRuntime& runtime)
    : FormDialog(parent, "commonLog", "Окно логов"), m_runtime(runtime), m_text(MakeLogPane("text")),
      m_frozen(MakeCheck("frozen", "Остановить обновление экрана")),
      m_refresh(*this, kRefreshPeriod, [this] { Refresh(); })
{
    auto* logs = new QGridLayout;
    logs->addWidget(MakeLogButton(Log::Modem, "modem", "Лог обмена AT-командами с модемом"), 0, 0);
    logs->addWidget(MakeLogButton(Log::Mail, "mail", "Лог обмена SMTP-командами с почтовым сервером"), 0, 1);
    logs->addWidget(MakeLogButton(Log::Usb, "usb", "Лог ошибок USB-порта"), 1, 0);
    logs->addWidget(MakeLogButton(Log::Receiver, "receiver", "Отобразить список новых и старых объектов Zorvan3+"), 1,
                    1);
    Add(logs);
    Add(InRow({MakeButton("copy", "Скопировать в буфер обмена", [this] { CopyLog(); }),
               MakeButton("clear", "Очистить", [this] { ClearLog(); }), m_frozen, Stretch{}}));
    Add(m_text, 1);
    resize(kSize);
}

QPushButton* CCommonLogDialog::MakeLogButton(Log log, const QString& name, const QString& caption)
{
    QPushButton* button = MakeButton(name, caption, [this, log] {
        m_log = log;
        Refresh();
    });
    button->setCheckable(true);
    button->setAutoExclusive(true);
    button->setChecked(log == m_log);
    return button;
}

QString CCommonLogDialog::LogText() const
{
    switch (m_log) {
    case Log::Modem: {
        auto lines = m_runtime.Modem().Link().log.Copy();
        std::ranges::reverse(lines);
        return Joined(lines);
    }
    case Log::Mail:
        return m_runtime.Notifications().SmtpLog().Text();
    case Log::Usb:
        return Joined(m_runtime.Panel().Usb().eventLog.Copy());
    case Log::Receiver:
        if (ReceiverLink* receiver = m_runtime.Receiver(); receiver && m_runtime.State().IsServer())
            return ReceiverStatisticsText(*receiver, m_runtime.Data().m_Objects.m_a_ConditionsNP_size());
    }
    return {};
}

void CCommonLogDialog::Refresh()
{
    if (m_frozen->isChecked())
        return;
    // An unchanged log leaves the operator's selection and scroll position alone.
    const QString text = LogText();
    if (std::exchange(m_shown, text) == text)
        return;
    m_text->setPlainText(text);
    if (m_log == Log::Mail || m_log == Log::Usb)
        m_text->moveCursor(QTextCursor::End);
}

void CCommonLogDialog::ClearLog()
{
    if (m_log == Log::Modem)
        m_runtime.Modem().Link().log.Clear();
    else if (m_log == Log::Mail)
        m_runtime.Notifications().SmtpLog().Clear();
    else if (m_log == Log::Usb)
        m_runtime.Panel().Usb().eventLog.Clear();
    m_shown.clear();
    m_text->clear();
}

void CCommonLogDialog::CopyLog()
{
    Refresh();
    m_text->selectAll();
    QGuiApplication::clipboard()->setText(m_text->toPlainText());
}
