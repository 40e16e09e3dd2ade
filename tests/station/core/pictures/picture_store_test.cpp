#include "common/bytes/byte_io.h"
#include "station/core/object_pictures.h"
#include "station/core/pictures/lz_chain.h"
#include "station/core/pictures/picture_store.h"
#include "station/core/settings/program_settings.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/test_clock.h"

namespace {

constexpr s_ObjAddr kShop{12, 3};
constexpr s_ObjAddr kMoved{15, 1};

/// "abcab": the chains b-a, c and b-a again, read from the end.
QByteArray Container(quint32 claimedLength = 5, quint16 linkOfB = 2, quint16 firstStart = 0)
{
    quint16 check = 0;
    for (const char byte : QByteArray("abcab"))
        check = quint16((check + byte) ^ byte << 8);
    ByteWriter writer;
    writer.Bytes("lz\x10\x01").U32(32 + 9 + 6).U32(claimedLength).U8(3).U16(check).PadTo(32);
    writer.U8('b').U16(linkOfB).U8('c').U16(1).U8('a').U16(2);
    return writer.U16(2).U16(2).U16(firstStart).Data();
}

struct FakeServer : PictureServerLink {
    bool IsConnected() const override { return connected; }
    void PushPicture(s_ObjAddr address, int, const QByteArray& bytes) override
    {
        pushed << bytes;
        lastAddress = address;
    }
    void SendPictureCommand(const PictureCommand&) override {}
    std::optional<PictureCommand::Outcome> ClientAnswer_Get(PictureCommand::Kind) const override { return answer(); }

    bool connected = true;
    QByteArrayList pushed;
    s_ObjAddr lastAddress;
    std::function<std::optional<PictureCommand::Outcome>()> answer;
};

struct PictureStoreTest : testing::Test {
    TestClock clock;
    s_ProgramSettings settings;
    ScriptedOperator ui;
    FakeServer server;
    ObjectPictureStore store{settings, ui};
};

TEST_F(PictureStoreTest, ContainerIsUnpackedInPlaceOnlyWhenSound)
{
    ASSERT_TRUE(SaveObjectPictureFile(kShop, 0, Container()));
    EXPECT_TRUE(m_a_ObjPict_StoreReceived(kShop, 0));
    EXPECT_FALSE(m_a_ObjPict_StoreReceived(kShop, 0));
    EXPECT_EQ(m_a_ObjPict_ReadFileToVector(kShop, 0), "abcab");

    const QByteArray damaged[] = {Container(4),
                                  Container(6),
                                  Container(0xFFFFFFFF),
                                  Container(5, 3),
                                  Container(5, 2, 900),
                                  Container().replace(32, 1, "x"),
                                  Container().replace(41, 1, "\x09"),
                                  Container().chopped(1),
                                  Container(1 << 27).replace(39, 1, QByteArray(1, 0))};
    for (const QByteArray& bytes : damaged)
        EXPECT_FALSE(s_LzChainUnpacker::Unpack(bytes, kMaxPictureSize)) << bytes.toHex().data();
    EXPECT_TRUE(s_LzChainUnpacker::HasHeader(Container(4)));
    EXPECT_FALSE(s_LzChainUnpacker::HasHeader(Container().chopped(1)));
}

TEST_F(PictureStoreTest, ServerMovesAndDeletesAllPicturesOfOneObject)
{
    ASSERT_TRUE(store.m_a_ObjPict_SetPicture(kShop, 7, "123456789", true));
    ASSERT_TRUE(store.m_a_ObjPict_SetPicture(kMoved, 0, "of the former owner", true));
    ASSERT_TRUE(store.m_a_ObjPict_SetPictureFromFile({12, 4}, 0, ObjectPicturePath(kShop, 7), true));
    EXPECT_FALSE(store.m_a_ObjPict_SetPictureFromFile(kShop, 7, "/no such file", true));
    EXPECT_FALSE(store.m_a_ObjPict_SetPicture(kShop, 100, "x", true));

    EXPECT_FALSE(store.m_a_ObjPict_MoveAll(kShop, kShop, false));
    EXPECT_TRUE(store.m_a_ObjPict_MoveAll(kShop, kMoved, false));
    EXPECT_EQ(m_a_ObjPict_ReadFile(kMoved, 7), (PictureInfo{9, 0x31C3}));
    EXPECT_FALSE(m_a_ObjPict_ReadFile(kMoved, 0) || m_a_ObjPict_ReadFile(kShop, 7));

    EXPECT_TRUE(store.m_a_ObjPict_DeleteAll(kMoved, false));
    EXPECT_FALSE(m_a_ObjPict_ReadFile(kMoved, 7));
    EXPECT_TRUE(m_a_ObjPict_ReadFile({12, 4}, 0));
    EXPECT_EQ(ObjPict_RunObjectCommand({PictureCommand::Kind::DeleteAll, {}}), PictureCommand::Outcome::Failed);
}

TEST_F(PictureStoreTest, ClientSpacesItsPushesAndLosesNone)
{
    settings.SetWorkStation(2);
    EXPECT_FALSE(store.m_a_ObjPict_SetPicture(kShop, 0, "unlinked", true));
    store.SetServerLink(&server);
    ASSERT_TRUE(store.m_a_ObjPict_SetPicture(kShop, 0, "first", true));
    ASSERT_TRUE(store.m_a_ObjPict_SetPicture(kShop, 1, "second", true));
    clock.Advance(1999ms);
    EXPECT_EQ(server.pushed, QByteArrayList{"first"});
    clock.Advance(1ms);
    EXPECT_EQ(server.pushed, (QByteArrayList{"first", "second"}));

    // Those that wait follow their object.
    ASSERT_TRUE(store.m_a_ObjPict_SetPicture({40, 1}, 0, "of a deleted object", true));
    ASSERT_TRUE(store.m_a_ObjPict_SetPicture(kShop, 0, "third", true));
    ASSERT_TRUE(store.m_a_ObjPict_DeleteAll({40, 1}, false) && store.m_a_ObjPict_MoveAll(kShop, kMoved, false));
    clock.Advance(10s);
    EXPECT_EQ(server.pushed.mid(2), QByteArrayList{"third"});
    EXPECT_EQ(server.lastAddress, kMoved);
}

TEST_F(PictureStoreTest, ClientWaitsForTheServersAnswer)
{
    settings.SetWorkStation(2);
    store.SetServerLink(&server);
    server.answer = [] { return PictureCommand::Outcome::Done; };
    EXPECT_TRUE(store.m_a_ObjPict_MoveAll(kShop, kMoved, true));
    server.answer = [] { return PictureCommand::Outcome::Failed; };
    EXPECT_FALSE(store.m_a_ObjPict_DeleteAll(kShop, true));
    server.answer = [this] {
        clock.Advance(4s);
        return std::nullopt;
    };
    EXPECT_FALSE(store.m_a_ObjPict_DeleteAll(kShop, true));
}

} // namespace
