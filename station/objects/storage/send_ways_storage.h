#pragma once

#include "platform/result.h"
#include "station/core/records/send_way.h"

class Database;
class Row;

/// Stores in what `list` differs from `known`, the ways before the edit, all or nothing. What other workstations have
/// added or changed meanwhile stays. New ways get their M_WEAK_ORDER.
Status m_a_SendWays_SaveToBase(Database& db, s_SendWaysSetts& list, const s_SendWaysSetts& known = {});

/// The way of a live row of SMSWAYS_LIST; nothing for a row that holds none.
std::optional<s_SendWay> ReadSendWayRow(const Row& row);

/// The ways that earlier versions kept in SMSMAILsetts.json, with every rule present. Their passwords cannot be read
/// and must be entered again.
s_SendWaysSetts m_a_SendWays_LoadFromFile();

/// The same, with the ways of the response teams and of the technician taken from the common settings document.
s_SendWaysSetts SendWaysFromOldSettings();
