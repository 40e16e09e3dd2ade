#include "common/default_keys.h"
#include "common/link_envelope.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const s_encode_info_header kAlarmHeader{LinkDirection::ToStation, LinkPayload::AlarmMessage};

// The payload "{}", encrypted with the openssl command.
const QByteArray kEnvelope =
    R"({"crc=":49322,"len=":2,"raw=":"VK2b6lJmrnWRMRYizcIlBw==","s_encode_info":{"dir=":1,"typ=":1}})";

QByteArray Framed(const QByteArray& text)
{
    return '\0' + text + '\0';
}

QByteArray Frame(const QByteArray& payload)
{
    return EncodeLinkJson(payload, kAlarmHeader, kDefaultLinkKey);
}

std::optional<s_link_frame> DecodeWith(const QByteArray& before, const QByteArray& after)
{
    EXPECT_TRUE(kEnvelope.contains(before));
    return DecodeLinkJson(QByteArray(kEnvelope).replace(before, after), kDefaultLinkKey);
}

std::vector<QByteArray> ReadPayloads(LinkFrameReader& reader, const QByteArray& stream, int readSize)
{
    std::vector<QByteArray> payloads;
    for (int offset = 0; offset < stream.size(); offset += readSize) {
        reader.Append(stream.mid(offset, readSize));
        while (const auto frame = reader.ExtractLinkFrame(kDefaultLinkKey))
            payloads.push_back(frame->payload);
    }
    return payloads;
}

} // namespace

TEST(LinkEnvelope, HasItsExactBytes)
{
    EXPECT_EQ(Frame("{}"), Framed(kEnvelope));
    EXPECT_EQ(Frame({}), "");
    EXPECT_EQ(EncodeLinkJson("{}", {}, kDefaultLinkKey), "");
    EXPECT_EQ(EncodeLinkJson("{}", kAlarmHeader, "short key"), "");
}

TEST(LinkEnvelope, CarriesBinaryPayloadsAndTheWholeHeader)
{
    const s_encode_info_header header{LinkDirection::ToReceiver, LinkPayload::DeviceCommand, 0xFFFFFFFE,
                                      s_MessSourceId{{1, 2, 0, 4}, 861234567890123}, s_part_info{7, 8, true}};
    for (const int size : {1, 16, 17}) {
        const QByteArray payload = QByteArray(size - 1, '\0') + ' ';
        const auto frame =
            DecodeLinkJson(EncodeLinkJson(payload, header, kDefaultLinkKey).mid(1).chopped(1), kDefaultLinkKey);
        ASSERT_TRUE(frame);
        EXPECT_EQ(frame->payload, payload);
        EXPECT_EQ(frame->header, header);
    }
}

TEST(LinkEnvelope, DropsWhatIsMalformed)
{
    const std::pair<QByteArray, QByteArray> damages[] = {
        {"49322", "49323"},
        {R"("len=":2,)", ""},
        {"VK2b", ""},
        {R"("dir=":1)", R"("dir=":3)"},
        {R"("dir=":1)", R"("dir=":"1")"},
        {R"("typ=":1)", R"("typ=":1,"_DK=":{"n":[]})"},
        {R"("typ=":1)", R"("typ=":)" + QByteArray(100000, '[') + QByteArray(100000, ']')},
        {"}}", "}"},
    };
    for (const auto& [before, after] : damages)
        EXPECT_FALSE(DecodeWith(before, after)) << after.left(40).toStdString();
    EXPECT_FALSE(DecodeLinkJson(kEnvelope, kDefaultRelayKey));
}

TEST(LinkEnvelope, ToleratesWhatPeersMayWrite)
{
    EXPECT_TRUE(DecodeWith(",", " ,\n   "));
    EXPECT_TRUE(DecodeWith("49322", QByteArray::number(49322 + 65536)));
    EXPECT_EQ(DecodeWith(R"("len=":2)", R"("len=":4000000000)").value().payload, QByteArray("{}").leftJustified(16));
    EXPECT_EQ(DecodeWith(R"("typ=":1)", R"("typ=":1,"AdPa=":null)").value().header, kAlarmHeader);
    EXPECT_EQ(DecodeLinkJson(R"({"dir=":1})", kDefaultLinkKey).value().header.dir, LinkDirection::None);
}

TEST(LinkEnvelope, CutsALongPayloadIntoFramesThatTheReceiverTakes)
{
    for (const auto& [size, pieces] : {std::pair{10000, 3U}, {2 * kLinkPieceSize, 2U}}) {
        const QByteArray table = QByteArray("0123456789").repeated(1000).left(size);
        LinkFrameReader reader(kMaxFrameToReceiver);
        for (const QByteArray& frame :
             EncodeLinkSeries(table, {LinkDirection::ToReceiver, LinkPayload::HeadersTable}, kDefaultLinkKey, 5))
            reader.Append(frame);

        QByteArray joined;
        for (std::uint32_t index = 0; const auto frame = reader.ExtractLinkFrame(kDefaultLinkKey); ++index) {
            EXPECT_EQ(frame->header.piece, (s_part_info{5, index, index + 1 == pieces}));
            joined += frame->payload;
        }
        EXPECT_EQ(joined, table);
    }
}

TEST(LinkFrameReader, FindsEveryGoodFrameHoweverTheStreamIsCut)
{
    const QByteArray longest = Frame("two, the longest that fits");
    const QByteArray stream = "noise" + Frame("one") + Framed("x}") + Frame("cut short").left(30) + longest +
                              Frame("bad").replace("crc=", "xxx=") + Frame(QByteArray(40, 'x')) + Frame("three");
    for (int readSize = 1; readSize <= stream.size(); ++readSize) {
        LinkFrameReader reader(longest.size());
        ASSERT_THAT(ReadPayloads(reader, stream, readSize), ElementsAre("one", "two, the longest that fits", "three"))
            << readSize;
        ASSERT_EQ(reader.TakeDroppedCount(), 3) << readSize;
    }
}

TEST(LinkFrameReader, AHugeFrameArrivingInSmallReadsIsScannedOnce)
{
    const QByteArray payload(7'000'000, 'x');
    LinkFrameReader reader(kMaxFrameToStation);
    EXPECT_TRUE(ReadPayloads(reader, Frame(payload), 8) == std::vector{payload});
}
