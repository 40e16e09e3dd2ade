#pragma once

#include "station/core/codec/vector_crc_print.h"

#include <QByteArray>

#include <optional>
#include <set>

class CZV3ObjectsList;
class s_ObjGroupsTable;
struct s_ObjAddr;

// Only the server runs the objects' timers. A client reports the fingerprint of its lamps, and when that differs from
// the server's it is sent the state of every object, also of other workstations' groups: it sounds the siren for them,
// and can show them. Only the red lamp of a waiting alarm does not travel: each workstation has it from its own
// journal.

constexpr int kLampSyncItemSize = 18;

using LampSyncFingerprint = s_VectorCrcPrint;

/// The list that the server sends to a client; empty when `client` is not a client's number.
QByteArray m_a_ConditionsNP_lampsyncro_bin_MakeObjectsList(const CZV3ObjectsList& objects,
                                                           const s_ObjGroupsTable& groups, quint8 client);
/// Made on both sides. Nothing when `client` is not a client's number.
std::optional<LampSyncFingerprint> m_a_ConditionsNP_lampsyncro_bin_Make_CRC_list(const CZV3ObjectsList& objects,
                                                                                 const s_ObjGroupsTable& groups,
                                                                                 quint8 client);

/// Applies a received list, except to the objects that are `newerHere`; the caller repaints. False, with nothing
/// changed, on the server and for a broken list.
bool m_a_ConditionsNP_lampsyncro_bin_ParseObjectsListAndSetToLamps(CZV3ObjectsList& objects, quint8 workstation,
                                                                   const QByteArray& list,
                                                                   const std::set<s_ObjAddr>& newerHere = {});
/// The same for the list as it comes over the network.
bool ApplyPackedLampStates(CZV3ObjectsList& objects, quint8 workstation, const QByteArray& packed,
                           const std::set<s_ObjAddr>& newerHere);
/// On a client, forgets what the server has sent of one object or of all, so that it is sent again.
void m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug(CZV3ObjectsList& objects, quint8 workstation, s_ObjAddr key);
void m_a_ConditionsNP_lampsyncro_ClearLampVisualForDebug__for_all(CZV3ObjectsList& objects, quint8 workstation);
