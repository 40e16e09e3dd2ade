#pragma once

#include "station/widgets/form_dialog.h"
#include "station/widgets/grids/grid_edit.h"

#include <map>

class ReferenceData;

/// A dialog with a menu bar and a grid that shows a list, one row per entry. Neither Enter nor Esc closes it.
class ListEditorDialog : public FormDialog {
    Q_OBJECT

public:
    /// Does not open at all for a list that the object does not have.
    int exec() override;

protected:
    ListEditorDialog(QWidget* parent, const ReferenceData& data, const QString& name, const QString& title,
                     const std::vector<GridColumn>& columns);

    virtual void NewEntry() = 0;
    virtual void EditEntry() = 0;
    virtual void DeleteEntry() = 0;

    void SetAvailable(bool available) { m_available = available; }
    void AddEntryCommands(const QString& newCaption = "Новый", const QString& editCaption = "Правка",
                          const QString& deleteCaption = "Удалить");
    /// "Помощь", greyed when there is no text, and "Закрыть".
    void AddClosingCommands(const QString& help = {});
    /// Sizes the window so that all columns show beside `otherWidth` pixels of other controls.
    void FitToColumns(int otherWidth = 0);

    /// Blank rows for refilling; the cursor stays within them.
    void ResetRows(int rows);
    void SetMessageColor(int row, int column, quint8 colorIndex);
    void SetAcknowledgeMark(int row, int column, bool needed);
    bool ConfirmDeletion();
    void ReportFull();

    const ReferenceData& m_data;
    CGridEditVyx* const m_grid;

private:
    bool m_available = true;
};

/// The first unused key from `start` up to 255, or else from `lowest` on.
template <typename Item>
std::optional<quint8> NextFreeKey(const std::map<quint8, Item>& list, int start, int lowest = 0)
{
    for (const int from : {start, lowest}) {
        for (int key = from; key <= std::numeric_limits<quint8>::max(); ++key) {
            if (!list.contains(quint8(key)))
                return quint8(key);
        }
    }
    return std::nullopt;
}

/// Edits, in memory only, one of the lists of the object on a card. `Key` is the entry's key member.
template <typename Item, quint8 Item::*Key>
class ObjectListEditor : public ListEditorDialog {
protected:
    using List = std::map<quint8, Item>;

    ObjectListEditor(QWidget* parent, const ReferenceData& data, List& list, const QString& name, const QString& title,
                     const std::vector<GridColumn>& columns)
        : ListEditorDialog(parent, data, name, title, columns), m_list(list)
    {
        Add(m_grid);
        AddEntryCommands();
        FitToColumns();
    }

    virtual void FillRow(int row, const Item& item) = 0;
    /// Runs the entry dialog, which refuses whatever clashes with the `others`.
    virtual bool EnterItem(Item& item, const List& others) = 0;
    /// What "Новый" starts from; nothing when the list is full.
    virtual std::optional<Item> ProposeItem() const = 0;

    /// The entry under the cursor, or a default one, under the next free key.
    std::optional<Item> CopyUnderFreeKey(int lowestKey) const
    {
        Item item = CurrentItem().value_or(Item{});
        const auto key = NextFreeKey(m_list, std::max<int>(item.*Key, lowestKey), lowestKey);
        if (!key)
            return std::nullopt;
        item.*Key = *key;
        return item;
    }

    void Fill()
    {
        ResetRows(int(m_list.size()));
        int row = 0;
        for (const auto& [key, item] : m_list)
            FillRow(row++, item);
    }

    List& m_list;

private:
    std::optional<Item> CurrentItem() const
    {
        const int row = m_grid->GetCurRow();
        if (row < 0 || row >= int(m_list.size()))
            return std::nullopt;
        return std::next(m_list.begin(), row)->second;
    }

    void Enter(Item item, List others)
    {
        if (!EnterItem(item, others))
            return;
        others[item.*Key] = item;
        m_list = std::move(others);
        Fill();
        m_grid->ShowRow(int(std::distance(m_list.begin(), m_list.find(item.*Key))));
    }

    void NewEntry() override
    {
        if (const auto item = ProposeItem())
            Enter(*item, m_list);
        else
            ReportFull();
    }

    void EditEntry() override
    {
        if (const auto item = CurrentItem()) {
            List others = m_list;
            others.erase((*item).*Key);
            Enter(*item, std::move(others));
        }
    }

    void DeleteEntry() override
    {
        if (const auto item = CurrentItem(); item && ConfirmDeletion()) {
            m_list.erase((*item).*Key);
            Fill();
        }
    }
};
