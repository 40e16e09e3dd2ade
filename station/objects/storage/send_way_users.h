#pragma once

#include "common/obj_addr.h"
#include "station/core/records/send_way.h"

#include <QStringList>

#include <vector>

class CZV3ObjectsList;
class Database;

/// Whose notifications would end with a send way.
struct SendWayUsers {
    std::vector<s_ObjAddr> objects; ///< Whose recipients or emergency SMS use it.
    QStringList rules;              ///< The names of the rules that stand for it.

    bool IsEmpty() const { return objects.empty() && rules.isEmpty(); }
    /// All rules and the first objects.
    QString Text(const CZV3ObjectsList& allObjects) const;
};

SendWayUsers FindSendWayUsers(const CZV3ObjectsList& objects, const s_SendWaysSetts& ways, const QUuid& way);

/// Has the objects in the database use `to` wherever they use `from`. Throws DatabaseError.
void ReplaceSendWayOfObjects(Database& db, const QUuid& from, const QUuid& to);
