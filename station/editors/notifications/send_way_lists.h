#pragma once

// Send ways in the list boxes and drop-down lists of dialogs. An entry names its way by GUID, so a way that a reload
// has removed meanwhile reads as none.

#include "station/notify/sendways/user_ways.h"

class Notifier;
class QComboBox;
class QListWidget;

/// What a drop-down list offers after "- Не выбран -", and what it selects.
struct SendWayChoice {
    QUuid selected = {}; ///< Null selects "- Не выбран -"; a way that is not offered selects nothing.
    bool withByAddress = true;
    bool withUserWays = true;
};

void m_a_SendWays_FillCombo(const s_SendWaysSetts& list, QComboBox* combo, const SendWayChoice& choice);
/// Null for "- Не выбран -" and without a selection.
QUuid m_a_SendWays_GetGuidOfComboSelection(const s_SendWaysSetts& list, const QComboBox* combo);
QUuid m_a_SendWays_GetGuidOfComboItem(const s_SendWaysSetts& list, const QComboBox* combo, int index);

/// Lists the user ways.
void m_a_SendWays_FillListBox(const s_SendWaysSetts& list, QListWidget* box, const QUuid& selected = {});
const s_SendWay* m_a_SendWays_GetWayOfListSelection(const s_SendWaysSetts& list, const QListWidget* box);
const s_SendWay* m_a_SendWays_GetWayOfListItem(const s_SendWaysSetts& list, const QListWidget* box, int row);

// These change `list` only: the caller saves it and fills the box again.

/// Runs the editor, which sends its test messages through `notifier`. The way's GUID after OK, else null.
QUuid m_a_SendWays_EditSelectedUserWay(s_SendWaysSetts& list, QListWidget* box, Notifier& notifier);
/// Asks first, naming the `consequences`. True when the way was deleted.
bool m_a_SendWays_DeleteSelectedUserWay(s_SendWaysSetts& list, QListWidget* box, const QString& consequences = {});
/// The selected way's GUID, null without a selection.
QUuid m_a_SendWays_AssignListSelectionToDefault(s_SendWaysSetts& list, const QListWidget* box,
                                                DefaultAssignment assignment);
