#pragma once

#include "station/core/records/send_way.h"

#include <vector>

/// By M_WEAK_ORDER, then by GUID.
std::vector<const s_SendWay*> UserWaysInDisplayOrder(const s_SendWaysSetts& list);

/// The way's name with its type and whether it is switched off or a default.
QString SendWayListText(const s_SendWaysSetts& list, const s_SendWay& way);

/// Adds a way with a name of its own and no type yet. The null GUID when the list is full.
QUuid m_a_SendWays_AddUserWay(s_SendWaysSetts& list);

/// The way that a rule stands for, also when it is switched off. Null when that way is gone.
QUuid ReferentOfRule(const s_SendWaysSetts& list, e_defaultness kind);
void SetReferentOfRule(s_SendWaysSetts& list, e_defaultness kind, const QUuid& referent);

/// What can take over from a way that is to be deleted: another of its type, the default if possible, and one that
/// works unless that way does not either. Null when there is none.
QUuid SuccessorOfWay(const s_SendWaysSetts& list, const s_SendWay& way);
/// Deletes a way. The rules that stand for it then stand for `successor`.
void ReplaceUserWay(s_SendWaysSetts& list, const QUuid& way, const QUuid& successor);

enum class DefaultAssignment { ForSms = 2, ForMail = 3, Clear = -100 };

/// Makes a user way the default for SMS or for mail, if it is of that type, or takes both roles from it.
void AssignWayToDefault(s_SendWaysSetts& list, const QUuid& guid, DefaultAssignment assignment);
