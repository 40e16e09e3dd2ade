#include "station/editors/settings/page_controls.h"

#include "station/core/rights/workstation_number.h"
#include "station/core/rights/workstation_record.h"
#include "station/widgets/prompts.h"

namespace {

/// No keyboard has it, so it cannot be mistaken for a character typed.
constexpr QChar kPlaceholder(0xE000);
constexpr int kPlaceholderLength = 8;

} // namespace

void WsNum_FillChoiceList(QComboBox* list)
{
    list->clear();
    for (quint8 number = kServerWorkstation; number <= kLastWorkstation; ++number)
        list->addItem(WsNum_ChoiceText(number));
}

quint8 WsNum_GetChoice(const QComboBox* list)
{
    return quint8(list->currentIndex() + 1);
}

void WsNum_SetChoice(QComboBox* list, int number)
{
    list->setCurrentIndex(number >= 1 && number <= list->count() ? number - 1 : 0);
}

std::optional<int> ChoosePortFromMenu(QWidget* parent, const QStringList& ports)
{
    std::vector<PopupItem> items{{.text = "Выбор порта", .enabled = false}, {}};
    for (int index = 0; index < ports.size(); ++index)
        items.push_back({ports[index], index});
    items.insert(items.end(), {{}, {"Отмена (Esc)"}});
    return ChooseFromPopup(parent, items);
}

std::optional<int> CurrentRowKey(const CGridEditVyx& grid)
{
    const int row = grid.GetCurRow();
    return grid.IsCellValid(row, 0) ? std::optional(int(grid.GetCellInt(row, 0))) : std::nullopt;
}

void ShowRowOfKey(CGridEditVyx& grid, int key)
{
    int row = grid.GetRowCount() - 1;
    while (row > 0 && grid.GetCellInt(row, 0) != key)
        --row;
    grid.ShowRow(std::max(row, 0));
}

PasswordField::PasswordField(const QString& name, std::function<QString(const QString&)> normalize)
{
    setObjectName(name);
    setEchoMode(Password);
    connect(this, &QLineEdit::textEdited, this, [this, normalize = std::move(normalize)](const QString& edited) {
        m_touched = true;
        if (const QString typed = normalize(QString(edited).remove(kPlaceholder)); typed != edited)
            setText(typed);
    });
}

void PasswordField::ShowStored(bool hasPassword)
{
    setEchoMode(Password);
    setText(QString(hasPassword ? kPlaceholderLength : 0, kPlaceholder));
    m_touched = false;
}

std::optional<QString> PasswordField::Typed() const
{
    return m_touched ? std::optional(text()) : std::nullopt;
}

PasswordField* MakeWorkstationPasswordField(const QString& name)
{
    return new PasswordField(
        name, [](const QString& typed) { return NormalizeWorkstationText(typed, kWorkstationPasswordLength); });
}
