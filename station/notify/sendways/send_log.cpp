#include "station/notify/sendways/send_log.h"

#include "station/core/guid.h"
#include "station/core/records/send_way.h"
#include "station/core/time_key.h"
#include "station/database/connection.h"
#include "station/devices/modems/sms_queues.h"
#include "station/events/event_outputs.h"

#include <array>

namespace {

constexpr std::array kControlIntervalMinutes{1, 3, 5, 10, 20, 45, 90, 180, 360, 720, 1440};
constexpr int kTextWidth = 200;
constexpr int kAddressWidth = 12;
constexpr int kAnswerWidth = 100;
constexpr int kQuestionsPerPass = 100;

TimeKey MinutesAfter(TimeKey moment, int minutes)
{
    return SystemTimeToTimeKey(TimeKeyToSystemTime(moment).addSecs(qint64{minutes} * 60));
}

void SetStatus(Database& db, qint64 uid, int status)
{
    db.Execute("update SMSHTTPSERV set STATUS=? where UID=? and STATUS<>?", {status, uid, status});
}

void StoreAcceptance(Database& db, const s_smshttp_result& result)
{
    const Status idStored = TryDatabase([&] {
        db.Execute("update SMSHTTPSERV set ID_IN_SERVICE=? where UID=? and ID_IN_SERVICE is null",
                   {result.idInService, result.uid});
    });
    // A row that was given up takes only a final status: "still on its way" would have it asked about for ever.
    db.Execute("update SMSHTTPSERV set STATUS=? where UID=? and STATUS not in (?, ?)",
               {idStored ? kSendAccepted : kSendGivenUp, result.uid, kSendAccepted, kSendGivenUp});
}

void ClimbLadder(Database& db, const Row& row)
{
    const int used = row.Int("CONTROL_INTERVAL_USED_MINUTES");
    if (const auto next = m_a_SmsHttp_NextControlInterval(used)) {
        db.Execute("update SMSHTTPSERV set CONTROL_INTERVAL_USED_MINUTES=?, NEXTTRYSEND_DATETIME_UTC=? where UID=?",
                   {*next, MinutesAfter(row.Int64("CREATED_DATETIME_UTC"), used), row.Int64("UID")});
    } else {
        SetStatus(db, row.Int64("UID"), kSendGivenUp);
    }
}

} // namespace

std::optional<int> m_a_SmsHttp_NextControlInterval(int minutes)
{
    const auto next = std::ranges::upper_bound(kControlIntervalMinutes, minutes);
    return next == kControlIntervalMinutes.end() ? std::nullopt : std::optional(*next);
}

qint64 m_a_SmsHttpServ_InsertQueueRow(Database& db, const s_SendWay& way, const s_SendQueueItem& item)
{
    const TimeKey now = GetUtcNowTimeKey();
    const int interval = kControlIntervalMinutes.front();
    return db.QueryInt("select UIDRETURNNEW from pr_INS_INTO_SMSHTTPSERV_GET_ID(?,?,?,?,?,?,?,?,?,?)",
                       {kSendWaiting, now, way.m_sms_setts.m_provider, MinutesAfter(now, interval), interval,
                        SqlCut(item.text, kTextWidth), SqlCut(item.recipient, kAddressWidth), GuidToText(way.m_GUID),
                        item.object.NOMER, item.object.RAZDEL});
}

std::vector<s_ObjAddr> ObjectsWithWaitingEmergency(Database& db, std::chrono::milliseconds longestAge)
{
    std::vector<s_ObjAddr> objects;
    // Only an emergency has lines that end so. Its number may have been corrected since, or be an owner's as well.
    db.ForEach("select NOMER, RAZDEL from SMSHTTPSERV where STATUS=? and CREATED_DATETIME_UTC>? "
               "and position(ascii_char(13) in MESSTEXT)>0 order by UID",
               {kSendWaiting, ShiftTimeKey(GetUtcNowTimeKey(), -longestAge)}, [&objects](const Row& row) {
                   objects.push_back({quint16(row.Int("NOMER")), quint8(row.Int("RAZDEL"))});
               });
    return objects;
}

int GiveUpWaitingRows(Database& db)
{
    return db.Execute("update SMSHTTPSERV set STATUS=? where STATUS=?", {kSendNotDelivered, kSendWaiting});
}

void StoreSendResult(Database& db, const s_smshttp_result& result)
{
    Transaction transaction(db);
    if (result.status == kSendAccepted)
        StoreAcceptance(db, result);
    else
        SetStatus(db, result.uid, result.status);
    transaction.Commit();
}

void StoreModemAnswer(Database& db, const s_sms_send_result& result)
{
    if (result.rowId <= 0 || result.answer.isEmpty())
        return;
    db.Execute("update SMSHTTPSERV set DEVICEANSWER=?, STATUS=? where UID=?",
               {SqlCut(result.answer, kAnswerWidth), result.answer == "OK" ? kSendHandedToModem : kSendNotDelivered,
                result.rowId});
}

void ForEachDueStatusQuestion(Database& db, const std::function<bool(const s_SendingMessageContentAndStatus&)>& ask)
{
    // "+ 0" keeps the server to the index of states. That time has passed for nearly all rows, and none ever leaves.
    const Rows due = db.Query("select first(?) UID, SENDWAYGUID, ID_IN_SERVICE, CONTROL_INTERVAL_USED_MINUTES, "
                              "CREATED_DATETIME_UTC from SMSHTTPSERV "
                              "where STATUS=? and NEXTTRYSEND_DATETIME_UTC + 0 < ? and ID_IN_SERVICE is not null",
                              {kQuestionsPerPass, kSendAccepted, GetUtcNowTimeKey()});
    for (const Row& row : due) {
        ClimbLadder(db, row);
        if (!ask({.uid = row.Int64("UID"),
                  .idInService = row.Int64("ID_IN_SERVICE"),
                  .wayGuid = GuidFromText(row.Text("SENDWAYGUID"))}))
            return;
    }
}
