#include "station/events/journal/insert_record.h"

#include "common/text/format_text.h"
#include "station/core/json.h"
#include "station/core/records/net_mess.h"
#include "station/database/connection.h"
#include "station/events/decoder/message_texts.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/event_codes.h"

namespace {

void PutUnlessZero(Json::Value& json, const char* key, quint32 value)
{
    if (value != 0)
        json[key] = value;
}

Json::Value StatusJson(const ObjectStatusBlock& status)
{
    const auto hex = [](quint32 mask) { return JsonString(FormatText("%X", mask)); };
    const std::pair<const char*, quint32> masks[] = {
        {"EZ", status.ZONE_ENTER_MASK},   {"SZ", status.ZONE_SHUTDOWN_MASK},
        {"FZ", status.ZONE_FIRE_MASK},    {"ABZ", status.ZONE_ALARM_BUTTON_MASK},
        {"PZ", status.ZONE_PASSAGE_MASK}, {"ODS", status.ZONE_ODS_MASK},
        {"BROKENZ", status.ma_BZM},       {"ALARMEDZ", status.ma_AZM},
        {"ZORVANEDZ", status.ma_GZM},     {"SFLAGS", status.statusBits},
    };
    Json::Value json;
    json["BZ"] = hex(status.ZONE_BEING_MASK);
    for (const auto& [key, mask] : masks) {
        if (mask != 0)
            json[key] = hex(mask);
    }
    return json;
}

void PutTimesAndIds(Json::Value& json, const JournalInsert& row)
{
    json["DMESSAGE_UTC"] = JsonString(TimeKeyToSystemTime(row.DMESSAGE_UTC).toString("yyyy-MM-dd hh:mm:ss,"));
    if (row.M_TIME_DEV_UTC != 0) {
        json["TIME_DEV_UTC"] = JsonString(QString::number(row.M_TIME_DEV_UTC));
        PutUnlessZero(json, "TIME_DEV_WAS_NULL", row.M_TIME_DEV_WAS_NULL);
        PutUnlessZero(json, "TIME_DEV_WAS_OLD", row.M_TIME_DEV_WAS_OLD);
    }
    if (!row.operatorIdText.isEmpty())
        json["OPER_ID"] = JsonString(row.operatorIdText);
    if (!row.rowIdText.isEmpty())
        json["ZORVAN_UID"] = JsonString(row.rowIdText);
}

void PutSource(Json::Value& json, const JournalInsert& row)
{
    if (row.address.NOMER != 0 && row.address.RAZDEL != 0) {
        json["NOMER"] = row.address.NOMER;
        json["DISTRICT"] = row.address.RAZDEL;
    }
    Json::Value& source = json["uniqnum"];
    source["d"] = row.GR_ID__REGION____;
    source["n"] = row.GR_ID__REAL_NOMER;
    source["gr"] = row.GR_ID__REGGROUPID;
    source["p"] = row.NEW_COD_X77_MESS != 0 ? 0 : row.address.RAZDEL;
    json["NEW_CODING"] = row.NEW_COD_X77_MESS == kNewCodingMark ? 1 : 0;
}

void PutChannels(Json::Value& json, const JournalInsert& row)
{
    json["CANALNUMBERPRI"] = row.CANAL_NUMBER;
    json["CANALNUMBERPER"] = row.CANALNUMBER_PER;
    json["GSM_SIG_LVL"] = row.GSM_SIG_LVL;
    if (row.repeaterLevel != 0 || row.panelLevel != 0) {
        json["SIG_LVL_RET"] = row.repeaterLevel;
        json["SIG_LVL_RSV"] = row.panelLevel;
    }
    const LinkBlock link{row.CANAL_NUMBER, row.CANALNUMBER_PER, row.repeaterLevel, row.panelLevel, row.GSM_SIG_LVL};
    const s_ChannelTexts channels = m_a_MessChannelCodes(row.CANAL_NUMBER, row.CANALNUMBER_PER);
    json["TXT_LVL_CPRI_CPER"] = JsonString(RouteCodeText(link) + ',' + channels.primary + ',' + channels.transmit);
}

void PutEvent(Json::Value& json, const JournalInsert& row, const CEventCodeDict& signalTable)
{
    json["MESS_TYPE"] = row.MESS_TYPE;
    json["DATAWORD"] = row.DATAWORD;
    PutUnlessZero(json, "NEEDQUIT", row.QUIT_REASON);
    PutUnlessZero(json, "USERID", row.USERID);
    PutUnlessZero(json, "TAGPOINTID32", row.TAGPOINTID32);
    if (row.BISLEVEL_FORRD) {
        json["BISLEVEL_FORRD"] = 1;
        json["BYLEVEL__FORRD"] = row.BYLEVEL__FORRD;
    }
    json["COLOR_RGB"] = JsonString(
        FormatText("0x00%02X%02X%02X", row.colorRgb & 0xFF, row.colorRgb >> 8 & 0xFF, row.colorRgb >> 16 & 0xFF));
    if (row.status)
        json["STATUS"] = StatusJson(*row.status);
    if (row.MESS_TYPE == kMessProcessorReset && row.cpuReset)
        json["TXT_CPU_INFO"] = JsonString(CpuResetText(*row.cpuReset));
    if (row.MESS_TYPE == kMessContactId)
        json["C_ID_TEXT"] =
            JsonString(ContactIdEventText(signalTable, row.deviceType, row.TAGPOINTID32, row.DATAWORD).text);
}

} // namespace

qint64 JournalInsert::InsertIntoMessLog(Database& db) const
{
    // The procedure stamps DMESSAGE itself.
    const SqlParams values = {std::nullopt,
                              DMESSAGE_UTC,
                              M_TIME_DEV_UTC,
                              M_TIME_DEV_WAS_NULL,
                              M_TIME_DEV_WAS_OLD,
                              CREATED_BY_IP_RECEIVER,
                              address.NOMER,
                              address.RAZDEL,
                              static_cast<qint16>(MESS_TYPE),
                              QUIT_REASON,
                              COLOR,
                              int{NUA_TYPE},
                              NEW_COD_X77_MESS,
                              FIREMON_IS_FOR,
                              FIREMON_IS_SENT,
                              FIREMON_STATUS,
                              FIREMON_ALARM,
                              DATAWORD,
                              CANAL_NUMBER,
                              CANALNUMBER_PER,
                              GSM_SIG_LVL,
                              SqlCut(POWER_LEVEL, 2),
                              MESS_COMMENT.isEmpty() ? SqlValue() : SqlCut(MESS_COMMENT, kMessCommentLength),
                              USERID,
                              static_cast<qint16>(OPERID),
                              F_18_ZORVANEDNOW,
                              SqlMask(TAGPOINTID32),
                              BISLEVEL_FORRD,
                              BYLEVEL__FORRD,
                              static_cast<qint16>(GBR_NUM_ZN),
                              SqlMask(GR_ID__REAL_NOMER),
                              SqlMask(GR_ID__REGION____),
                              SqlMask(GR_ID__REGGROUPID),
                              TYPEFOR_CLIENTFILTER};
    static const QString sql =
        QString("select MESSAGE_ID_RETURNNEW from pr_INS_INTO_MESSLOG_GET_ID (%1)").arg(SqlPlaceholders(values.size()));
    return db.QueryInt(sql, values);
}

QByteArray JournalInsert::ToJsonLine(const CEventCodeDict& signalTable) const
{
    Json::Value document;
    Json::Value& json = document["ZV3+"];
    PutTimesAndIds(json, *this);
    if (NUA_TYPE == kMessKindDevice) {
        PutSource(json, *this);
        PutChannels(json, *this);
        PutEvent(json, *this, signalTable);
    } else if (NUA_TYPE == kMessKindAcknowledgement) {
        json["NUATYPE"] = "Q";
    }
    return WriteJson(document, JsonLayout::Compact, JsonEncoding::Utf8);
}
