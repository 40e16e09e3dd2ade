#include "station/editors/notifications/send_way_lists.h"

#include "station/editors/notifications/send_way_dialog.h"
#include "station/widgets/prompts.h"

#include <QListWidget>

namespace {

const s_SendWay* WayOfItem(const s_SendWaysSetts& list, const QListWidgetItem* item)
{
    return item ? m_a_SendWays_FindByGuid(list, item->data(Qt::UserRole).toUuid()) : nullptr;
}

/// A copy: a reload may change the list while a dialog is open.
std::optional<s_SendWay> SelectedUserWay(const s_SendWaysSetts& list, const QListWidget* box)
{
    const s_SendWay* way = m_a_SendWays_GetWayOfListSelection(list, box);
    return way && way->IsUserWay() ? std::optional(*way) : std::nullopt;
}

} // namespace

void m_a_SendWays_FillCombo(const s_SendWaysSetts& list, QComboBox* combo, const SendWayChoice& choice)
{
    std::vector<const s_SendWay*> offered;
    if (choice.withUserWays)
        offered = UserWaysInDisplayOrder(list);
    const s_SendWay* byAddress =
        m_a_SendWays_FindByGuid(list, m_a_SendWays_GetGuidOfDefaultWay(list, e_defaultness_byAddress));
    if (choice.withByAddress && byAddress)
        offered.insert(offered.begin(), byAddress);

    combo->clear();
    combo->addItem(s_SendWay().GetDisplayName(), QUuid());
    for (const s_SendWay* way : offered)
        combo->addItem(SendWayListText(list, *way), way->m_GUID);
    combo->setCurrentIndex(combo->findData(choice.selected));
}

QUuid m_a_SendWays_GetGuidOfComboSelection(const s_SendWaysSetts& list, const QComboBox* combo)
{
    return m_a_SendWays_GetGuidOfComboItem(list, combo, combo->currentIndex());
}

QUuid m_a_SendWays_GetGuidOfComboItem(const s_SendWaysSetts& list, const QComboBox* combo, int index)
{
    const QUuid guid = combo->itemData(index).toUuid();
    return list.contains(guid) ? guid : QUuid();
}

void m_a_SendWays_FillListBox(const s_SendWaysSetts& list, QListWidget* box, const QUuid& selected)
{
    box->clear();
    for (const s_SendWay* way : UserWaysInDisplayOrder(list)) {
        auto* item = new QListWidgetItem(SendWayListText(list, *way), box);
        item->setData(Qt::UserRole, way->m_GUID);
        if (way->m_GUID == selected)
            box->setCurrentItem(item);
    }
}

const s_SendWay* m_a_SendWays_GetWayOfListSelection(const s_SendWaysSetts& list, const QListWidget* box)
{
    return WayOfItem(list, box->selectedItems().value(0));
}

const s_SendWay* m_a_SendWays_GetWayOfListItem(const s_SendWaysSetts& list, const QListWidget* box, int row)
{
    return WayOfItem(list, box->item(row));
}

QUuid m_a_SendWays_EditSelectedUserWay(s_SendWaysSetts& list, QListWidget* box, Notifier& notifier)
{
    const auto way = SelectedUserWay(list, box);
    if (!way)
        return {};
    CSmsOrMailWay_Dialog editor(box->window(), *way, notifier);
    if (!editor.Run())
        return {};
    list[way->m_GUID] = editor.Way();
    return way->m_GUID;
}

bool m_a_SendWays_DeleteSelectedUserWay(s_SendWaysSetts& list, QListWidget* box, const QString& consequences)
{
    const auto way = SelectedUserWay(list, box);
    if (!way)
        return false;
    const QString question = "Действительно хотите удалить способ '" + way->GetDisplayName() + "' ?" + consequences;
    if (!AskYesNo(box->window(), question, "Удаление"))
        return false;
    delete box->selectedItems().value(0);
    list.erase(way->m_GUID);
    return true;
}

QUuid m_a_SendWays_AssignListSelectionToDefault(s_SendWaysSetts& list, const QListWidget* box,
                                                DefaultAssignment assignment)
{
    const auto way = SelectedUserWay(list, box);
    if (!way)
        return {};
    AssignWayToDefault(list, way->m_GUID, assignment);
    return way->m_GUID;
}
