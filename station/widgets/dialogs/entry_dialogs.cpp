#include "station/widgets/dialogs/entry_dialogs.h"

#include <QDate>
#include <QPlainTextEdit>

#include <limits>

namespace {

constexpr int kLeapYear = 2000;
constexpr int kRegionLength = 3;
// Devices report their group, and take their number, as 16 bits.
constexpr int kLastGroupId = std::numeric_limits<quint16>::max();
constexpr int kLargestShift = std::numeric_limits<qint16>::max();
constexpr int kTextDialogWidth = 480;
constexpr int kMultiLineHeight = 580;
constexpr auto kApply = "Применить (Enter)";
constexpr auto kCancel = "Отмена (Esc)";

NumberField* MakeDatePart(const QString& name, int maximum, int value)
{
    auto* field = new NumberField(name, 1, maximum);
    field->setMaxLength(2);
    if (value != 0)
        field->SetValue(value);
    return field;
}

} // namespace

CEnter_HolidayDateDialog::CEnter_HolidayDateDialog(QWidget* parent, int day, int month)
    : FormDialog(parent, "holidayDate", "Ввод праздничной даты"), m_month(MakeDatePart("month", 12, month)),
      m_day(MakeDatePart("day", 31, day))
{
    Add(FormRows({{"Месяц", m_month}, {"День", m_day}}));
    AddOkCancel(kApply, kCancel);
}

bool CEnter_HolidayDateDialog::Apply()
{
    if (m_month->text().isEmpty())
        return Refuse(m_month, "не указан месяц");
    if (!m_month->Value())
        return Refuse(m_month, "месяц должен быть от 1 до 12");
    if (m_day->text().isEmpty())
        return Refuse(m_day, "не указан день");
    const int lastDay = QDate(kLeapYear, Month(), 1).daysInMonth();
    if (!m_day->Value() || Day() > lastDay)
        return Refuse(m_day, QString("день должен быть от 1 до %1").arg(lastDay));
    return true;
}

CEnter_NumberShiftDialog::CEnter_NumberShiftDialog(QWidget* parent, int groupId, int shift, const QString& region)
    : FormDialog(parent, "numberShift", "Ввод смещения"), m_groupId(new NumberField("groupId", 0, kLastGroupId)),
      m_shift(new NumberField("shift", 0, kLargestShift)), m_region(MakeEdit("region", kRegionLength, region))
{
    m_groupId->SetValue(groupId);
    m_shift->SetValue(shift);
    m_region->setFixedWidth(m_shift->maximumWidth());
    Add(FormRows(
        {{"ID группы в модеме", m_groupId}, {"Смещение физ.номера объекта", m_shift}, {"Имя района", m_region}}));
    AddOkCancel(kApply, kCancel);
}

bool CEnter_NumberShiftDialog::Apply()
{
    if (GroupId() == 0)
        return Refuse(m_groupId, "не указан ID группы");
    for (const auto& [field, largest] : {std::pair(m_groupId, kLastGroupId), std::pair(m_shift, kLargestShift)}) {
        if (!field->text().isEmpty() && !field->Value())
            return Refuse(field, QString("число должно быть от 0 до %1").arg(largest));
    }
    return true;
}

CEnterEditDialog::CEnterEditDialog(QWidget* parent, const QRect& screenRect, const QFont& font,
                                   const QColor& background, QLineEdit* edit)
    : QDialog(parent, Qt::Dialog | Qt::FramelessWindowHint), m_edit(edit)
{
    setObjectName("inPlaceEdit");
    setGeometry(screenRect);
    m_edit->setParent(this);
    m_edit->resize(screenRect.size());
    m_edit->setFrame(false);
    m_edit->setFont(font);
    QPalette colors = m_edit->palette();
    colors.setColor(QPalette::Base, background);
    m_edit->setPalette(colors);
    connect(m_edit, &QLineEdit::returnPressed, this, &QDialog::accept);
}

void CEnterEditDialog::SetText(const QString& text)
{
    m_edit->setText(text);
    m_edit->selectAll();
}

CGetStringDialog::CGetStringDialog(QWidget* parent, const QString& text, const QString& caption, int maxLength,
                                   Mode mode)
    : FormDialog(parent, "getString", caption)
{
    if (mode == Mode::MultiLine) {
        m_lines = MakeTextBox("text", maxLength);
        m_lines->setPlainText(text);
        Add(m_lines, 1);
        resize(kTextDialogWidth, kMultiLineHeight);
    } else {
        m_line = mode == Mode::Masked ? MakePasswordEdit("text", maxLength) : MakeEdit("text", maxLength);
        m_line->setText(text);
        Add(m_line);
    }
    setMinimumWidth(kTextDialogWidth);
    AddOkCancel("Сохранить");
}

QString CGetStringDialog::Text() const
{
    return m_line ? m_line->text() : m_lines->toPlainText().replace('\n', "\r\n");
}

std::optional<QString> AskString(QWidget* parent, const QString& text, const QString& caption, int maxLength,
                                 CGetStringDialog::Mode mode)
{
    CGetStringDialog dialog(parent, text, caption, maxLength, mode);
    return dialog.Run() ? std::optional(dialog.Text()) : std::nullopt;
}
