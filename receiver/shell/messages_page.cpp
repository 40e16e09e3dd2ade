#include "receiver/shell/messages_page.h"

#include "receiver/engine/receiver_engine.h"
#include "receiver/shell/controls.h"
#include "receiver/shell/long_table.h"
#include "receiver/shell/messages_model.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QTableView>
#include <QToolButton>

namespace {

// The filter is read on a timer, so that a long table is not searched anew for every key.
constexpr auto kRefreshPeriod = 300ms;
constexpr auto kBlinkPeriod = 800ms;

QLineEdit* MakeFilterEdit(const QString& objectName, const QString& title, const QString& match = "точное соответствие")
{
    auto* edit = MakeNamed<QLineEdit>(objectName);
    edit->setPlaceholderText(title);
    edit->setMinimumWidth(edit->fontMetrics().horizontalAdvance(title + "00"));
    edit->setToolTip(QString("%1 (%2)").arg(title, match));
    return edit;
}

QCheckBox* MakeSwitch(const QString& objectName, const QString& text, const QString& toolTip, bool checked)
{
    auto* box = MakeNamed<QCheckBox>(objectName, text);
    box->setToolTip(toolTip);
    box->setChecked(checked);
    return box;
}

/// Nothing for an empty field; 0 for a text that is no such number.
template <typename Number>
std::optional<Number> RequiredNumber(const QLineEdit& edit)
{
    if (edit.text().isEmpty())
        return std::nullopt;
    const quint64 number = edit.text().toULongLong();
    return std::in_range<Number>(number) ? static_cast<Number>(number) : 0;
}

} // namespace

MessagesPage::MessagesPage(ReceiverEngine& engine)
    : m_engine(engine), m_table(MakeNamed<LongTable>("tableView_loadermessages")),
      m_messagesModel(new CLoaderDlgMessModel(*m_table, engine)),
      m_toTop(MakeToolButton("bn_to_up", "<-->", "Показать новые сообщения (прокрутка наверх)")),
      m_number(MakeFilterEdit("objnum32", "Номер")), m_partition(MakeFilterEdit("obj_old_part", "Раздел")),
      m_district(MakeFilterEdit("district", "Район")), m_group(MakeFilterEdit("m_groupID", "ID группы")),
      m_imei(MakeFilterEdit("m_imei", "IMEI/MAC", "часть значения")),
      m_showPeriodics(MakeSwitch("m_show_periodics", "Периодика", "Показать тестовые и охранные сигналы",
                                 s_message_criteria().m_showPeriodics)),
      m_showRepeats(
          MakeSwitch("m_show_repeats", "Показать повторы", "Показать повторы", s_message_criteria().m_showRepeats)),
      m_freeze(MakeSwitch("m_freeze", "Приостановить",
                          "Останавливает обновление таблицы. Новые сообщения не пропадают, они отобразятся при "
                          "снятии галки",
                          false)),
      m_tableCounter(MakeNamed<QLabel>("messages_count_status", "---статистика сообщений в таблице ---")),
      m_pendingCounter(MakeNamed<QLabel>("messages_for_zorvan", "---статистика сообщений для zorvan3---")),
      m_blinkTimer([this] { Blink(); })
{
    setObjectName("tab_ldr_gotmessages");
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(MakeToolRow());
    layout->addWidget(m_table);
    layout->addLayout(MakeCounterRow());

    connect(m_toTop, &QToolButton::clicked, m_messagesModel, &CLoaderDlgMessModel::ScrollToTop);
    connect(m_freeze, &QCheckBox::toggled, this, &MessagesPage::SetPaused);
    connect(&m_refreshTimer, &platform::Timer::Timeout, this, &MessagesPage::ApplyFilter);
    connect(&m_refreshTimer, &platform::Timer::Timeout, this, &MessagesPage::ShowCounters);
    m_refreshTimer.Start(kRefreshPeriod);
    m_blinkTimer.Start(kBlinkPeriod);
}

QLayout* MessagesPage::MakeToolRow()
{
    QToolButton* fitColumns = MakeToolButton("bn_fit_size", "<-->", "Подогнать ширину всех колонок");
    connect(fitColumns, &QToolButton::clicked, m_table, &QTableView::resizeColumnsToContents);

    auto* row = new QHBoxLayout;
    row->addWidget(fitColumns);
    row->addWidget(m_toTop);
    for (QLineEdit* edit : {m_number, m_partition, m_district, m_group})
        row->addWidget(edit, 1);
    row->addWidget(m_showPeriodics);
    row->addWidget(m_imei, 2);
    row->addWidget(m_showRepeats);
    row->addWidget(m_freeze);
    return row;
}

QLayout* MessagesPage::MakeCounterRow()
{
    m_pendingCounter->setStyleSheet("color: rgb(0, 0, 255);");
    auto* row = new QHBoxLayout;
    row->addWidget(m_tableCounter, 1);
    row->addWidget(m_pendingCounter);
    return row;
}

s_message_criteria MessagesPage::ReadMessageFilterFromUi() const
{
    return {.m_showPeriodics = m_showPeriodics->isChecked(),
            .m_showRepeats = m_showRepeats->isChecked(),
            .m_district = RequiredNumber<quint32>(*m_district),
            .m_number = RequiredNumber<quint32>(*m_number),
            .m_group = RequiredNumber<quint32>(*m_group),
            .m_partition = RequiredNumber<quint32>(*m_partition),
            .m_identity = RequiredNumber<quint64>(*m_imei)};
}

void MessagesPage::ApplyFilter()
{
    if (m_engine.Messages().SetCriteria(ReadMessageFilterFromUi()))
        m_messagesModel->ResetModel();
}

void MessagesPage::ShowCounters()
{
    if (!isVisible())
        return;
    m_tableCounter->setText(m_engine.Messages().MessageListStatusText());
    m_pendingCounter->setText(QString("Сообщений для отправки в Zorvan3: %1").arg(m_engine.PendingCount()));
}

void MessagesPage::SetPaused(bool paused)
{
    m_engine.Messages().SetPaused(paused);
    if (!paused)
        m_messagesModel->ResetModel();
}

/// Warns of the two states in which new messages come in unseen.
void MessagesPage::Blink()
{
    if (!isVisible())
        return;
    m_blinkPhase = !m_blinkPhase;
    SetStyleSheetIfChanged(*m_freeze, m_blinkPhase && m_engine.Messages().IsPaused() ? "color:red;" : "");
    SetStyleSheetIfChanged(*m_toTop, m_messagesModel->IsTopRowVisible() ? "" : "QToolButton{background-color:red;}");
}
