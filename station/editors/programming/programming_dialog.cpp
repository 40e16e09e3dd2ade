#include "station/editors/programming/programming_dialog.h"

#include "station/devices/panelport/usb_port.h"
#include "station/editors/programming/parameter_page.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"

#include <QPlainTextEdit>
#include <QScrollArea>

namespace {

constexpr int kTrafficTextLength = 262144;
constexpr int kEventTextLength = 131072;
constexpr auto kRefreshPeriod = 300ms;
constexpr QSize kWindowSize(1260, 820);
constexpr int kPageWidth = 700;
constexpr int kPasswordWidth = 110;
constexpr int kLogFontPixels = 11; // A dump line of 16 bytes then fits.

struct OutcomeField {
    ProgrammingStep step;
    const char* name;
    const char* label;
};

constexpr std::array<OutcomeField, 6> kOutcomeFields = {{
    {ProgrammingStep::Speed, "speedOutcome", "Скорость"},
    {ProgrammingStep::Status, "statusOutcome", "Статус"},
    {ProgrammingStep::Password, "passwordOutcome", "Пароль"},
    {ProgrammingStep::Read, "readOutcome", "Чтение"},
    {ProgrammingStep::Write, "writeOutcome", "Запись"},
    {ProgrammingStep::Reset, "resetOutcome", "Сброс"},
}};

QLineEdit* ForDisplayOnly(QLineEdit* edit)
{
    edit->setReadOnly(true);
    edit->setFocusPolicy(Qt::ClickFocus);
    return edit;
}

} // namespace

CFX2progDialog::CFX2progDialog(QWidget* parent, CPKPUsbPort& usb, OperatorInterface& console,
                               QString programmingPassword)
    : FormDialog(parent, "panelProgrammer", "Программатор ПКП"), m_programmingPassword(std::move(programmingPassword)),
      m_session(usb, console, [this](ProgrammingStep step, const QString& state) { ShowOutcome(step, state); }),
      m_logs{{{usb.trafficLog, kTrafficTextLength, MakeLogPane("trafficLog")},
              {usb.eventLog, kEventTextLength, MakeLogPane("eventLog")}}}
{
    m_pageArea = new QScrollArea;
    m_pageArea->setObjectName("pageArea");
    m_pageArea->setWidgetResizable(true);
    m_pageArea->setMinimumWidth(kPageWidth);
    DeletePage();

    QVBoxLayout* side = InColumn({MakeOutcomes()});
    side->addWidget(MakeLogs(), 1);
    Add(MakeCommands());
    Add(InRow({m_pageArea, side}), 1);
    IgnoreEnter();
    resize(kWindowSize);
    m_refreshTimer.Start(kRefreshPeriod);
}

void CFX2progDialog::done(int result)
{
    if (m_busy)
        return;
    TalkToDevice([this] { m_session.Disconnect(); });
    FormDialog::done(result);
}

QWidget* CFX2progDialog::MakeCommands()
{
    m_password->setFixedWidth(kPasswordWidth);
    m_write = MakeButton("write", "Записать в прибор", [this] { OnWrite(); });
    m_write->setEnabled(false);
    const auto disconnect = [this] { TalkToDevice([this] { m_session.Disconnect(); }); };

    m_commands = new QWidget;
    m_commands->setLayout(InRow({QString("Пароль для подключения"), m_password,
                                 MakeButton("connect", "Подключиться", [this] { OnConnect(); }),
                                 MakeButton("read", "Прочитать из прибора", [this] { OnRead(); }), m_write,
                                 MakeButton("disconnect", "Отключиться", disconnect), Stretch{},
                                 MakeButton("close", "Закрыть", [this] { reject(); })}));
    m_commands->layout()->setContentsMargins({});
    return m_commands;
}

QGroupBox* CFX2progDialog::MakeOutcomes()
{
    std::vector<FormRow> rows;
    for (const OutcomeField& field : kOutcomeFields) {
        m_outcomes[field.step] = ForDisplayOnly(MakeEdit(field.name));
        rows.push_back({field.label, m_outcomes[field.step]});
    }
    rows.push_back({"Размер карты, байт", ForDisplayOnly(m_mapSize)});
    return MakeGroup("Обмен с прибором", FormRows(rows));
}

QGroupBox* CFX2progDialog::MakeLogs()
{
    for (const LogView& log : m_logs) {
        log.pane->setFont(MonoFont(kLogFontPixels));
        log.pane->setLineWrapMode(QPlainTextEdit::NoWrap);
    }
    auto* column = new QVBoxLayout;
    column->addWidget(m_logs[0].pane, 3);
    column->addWidget(m_logs[1].pane, 1);
    column->addLayout(
        InRow({m_freezeLogs, Stretch{}, MakeButton("clearLogs", "Очистить лог", [this] { ClearLogs(); })}));
    return MakeGroup("Лог USB", column);
}

void CFX2progDialog::OnConnect()
{
    DeletePage();
    TalkToDevice([this] { m_session.Connect(m_password->text()); });
    if (m_session.Model())
        CreatePage();
}

void CFX2progDialog::OnRead()
{
    TalkToDevice([this] { m_session.Read(m_password->text()); });
    if (m_page)
        m_page->Parameters().Load();
}

void CFX2progDialog::OnWrite()
{
    if (m_page)
        m_page->Parameters().Store();
    std::optional<QString> outcome;
    TalkToDevice([&] { outcome = m_session.Write(m_password->text(), m_programmingPassword); });
    if (outcome)
        ShowInfo(this, *outcome);
}

void CFX2progDialog::ShowOutcome(ProgrammingStep step, const QString& state)
{
    // It is the first step of a command, for whose outcome that of an earlier one must not pass.
    if (step == ProgrammingStep::Speed) {
        for (const auto& [other, field] : m_outcomes)
            field->clear();
    }
    m_outcomes.at(step)->setText(state);
    // In a small window the "НЕ" of a failure would be out of sight.
    m_outcomes.at(step)->setCursorPosition(0);
}

void CFX2progDialog::TalkToDevice(const std::function<void()>& steps)
{
    const auto setBusy = [this](bool busy) {
        m_busy = busy;
        m_commands->setEnabled(!busy);
        m_pageArea->setEnabled(!busy);
    };
    setBusy(true);
    steps();
    setBusy(false);

    if (!m_session.Model())
        DeletePage();
    m_write->setEnabled(m_session.IsMapRead());
    m_mapSize->setText(QString::number(m_session.Map().size()));
}

void CFX2progDialog::CreatePage()
{
    m_page = new FX2::CUBPage(*m_session.Model(), m_session.Map());
    m_pageArea->setWidget(m_page);
    for (const QString& error : m_page->Parameters().Errors())
        ShowError(this, "DEBUG\r\nSetDataType:\r\n" + error);
}

void CFX2progDialog::DeletePage()
{
    m_page = nullptr;
    QLabel* hint = MakeLabel("noPage", "Параметры появятся после подключения к прибору");
    hint->setAlignment(Qt::AlignCenter);
    m_pageArea->setWidget(hint);
}

void CFX2progDialog::RefreshLogs()
{
    for (LogView& log : m_logs) {
        const std::vector<QString> lines = log.source.Take();
        QString fresh;
        for (auto line = lines.rbegin(); line != lines.rend() && fresh.size() < log.maxLength; ++line)
            fresh += *line + '\n';
        if (!fresh.isEmpty()) {
            log.text = (fresh + log.text).left(log.maxLength);
            log.changed = true;
        }
        log.pane->setReadOnly(!m_freezeLogs->isChecked());
        if (m_freezeLogs->isChecked())
            log.changed = true;
        else if (std::exchange(log.changed, false))
            log.pane->setPlainText(log.text);
    }
}

void CFX2progDialog::ClearLogs()
{
    for (LogView& log : m_logs) {
        log.text.clear();
        log.pane->clear();
    }
}
