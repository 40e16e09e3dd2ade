#include "station/editors/lists/list_editor.h"

#include "station/objects/reference_data.h"
#include "station/widgets/prompts.h"

#include <QHeaderView>
#include <QMenuBar>

namespace {

constexpr int kCaptionPadding = 16;
/// The margins, the row header and the scroll bar.
constexpr int kFrameWidth = 70;
constexpr int kWindowHeight = 520;

} // namespace

ListEditorDialog::ListEditorDialog(QWidget* parent, const ReferenceData& data, const QString& name,
                                   const QString& title, const std::vector<GridColumn>& columns)
    : FormDialog(parent, name, title), m_data(data), m_grid(MakeGrid("grid", columns))
{
    IgnoreEnter();
    IgnoreEscape();
    const QFontMetrics header = m_grid->horizontalHeader()->fontMetrics();
    for (int column = 0; column < int(columns.size()); ++column) {
        const auto& [caption, width] = columns[column];
        m_grid->setColumnWidth(column, std::max(width, header.horizontalAdvance(caption) + kCaptionPadding));
    }
    m_grid->On(GridEvent::LeftDoubleClick, [this] { EditEntry(); });
}

int ListEditorDialog::exec()
{
    return m_available ? FormDialog::exec() : Rejected;
}

void ListEditorDialog::AddEntryCommands(const QString& newCaption, const QString& editCaption,
                                        const QString& deleteCaption)
{
    AddCommand(MenuBar(), "new", newCaption, [this] { NewEntry(); });
    AddCommand(MenuBar(), "edit", editCaption, [this] { EditEntry(); });
    AddCommand(MenuBar(), "delete", deleteCaption, [this] { DeleteEntry(); });
}

void ListEditorDialog::AddClosingCommands(const QString& help)
{
    AddCommand(MenuBar(), "help", "Помощь", [this, help] { ShowInfo(this, help); })->setEnabled(!help.isEmpty());
    AddCommand(MenuBar(), "close", "Закрыть", [this] { reject(); });
}

void ListEditorDialog::FitToColumns(int otherWidth)
{
    resize(m_grid->horizontalHeader()->length() + kFrameWidth + otherWidth, kWindowHeight);
}

void ListEditorDialog::ResetRows(int rows)
{
    m_grid->ResetRows(rows);
    if (rows > 0 && m_grid->GetCurRow() >= rows)
        m_grid->SetCurRow(rows - 1);
}

void ListEditorDialog::SetMessageColor(int row, int column, quint8 colorIndex)
{
    if (const auto color = m_data.m_a_Colors.find(colorIndex); color != m_data.m_a_Colors.end())
        m_grid->SetCellTextColor(row, column, color->second.COLOR_CODE);
}

void ListEditorDialog::SetAcknowledgeMark(int row, int column, bool needed)
{
    m_grid->SetCellBkColor(row, column, needed ? RgbValue(255, 0, 0) : RgbValue(255, 255, 255));
}

bool ListEditorDialog::ConfirmDeletion()
{
    return AskYesNo(this, "Действительно хотите удалить?");
}

void ListEditorDialog::ReportFull()
{
    ShowInfo(this, "Таблица переполнена");
}
