/*
 * Exercises the link between receiver and station in three ways: a byte stream is split into
 * frames and joined payloads, an alarm is sealed, opened and decoded, and a table is read and
 * compared with headers. The stream must give the same payloads whether it arrives whole or in
 * pieces.
 */
#include "common/link_envelope.h"

#include "common/alarm_json.h"
#include "common/default_keys.h"
#include "common/text/json_fields.h"
#include "receiver/links/piece_joiner.h"
#include "receiver/transport/objects_registry.h"
#include "station/events/decoder/decoded_message.h"
#include "tests/fuzz/fuzz_target.h"
#include "tests/fuzz/station_texts.h"
#include "tests/support/station/alarm_records.h"

namespace {

enum class Way { Stream, Alarm, Table, Count };

/// Small, so that frames above the limit are among the inputs.
constexpr int kMaxFrameSize = 1024;

QByteArrayList Payloads(const QByteArrayList& reads)
{
    // Both objects serve all the reads, because a frame may be cut between reads and a series
    // spans several frames. They are new for each call, so the two runs that Fuzz compares start
    // equal.
    LinkFrameReader reader(kMaxFrameSize);
    PieceJoiner joiner;
    QByteArrayList payloads;
    for (const QByteArray& read : reads) {
        reader.Append(read);
        // Each frame adds two entries, its payload and the joined result or an empty one. The
        // comparison thus also covers the frame at which a series became complete.
        while (const auto frame = reader.ExtractLinkFrame(kDefaultLinkKey))
            payloads << frame->payload << joiner.Add(*frame).value_or("");
    }
    return payloads;
}

void ReadAlarm(const QByteArray& json)
{
    const QByteArray frame =
        EncodeLinkJson(json, {LinkDirection::ToStation, LinkPayload::AlarmMessage}, kDefaultLinkKey);
    if (frame.isEmpty())
        return;
    // The frame has one delimiting byte at each end, which is taken off before decoding.
    const auto opened = DecodeLinkJson(frame.mid(1).chopped(1), kDefaultLinkKey);
    Require(opened && opened->payload == json);

    const s_decoded_six_bytes record = FromJsonText(json, OnMistyped::ResetBlock);
    record.ToImage();
    ShowMessage(DecodeAlarmRecord(record));
}

void ReadTable(const QByteArray& json)
{
    const QVariant table = ParseJsonVariant(json);
    s_objects_hash objects;
    objects.ReadObjectsTable(table);
    objects.Snapshot();
    // One JSON text serves as both tables, so an input can hold objects together with headers that
    // disagree with them.
    objects.CheckAgainstHeaders(s_headers_table::FromVariant(table));
}

} // namespace

QByteArrayList Seeds()
{
    const QByteArray table = R"({"headers_list":{"0x28":2,"0x26T":1},"m_table_count_curr":3,"m_table_count_max":9})";
    const s_encode_info_header header{LinkDirection::ToReceiver, LinkPayload::HeadersTable, 123456, s_MessSourceId{}};
    QByteArray series;
    for (const QByteArray& frame : EncodeLinkSeries(table, header, kDefaultLinkKey, 1, 48))
        series += frame;

    QByteArrayList seeds{Seed(Way::Stream, series), Seed(Way::Table, table),
                         Seed(Way::Table, R"({"objects_list":[{"n":{"n":12,"p":3},"i":{"TS":1,"RA":1,"HD":40}}]})")};
    for (const quint16 code : {6, 80, 112, 117})
        seeds << Seed(Way::Alarm, ToJsonText(AlarmRecord({12, 3}, code, 5, 2), AlarmJsonForm::Full));
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    const auto [way, bytes] = Choice<Way>(input);
    if (way == Way::Stream)
        Require(Payloads({bytes}) == Payloads(CutIntoReads(bytes)));
    else if (way == Way::Alarm)
        ReadAlarm(bytes);
    else
        ReadTable(bytes);
}
