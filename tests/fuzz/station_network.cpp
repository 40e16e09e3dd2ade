#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "platform/time/clock.h"
#include "station/core/records/net_mess.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/network/workstations/files/file_inbox.h"
#include "station/network/workstations/net_packet.h"
#include "tests/fuzz/fuzz_target.h"
#include "tests/fuzz/station_texts.h"
#include "tests/support/station/alarm_records.h"

namespace {

enum class Way { Stream, Sealed, Record, MessageImage, Pieces, Count };

constexpr quint8 kClient = 2;
constexpr s_native_conn_key kConnection = 1;
constexpr char kPieceSeparator = '\x1E';
const s_netmsg_file_ask kRequest{QUuid(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11), e_filename_index_object_picture};

std::vector<s_netpacket> Packets(const QByteArrayList& reads)
{
    NetPacketReader reader;
    std::vector<s_netpacket> packets;
    for (const QByteArray& read : reads) {
        reader.Append(read);
        while (const auto packet = reader.Next({}))
            packets.push_back(*packet);
    }
    return packets;
}

/// The records with which workstations talk.
template <typename... Record>
struct Records {
    static QByteArrayList Texts() { return {s_netmsg_ToText(Record{})...}; }
    static void Read(const Json::Value& document) { (s_netmsg_FromJson<Record>(document), ...); }
};
using NetRecords = Records<s_netmsg_ws_account, s_netmsg_base_path_answer, s_netmsg_file_ask, s_netmsg_obx_command,
                           s_netmsg_np_command, s_netmsg_answer, s_netmsg_base_digest, s_netmsg_picture_info,
                           s_netmsg_picture_answer, s_netmsg_new_picture>;

void ReadRecord(const QByteArray& text)
{
    NetRecords::Read(ReadJson(text).value_or(Json::Value()));
    s_netmsg_MessFromPacket({e_netcmd_mess, kClient, text});
    if (const auto time = s_netmsg_ServerTimeFromText(text))
        s_netmsg_ClockDifference(*time);
}

void ReadMessageImage(const QByteArray& bytes)
{
    const auto message = s_NetMess::FromImage(bytes.leftJustified(s_NetMess::kImageSize, 0, true));
    Require(message.has_value());
    s_netmsg_MessFromPacket({e_netcmd_mess, kClient, s_netmsg_MessToText(*message)});
    ShowMessage(DecodeAlarmRecord(message->body.m_Alarm));
}

/// Each piece is the text of its record, a NUL and its bytes; the length before the text is added here.
void ReadPieces(const QByteArray& bytes)
{
    FileInbox inbox;
    inbox.Expect(kConnection, kRequest);
    for (QByteArray piece : bytes.split(kPieceSeparator)) {
        if (const int length = piece.indexOf('\0'); length >= 0)
            piece = ByteWriter().U32(length).Bytes(piece.remove(length, 1)).Data();
        if (const auto unpacked = s_netmsg_UnpackPiece(piece))
            inbox.StorePiece(kConnection, *unpacked, true);
        if (const auto state = inbox.State(kConnection, kRequest))
            Require(state->percent >= 0 && state->percent <= 100);
    }
    for (const auto& file :
         {inbox.s_netmsg_TakeReceivedFile(kConnection, kRequest.m_fileindex), inbox.TakePushedFile()}) {
        if (file)
            file->Content();
    }
}

QByteArray PiecesOf(const s_netmsg_file_ask& request)
{
    s_file_send_state file({kConnection, request, "a small picture"});
    QByteArray pieces;
    while (const auto piece = file.Next())
        pieces += s_netmsg_ToText(piece->record) + '\0' + piece->bytes + kPieceSeparator;
    return pieces;
}

} // namespace

QByteArrayList Seeds()
{
    s_NetMess message;
    message.Init(kMessKindDevice, kClient);
    message.body.m_byFlags = kMessFlagHasAlarm;
    message.body.m_Alarm = AlarmRecord({12, 3}, 80, 5);
    const s_netpacket packet{e_netcmd_mess, kClient, s_netmsg_MessToText(message)};
    const s_netmsg_file_ask pushed{QUuid::createUuid(), e_filename_index_object_picture,
                                   s_netmsg_ToJson(s_netmsg_new_picture{.address = {12, 3}})};

    QByteArrayList seeds{Seed(Way::MessageImage, message.ToImage()), Seed(Way::Pieces, PiecesOf(kRequest)),
                         Seed(Way::Pieces, PiecesOf(pushed))};
    for (const auto kind : {s_netpacket::Kind::Plain, s_netpacket::Kind::Packed})
        seeds << Seed(Way::Stream, packet.Build(kind) + packet.Build())
              << Seed(Way::Sealed, packet.Build(kind).chopped(2));
    QByteArrayList texts = NetRecords::Texts();
    texts << packet.payload << s_netmsg_ServerTimeToText(platform::LocalNow());
    for (const QByteArray& text : texts)
        seeds << Seed(Way::Record, text);
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    const auto [way, bytes] = Choice<Way>(input);
    if (way == Way::Stream)
        Require(Packets({bytes}) == Packets(CutIntoReads(bytes)));
    else if (way == Way::Sealed)
        Packets({WithCrc16(bytes)});
    else if (way == Way::Record)
        ReadRecord(bytes);
    else if (way == Way::MessageImage)
        ReadMessageImage(bytes);
    else
        ReadPieces(bytes);
}
