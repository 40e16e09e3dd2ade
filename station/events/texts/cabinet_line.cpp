#include "common/text/format_text.h"
#include "station/core/json.h"
#include "station/core/records/net_mess.h"
#include "station/events/decoder/message_texts.h"
#include "station/events/journal/insert_record.h"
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
    json["DMESSAGE_UTC"] = JsonString(TimeKeyToSystemTime(row.timeUtc).toString("yyyy-MM-dd hh:mm:ss,"));
    if (row.deviceTimeUtc != 0) {
        json["TIME_DEV_UTC"] = JsonString(QString::number(row.deviceTimeUtc));
        PutUnlessZero(json, "TIME_DEV_WAS_NULL", row.deviceTimeWasNull);
        PutUnlessZero(json, "TIME_DEV_WAS_OLD", row.deviceTimeWasOld);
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
    source["d"] = row.region;
    source["n"] = row.realNumber;
    source["gr"] = row.regionGroup;
    source["p"] = row.newCoding ? 0 : row.address.RAZDEL;
    json["NEW_CODING"] = row.newCoding ? 1 : 0;
}

void PutChannels(Json::Value& json, const JournalInsert& row)
{
    json["CANALNUMBERPRI"] = row.channelPri;
    json["CANALNUMBERPER"] = row.channelPer;
    json["GSM_SIG_LVL"] = row.gsmLevel;
    if (row.repeaterLevel != 0 || row.panelLevel != 0) {
        json["SIG_LVL_RET"] = row.repeaterLevel;
        json["SIG_LVL_RSV"] = row.panelLevel;
    }
    const LinkBlock link{row.channelPri, row.channelPer, row.repeaterLevel, row.panelLevel, row.gsmLevel};
    const s_ChannelTexts channels = m_a_MessChannelCodes(row.channelPri, row.channelPer);
    json["TXT_LVL_CPRI_CPER"] = JsonString(RouteCodeText(link) + ',' + channels.primary + ',' + channels.transmit);
}

void PutEvent(Json::Value& json, const JournalInsert& row, const CEventCodeDict& signalTable)
{
    json["MESS_TYPE"] = row.code;
    json["DATAWORD"] = row.dataWord;
    PutUnlessZero(json, "NEEDQUIT", row.quitReason);
    PutUnlessZero(json, "USERID", row.user);
    PutUnlessZero(json, "TAGPOINTID32", row.contactId);
    if (row.busSubAddress) {
        json["BISLEVEL_FORRD"] = 1;
        json["BYLEVEL__FORRD"] = *row.busSubAddress;
    }
    json["COLOR_RGB"] = JsonString(
        FormatText("0x00%02X%02X%02X", row.colorRgb & 0xFF, row.colorRgb >> 8 & 0xFF, row.colorRgb >> 16 & 0xFF));
    if (row.status)
        json["STATUS"] = StatusJson(*row.status);
    if (row.code == kMessProcessorReset && row.cpuReset)
        json["TXT_CPU_INFO"] = JsonString(CpuResetText(*row.cpuReset));
    if (row.code == kMessContactId)
        json["C_ID_TEXT"] = JsonString(
            ContactIdEventText(signalTable, row.deviceType, row.contactId, row.dataWord, EventTextForm::Compact).text);
}

} // namespace

QByteArray JournalInsert::ToJsonLine(const CEventCodeDict& signalTable) const
{
    Json::Value document;
    Json::Value& json = document["ZV3+"];
    PutTimesAndIds(json, *this);
    if (kind == kMessKindDevice) {
        PutSource(json, *this);
        PutChannels(json, *this);
        PutEvent(json, *this, signalTable);
    } else if (kind == kMessKindAcknowledgement) {
        json["NUATYPE"] = "Q";
    }
    return WriteJson(document, JsonLayout::Compact, JsonEncoding::Utf8);
}
