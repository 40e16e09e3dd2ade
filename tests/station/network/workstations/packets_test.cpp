#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "station/network/workstations/files/file_inbox.h"
#include "tests/station/network/workstations/network_fixture.h"

namespace {

using Kind = s_netpacket::Kind;

/// The packet with one field overwritten and its trailer made good again.
QByteArray Tampered(QByteArray packet, int offset, const QByteArray& field)
{
    packet.replace(offset, field.size(), field).chop(2);
    return WithCrc16(packet);
}

std::vector<FilePiece> PiecesOf(const s_netmsg_file_reply& file)
{
    std::vector<FilePiece> pieces;
    s_file_send_state transfer(file);
    while (const auto piece = transfer.Next())
        pieces.push_back(s_netmsg_UnpackPiece(s_netmsg_PackPiece(*piece)).value());
    return pieces;
}

s_netmsg_file_ask PictureRequest()
{
    return {QUuid::createUuid(), e_filename_index_object_picture};
}

} // namespace

TEST(NetPacket, HasALittleEndianHeaderAndABigEndianTrailer)
{
    const QByteArray body = QByteArray::fromHex("14 1500 0800 0500 0000 09000000 0000 c331 20000000") + "123456789";
    const quint16 crc = Crc16Ccitt(body);
    EXPECT_EQ((s_netpacket{e_netcmd_mess, 5, "123456789"}.Build()), body + char(crc >> 8) + char(crc));
}

TEST(NetPacket, EveryKindOfDamageIsRefused)
{
    using enum NetPacketStatus;
    const s_netpacket packet{e_netcmd_ws_account, 2, QByteArray(300, 'a')};
    const QByteArray plain = packet.Build();
    const QByteArray packed = packet.Build(Kind::Packed);
    const auto hex = [](const char* text) { return QByteArray::fromHex(text); };
    const std::vector<std::tuple<const char*, QByteArray, NetPacketStatus>> cases{
        {"packed", packed, Complete},
        {"high byte of the sender", Tampered(plain, 6, hex("ff")), Complete},
        {"short header", plain.left(20), ShortHeader},
        {"no bytes", {}, ShortHeader},
        {"no sync byte", "x", NoSync},
        {"short payload", plain.chopped(3), ShortPayload},
        {"short trailer", plain.chopped(1), ShortTrailer},
        {"header length", Tampered(plain, 1, hex("16")), BadHeaderLength},
        {"command 0", Tampered(plain, 3, hex("00")), NoCommand},
        {"sender 0", Tampered(plain, 5, hex("00")), BadSender},
        {"sender 51", Tampered(plain, 5, hex("33")), BadSender},
        {"total below 23", Tampered(plain, 17, hex("16000000")), BadTotalLength},
        {"total of 4 GiB", Tampered(plain, 17, hex("ffffffff")), BadTotalLength},
        {"unpacks beyond the limit", Tampered(packed, 9, hex("01002000")), BadTotalLength},
        {"flipped byte", QByteArray(plain).replace(30, 1, "b"), BadCrc},
        {"not packed", Tampered(plain, 7, hex("02")), CannotUnpack},
        {"kind 5", Tampered(plain, 7, hex("05")), UnknownKind},
        {"unpacks to more than announced", Tampered(packed, 9, hex("0a000000")), BadPayloadLength},
        {"unpacks to less than announced", Tampered(packed, 9, hex("00020000")), BadPayloadLength},
        {"padding beyond the payload", Tampered(plain, 13, hex("ffff")), BadPadding},
        {"payload CRC", Tampered(plain, 30, "b"), BadPayloadCrc},
    };
    for (const auto& [name, bytes, status] : cases) {
        const ParsedNetPacket parsed = s_netpacket::Parse(bytes, 0, kMaxNetPacketSize);
        EXPECT_EQ(parsed.status, status) << name;
        EXPECT_EQ(parsed.packet == packet, status == Complete) << name;
    }
}

TEST(NetPacket, ReaderFindsEveryIntactPacketHoweverTheStreamIsCut)
{
    std::vector<s_netpacket> sent;
    QByteArray stream;
    for (int i = 0; i < 200; ++i) {
        sent.push_back({e_netcmd_mess, 3, RandomBytes(i * 7, quint32(i))});
        const QByteArray bytes = sent.back().Build(i % 3 == 0 ? Kind::Packed : Kind::Plain);
        stream += RandomBytes(i % 40, quint32(i)) + "\x14\x14" + bytes.chopped(2) + "??" + bytes;
    }
    NetPacketReader reader;
    std::vector<s_netpacket> found;
    for (int at = 0, step = 1; at < stream.size(); at += step, step = step * 7 % 997) {
        reader.Append(stream.mid(at, step));
        while (const auto packet = reader.Next({}))
            found.push_back(*packet);
    }
    EXPECT_TRUE(found == sent);
    EXPECT_FALSE(reader.HasTail());
}

TEST(NetPacket, ReaderStopsAtTheAllowedCostWhetherPacketsAreFalseOrUnpackToMuch)
{
    const s_netpacket large{e_netcmd_ping, 3, QByteArray(30000, 'a')};
    const QByteArray last = s_netpacket{e_netcmd_mess, 3}.Build();
    const auto readsTheLast = [&](const QByteArray& stream) {
        NetPacketReader reader;
        reader.Append(stream + QByteArray(40000, 0) + last);
        bool read = false;
        while (const auto packet = reader.Next({.cost = 100000}))
            read = packet->command == e_netcmd_mess;
        return read;
    };
    for (const QByteArray& costly : {large.Build(Kind::Packed), large.Build().left(s_netpacket::kHeaderSize)}) {
        EXPECT_TRUE(readsTheLast(costly.repeated(3)));
        EXPECT_FALSE(readsTheLast(costly.repeated(4)));
    }
    const QByteArray announcesLittle = Tampered(large.Build(Kind::Packed), 9, QByteArray::fromHex("01000000"));
    EXPECT_FALSE(readsTheLast(announcesLittle.repeated(4)));
}

TEST(NetMessages, TravelUnderTheirKeysInWindows1251)
{
    const auto compact = [](const auto& record) { return WriteJson(s_netmsg_ToJson(record), JsonLayout::Compact); };
    EXPECT_EQ(compact(s_netmsg_ws_account{5, "Я", "l", "p", "d"}),
              "{\"WS\":5,\"WS_compile_data\":\"d\",\"WS_enabled\":0,\"WS_login\":\"l\",\"WS_name\":\"\xDF\","
              "\"WS_passw\":\"p\"}\n");
    EXPECT_EQ(compact(s_netmsg_np_command{2, {1, 2}, {3, 4}}),
              "{\"Delete_NP.n\":0,\"Delete_NP.p\":0,\"Rename_NP_new.n\":3,\"Rename_NP_new.p\":4,"
              "\"Rename_NP_old.n\":1,\"Rename_NP_old.p\":2,\"m_command\":2}\n");
    EXPECT_EQ(compact(s_netmsg_file_ask{{}, e_filename_index_object_picture}),
              "{\"file_uid\":\"00000000-0000-0000-0000-000000000000\",\"m_fileindex\":4}\n");
}

TEST(NetMessages, NumbersAreNeverCutToFit)
{
    EXPECT_EQ(s_netmsg_FromText<s_netmsg_picture_info>(R"({"n":12,"p":3})")->address, (s_ObjAddr{12, 3}));
    for (const char* text : {"", "null", "[]", "{", R"({"n":65548})", R"({"p":257})", R"({"byPictIndx_zb":256})",
                             R"({"n":-1})", R"({"n":1.5})", R"({"n":1e30})", R"({"m_crc_filled":"1"})"})
        EXPECT_FALSE(s_netmsg_FromText<s_netmsg_picture_info>(text)) << text;
}

TEST(NetMessages, AMessageMustComeFromThePacketsSender)
{
    const QByteArray text = s_netmsg_MessToText(NumberedMessage(5, 509));
    EXPECT_EQ(s_netmsg_MessFromPacket({e_netcmd_mess, 5, text}), NumberedMessage(5, 509));
    EXPECT_FALSE(s_netmsg_MessFromPacket({e_netcmd_mess, 7, text}));
    EXPECT_FALSE(s_netmsg_MessFromPacket({e_netcmd_mess, 5, "[1]"}));
}

TEST(NetMessages, ClocksMayDifferByFiveSeconds)
{
    const TestClock clock;
    for (const auto& [behindMs, shown] : {std::pair{4000, 0s}, {5400, 0s}, {5500, 6s}, {-62000, -62s}}) {
        const QByteArray text = s_netmsg_ServerTimeToText(platform::LocalNow().addMSecs(-behindMs));
        EXPECT_EQ(s_netmsg_ClockDifference(s_netmsg_ServerTimeFromText(text).value()), shown) << behindMs;
    }
    const QByteArray digits = "E507030003000300 0E00050009000000";
    EXPECT_EQ(s_netmsg_ServerTimeFromText("{\"m_st\":\"" + QByteArray(digits).replace(" ", "") + "\"}"),
              QDateTime({2021, 3, 3}, {14, 5, 9}));
    for (const char* inserted : {"", "0000"})
        EXPECT_FALSE(s_netmsg_ServerTimeFromText("{\"m_st\":\"" + QByteArray(digits).replace(" 0E", inserted) + "\"}"));
}

TEST(FilePieces, ComeInAnyOrderAndMoreThanOnce)
{
    for (const auto& [size, count] : {std::pair{0, 0}, {kFilePieceSize, 1}, {2 * kFilePieceSize + 1, 3}}) {
        const s_netmsg_file_reply file{1, PictureRequest(), RandomBytes(size)};
        std::vector<FilePiece> pieces = PiecesOf(file);
        ASSERT_EQ(std::ssize(pieces), count + 1);
        std::reverse(pieces.begin() + 1, pieces.end());
        if (count > 1)
            pieces.insert(pieces.begin() + 1, pieces[2]);

        FileInbox inbox;
        inbox.Expect(1, file.request);
        for (const FilePiece& piece : pieces) {
            EXPECT_FALSE(inbox.s_netmsg_TakeReceivedFile(1, file.request.m_fileindex));
            inbox.StorePiece(1, piece, false);
        }
        EXPECT_TRUE(inbox.s_netmsg_TakeReceivedFile(1, file.request.m_fileindex).value().bytes == file.bytes);
    }
}

TEST(FilePieces, MustKeepToTheirSizesAndPlaces)
{
    const std::vector<FilePiece> pieces = PiecesOf({1, PictureRequest(), RandomBytes(kFilePieceSize + 10)});
    using Record = s_netmsg_file_piece;
    const std::vector<std::pair<int, std::function<void(Record&)>>> faults{
        {0, [](Record& record) { record.filesize = kMaxNetFileSize + 1; }},
        {0, [](Record& record) { record.filesize = 0xFFFFFFFF; }},
        {0, [](Record& record) { record.file_asker.file_uid = {}; }},
        {0, [](Record& record) { record.file_asker.m_fileindex = e_filename_index{5}; }},
        {2, [](Record& record) { record.shift = 0xFFFFFFFA; }},
        {2, [](Record& record) { record.piece_index += 4096; }},
        {2, [](Record& record) { record.filesize += 1; }},
        {2, [](Record& record) { record.piecesize -= 1; }},
    };
    for (const auto& [index, spoil] : faults) {
        FilePiece piece = pieces[std::size_t(index)];
        spoil(piece.record);
        EXPECT_FALSE(s_netmsg_UnpackPiece(s_netmsg_PackPiece(piece))) << s_netmsg_ToText(piece.record).constData();
    }
    EXPECT_FALSE(s_netmsg_UnpackPiece(QByteArray::fromHex("ffffffff7b7d")));
}

TEST(FileInbox, TakesNeitherALateAnswerNorADamagedFile)
{
    TestClock clock;
    FileInbox inbox;
    const s_netmsg_file_ask earlier = PictureRequest();
    const s_netmsg_file_ask current = PictureRequest();
    inbox.Expect(1, earlier);
    inbox.Expect(1, current);
    for (const FilePiece& piece : PiecesOf({1, earlier, "another object"}))
        inbox.StorePiece(1, piece, false);
    EXPECT_FALSE(inbox.State(1, current));

    std::vector<FilePiece> pieces = PiecesOf({1, current, "picture"});
    pieces[1].bytes = "pictUre";
    for (const FilePiece& piece : pieces)
        inbox.StorePiece(1, piece, false);
    EXPECT_FALSE(inbox.s_netmsg_TakeReceivedFile(1, current.m_fileindex));
    EXPECT_FALSE(inbox.TakePushedFile());

    clock.Advance(4s);
    inbox.NoteBytes(1);
    clock.Advance(4s);
    EXPECT_FALSE(inbox.State(1, current).value().stalled);
    clock.Advance(2s);
    EXPECT_TRUE(inbox.State(1, current).value().stalled);
}

TEST(FileInbox, ServesOneRequestOfEachConnection)
{
    FileInbox inbox;
    inbox.StoreAsk(2, PictureRequest());
    for (const int index : {4, 2, 3})
        inbox.StoreAsk(1, {QUuid::createUuid(), e_filename_index{index}});
    EXPECT_EQ(inbox.TakePendingAsk().value().request.m_fileindex, e_filename_index_lamp_image_shot);
    EXPECT_EQ(inbox.TakePendingAsk().value().connection, 2U);
    EXPECT_FALSE(inbox.TakePendingAsk());
}
