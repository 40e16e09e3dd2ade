#include "station/objects/storage/send_way_users.h"

#include "station/core/guid.h"
#include "station/database/connection.h"
#include "station/objects/objects_list.h"
#include "station/objects/reload/change_list.h"

namespace {

constexpr std::pair<const char*, const char*> kWayColumns[] = {
    {"OBJZ_FEEDBACK", "FBCK_SMSMAILWAYGUID_1"}, {"OBJZ_FEEDBACK", "FBCK_SMSMAILWAYGUID_2"},
    {"OBJZ_FEEDBACK", "FBCK_SMSMAILWAYGUID_3"}, {"OBJZ_FEEDBACK", "FBCK_SMSMAILWAYGUID_4"},
    {"OBJZ_SMSR5T", "SMSR5T_SENDWAY"},
};

bool Uses(const CObjectCondition& object, const QUuid& way)
{
    if (object.SMSR5T_ON && object.SMSR5T_SENDWAY == way)
        return true;
    const s_ObjFeedbackProps& props = object.m_FeedBackProps;
    for (int index = 0; index < kRecipientCount; ++index) {
        if (props.Has(kFbckNotificationsOn) && props.Has(s_ObjFeedbackProps::RecipientFlag(index)) &&
            props.recipients[index].wayGuid == way)
            return true;
    }
    return false;
}

} // namespace

QString NamesOfSendWayUsers(const CZV3ObjectsList& objects, const s_SendWaysSetts& ways, const QUuid& way)
{
    constexpr int kNamedObjects = 10;
    QStringList users;
    for (const auto& [guid, rule] : ways) {
        if (rule.GetReferentGuid() == way)
            users << rule.GetDisplayName();
    }
    users.sort();
    int count = 0;
    objects.ForEach([&](s_ObjAddr address, const CObjectCondition& object, const s_ObjTimers&) {
        if (Uses(object, way) && ++count <= kNamedObjects)
            users << "объект " + GetDisplayTextForRec(address, object);
    });
    if (count > kNamedObjects)
        users << QString("и ещё объектов: %1").arg(count - kNamedObjects);
    return users.join('\n');
}

void ReplaceSendWayOfObjects(Database& db, const QUuid& from, const QUuid& to)
{
    Transaction transaction(db);
    const TimeKey now = NextChangeTimeInBase(db, WatchedTable::Objects);
    for (const auto& [table, column] : kWayColumns) {
        db.Execute(QString("update OBJECTS O set LASTCHANGETIME_UTC=? where DELETED_MARK=0 and exists"
                           "(select 1 from %1 U where U.NOMER=O.NOMER and U.RAZDEL=O.RAZDEL and U.%2=?)")
                       .arg(table, column),
                   {now, GuidToText(from)});
        db.Execute(QString("update %1 set %2=? where %2=?").arg(table, column), {GuidToText(to), GuidToText(from)});
    }
    transaction.Commit();
}
