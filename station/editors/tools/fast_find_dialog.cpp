#include "station/editors/tools/fast_find_dialog.h"

#include "station/core/text/text_helpers.h"
#include "station/database/station_state.h"
#include "station/editors/configurator/configurator_dialog.h"
#include "station/events/commands/lamp_commands.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/widgets/look.h"

#include <QEvent>
#include <QRegularExpressionValidator>

namespace {

constexpr int kNumberLength = 5;
constexpr int kPartitionLength = 2;
constexpr int kKeypadColumns = 3;
constexpr QSize kKeySize(80, 38);
constexpr int kFieldFontPixels = 20;
constexpr std::chrono::minutes kMaintenanceTime{5};

/// Pressing it leaves the text cursor in its field.
QPushButton* MakeKey(const QString& name, const QString& caption, std::function<void()> onClick)
{
    QPushButton* key = MakeButton(name, caption, std::move(onClick));
    key->setFocusPolicy(Qt::NoFocus);
    key->setMinimumSize(kKeySize);
    return key;
}

} // namespace

CFastFindDialog::CFastFindDialog(QWidget* parent, MessageProcessor& processor, CPConfDialog& objectSearch)
    : FormDialog(parent, "fastFind", "Быстрый поиск"), m_processor(processor), m_objectSearch(objectSearch),
      m_number(MakeEdit("number", kNumberLength)), m_partition(MakeEdit("partition", kPartitionLength, "1")),
      m_contactIdPartition(MakeEdit("contactIdPartition", kNumberLength)), m_contactIdRow(new QWidget),
      m_keypadTarget(m_number)
{
    setWindowFlag(Qt::Tool);
    for (QLineEdit* field : {m_number, m_partition}) {
        field->setFont(SansFont(kFieldFontPixels, QFont::Bold));
        field->installEventFilter(this);
        connect(field, &QLineEdit::textChanged, this, &CFastFindDialog::ShowContactIdRowIfNeeded);
    }
    for (QLineEdit* field : {m_number, m_partition, m_contactIdPartition}) {
        // The keypad's +, - and * are hot keys.
        field->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), field));
        connect(field, &QLineEdit::returnPressed, this, [this] {
            FilterJournal();
            FocusNumber();
        });
    }
    // Or the next object's number would show the partition that was typed for the last one.
    connect(m_number, &QLineEdit::textEdited, this, [this](const QString& number) {
        if (number.size() == 1)
            m_partition->setText("1");
    });
    m_number->setFixedWidth(2 * kKeySize.width() + layout()->spacing());
    m_partition->setFixedWidth(kKeySize.width());
    m_contactIdPartition->setFixedWidth(kKeySize.width());

    m_contactIdRow->setLayout(InRow({"раздел ContactID", m_contactIdPartition}));
    m_contactIdRow->layout()->setContentsMargins({});
    Add(InRow({InColumn({"объект", m_number}), InColumn({"раздел", m_partition})}));
    Add(MakeKeypad());
    Add(m_contactIdRow);
    m_contactIdRow->hide();
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

QLayout* CFastFindDialog::MakeKeypad()
{
    auto* keypad = new QGridLayout;
    int place = 0;
    const auto put = [&](QPushButton* key) {
        key->setFixedSize(kKeySize);
        keypad->addWidget(key, place / kKeypadColumns, place % kKeypadColumns);
        ++place;
    };
    for (const QChar digit : QStringLiteral("7894561230"))
        put(MakeKey(QString("digit") + digit, digit, [this, digit] { AppendDigit(digit); }));
    put(MakeKey("clear", "X", [this] { Clear(); }));
    put(MakeKey("filter", "Сорт.", [this] { FilterJournal(); }));
    return InColumn(
        {keypad, InRow({MakeKey("show", "показать", [this] { ShowObject(); }),
                        MakeKey("maintenance", "регламент\n(pause/break)", [this] { StartMaintenance(); })})});
}

bool CFastFindDialog::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::FocusIn)
        m_keypadTarget = watched == m_partition ? m_partition : m_number;
    return FormDialog::eventFilter(watched, event);
}

/// The number may be 0, which stands for no object.
std::optional<s_ObjAddr> CFastFindDialog::TypedAddress() const
{
    const qint64 number = TextToInt64(m_number->text());
    const qint64 partition = m_partition->text().isEmpty() ? 1 : TextToInt64(m_partition->text());
    const bool possible =
        (number == 0 || s_ObjAddr::IsValidObjectNumber(number)) && s_ObjAddr::IsValidPartition(partition);
    if (!possible || !m_processor.Context().state.IsDataReady())
        return std::nullopt;
    return s_ObjAddr{quint16(number), quint8(partition)};
}

void CFastFindDialog::AppendDigit(QChar digit)
{
    m_keypadTarget->setText(m_keypadTarget->text() + digit);
    m_keypadTarget->setFocus();
}

void CFastFindDialog::Clear()
{
    for (QLineEdit* field : {m_number, m_partition, m_contactIdPartition})
        field->clear();
    FocusNumber();
}

void CFastFindDialog::FocusNumber()
{
    m_keypadTarget = m_number;
    m_number->selectAll();
    m_number->setFocus();
}

void CFastFindDialog::FocusPartition()
{
    m_keypadTarget = m_partition;
    m_partition->selectAll();
    m_partition->setFocus();
}

void CFastFindDialog::ShowContactIdRowIfNeeded()
{
    const CObjectCondition* object =
        m_processor.Context().data.m_Objects.m_a_ConditionsNP_GetRawPtr(TypedAddress().value_or(s_ObjAddr{}));
    m_contactIdRow->setVisible(object && IsContactIdDeviceType(object->DEVICE_TYPE));
}

void CFastFindDialog::ShowObject()
{
    const auto address = TypedAddress();
    if (!address)
        return;
    emit ObjectPointedAt(*address);
    if (m_objectSearch.m_FindByText(m_number->text(), *address, true))
        return;
    m_objectSearch.showNormal();
    m_objectSearch.raise();
    m_objectSearch.activateWindow();
}

void CFastFindDialog::FilterJournal()
{
    const auto address = TypedAddress();
    if (!address)
        return;
    emit ObjectPointedAt(*address);

    const QString contactIdPartition = m_contactIdPartition->text();
    const bool otherPartition = std::exchange(m_lastContactIdPartition, contactIdPartition) != contactIdPartition;
    Journal& journal = m_processor.Context().journal;
    const bool on = otherPartition || (address->NOMER != 0 && !journal.Rows().ShowsOnly(*address));
    journal.Rows().SetFilterObject(*address, on);
    journal.safe_LoadNewWatcherMessagesFromBase();
}

void CFastFindDialog::StartMaintenance()
{
    if (const auto address = TypedAddress())
        LampCommands(m_processor, *address).StartMaintenance(kMaintenanceTime);
}
