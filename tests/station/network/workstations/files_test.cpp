#include "station/core/codec/lz.h"
#include "station/core/object_pictures.h"
#include "station/core/settings/program_settings.h"
#include "station/network/workstations/files/client_files.h"
#include "station/network/workstations/files/file_asker.h"
#include "station/network/workstations/files/server_files.h"
#include "station/objects/reference_data.h"
#include "tests/station/network/workstations/network_fixture.h"

#include <QDir>
#include <QFileInfo>
#include <QTcpServer>
#include <QTimer>

namespace {

using Outcome = AskedFile::Outcome;

constexpr s_ObjAddr kObject{12, 3};
constexpr s_ObjAddr kOther{13, 1};

#ifdef __SANITIZE_THREAD__
// The server is then too slow to keep within the five seconds that a client waits for each piece.
constexpr int kLargePicturePieces = 3;
constexpr auto kClockStep = 2ms;
#else
constexpr int kLargePicturePieces = 20;
constexpr auto kClockStep = 50ms;
#endif

/// Passes one connection on to the server, and lets the server's bytes through at about 25 MB a second.
class SlowLine : public QObject {
public:
    explicit SlowLine(quint16 serverPort)
    {
        m_listener.listen(QHostAddress::LocalHost);
        EXPECT_TRUE(m_toServer.Join(serverPort));
        m_toServer.setReadBufferSize(kBytesPerTurn);
        startTimer(5ms);
    }
    quint16 Port() const { return m_listener.serverPort(); }

private:
    static constexpr int kBytesPerTurn = 128 * 1024;

    void timerEvent(QTimerEvent*) override
    {
        if (m_toClient || (m_toClient = m_listener.nextPendingConnection())) {
            m_toServer.write(m_toClient->readAll());
            m_toClient->write(m_toServer.read(kBytesPerTurn));
        }
    }

    QTcpServer m_listener;
    LinkPeer m_toServer;
    QTcpSocket* m_toClient = nullptr;
};

/// Both ends share the test's picture folder, so what lies there is the server's unless a test says otherwise.
class WorkstationFilesTest : public WorkstationNetworkTest {
protected:
    void Enter(quint8 workstation, std::optional<quint16> through = {})
    {
        client.Enter(through.value_or(port), workstation);
        ASSERT_TRUE(client.WaitUntilIn());
        clientSettings.SetWorkStation(workstation);
        pictures.SetServerLink(&clientFiles);
        serverSteps.Start(20ms);
    }

    AskedFile Ask(e_filename_index index, const Json::Value& value = {})
    {
        return s_netmsg_AskFile(client.link, client.link.Connection(), index, value, *ui.StartProgress({}));
    }
    AskedFile AskPicture(const s_netmsg_picture_info& own)
    {
        return Ask(e_filename_index_object_picture, s_netmsg_ToJson(own));
    }

    static QStringList StoredPictures()
    {
        return QFileInfo(ObjectPicturePath(kObject, 0)).dir().entryList(QDir::Files);
    }

    ReferenceData data;
    ServerFiles serverFiles{server, data, ui};
    platform::Timer serverSteps{[this] {
        serverFiles.s_netmsg_ServePendingAsks();
        serverFiles.TakeClientPictures();
        serverFiles.RunObjectCommands();
    }};

    TestClient client;
    ClientFiles clientFiles{client.link, ui};
    s_ProgramSettings clientSettings;
    ObjectPictureStore pictures{clientSettings, ui};
};

} // namespace

TEST_F(WorkstationFilesTest, PicturesPassASlowLineIntactAndNoAlarmIsLost)
{
    const SlowLine line(port);
    Enter(3, line.Port());
    std::size_t alarms = 0;
    QTimer alarmSource;
    alarmSource.callOnTimeout([&] {
        server.SendToAll(e_netcmd_mess, s_netmsg_MessToText(NumberedMessage(1, int(alarms++))));
        // The large picture then takes far longer than five seconds.
        if (!ui.progresses.empty() && ui.progresses.back().captions.size() == 2)
            clock.Advance(kClockStep);
    });
    alarmSource.start(5ms);

    for (const int size : {0, kFilePieceSize + 1, kLargePicturePieces * kFilePieceSize}) {
        const QByteArray picture = RandomBytes(size);
        ASSERT_TRUE(SaveObjectPictureFile(kObject, 2, picture));
        const AskedFile asked = AskPicture({.address = kObject, .byPictIndx_zb = 2});
        ASSERT_EQ(asked.outcome, Outcome::Received) << size;
        EXPECT_TRUE(asked.file.encoding == FileEncoding::Plain && asked.file.bytes == picture) << size;
    }
    alarmSource.stop();
    ASSERT_TRUE(WaitFor([&] { return client.intake.Size() == alarms; }));
    for (int expected = 0; const s_NetMess& message : client.intake.Take())
        ASSERT_EQ(message.body.m_wCode, expected++);
}

TEST_F(WorkstationFilesTest, TheServerSendsAPictureOnlyWhenTheClientsCopyDiffers)
{
    Enter(3);
    const QByteArray picture(5000, 'x');
    ASSERT_TRUE(SaveObjectPictureFile(kObject, 0, picture));
    const quint16 crc = m_a_ObjPict_ReadFile(kObject, 0).value().crc16;
    const std::vector<std::tuple<s_netmsg_picture_info, bool, bool>> cases{
        {{true, 5000, crc, kObject}, true, true},  {{false, 5000, crc, kObject}, true, false},
        {{true, 5001, crc, kObject}, true, false}, {{true, 5000, quint16(crc + 1), kObject}, true, false},
        {{true, 5000, crc, kOther}, false, false}, {{false, 0, 0, kObject, 100}, false, false},
    };
    for (const auto& [own, exists, similar] : cases) {
        const s_netmsg_file_reply file = AskPicture(own).file;
        EXPECT_EQ(file.request.m_answer_data_value, s_netmsg_ToJson(s_netmsg_picture_answer{exists, similar}));
        EXPECT_EQ(file.Content(), exists && !similar ? picture : "");
        EXPECT_LT(file.bytes.size(), 1000);
    }
}

TEST_F(WorkstationFilesTest, ADownloadReplacesTheCopyOnlyWithAWholePicture)
{
    Enter(3);
    serverSteps.Stop();
    QByteArray packed = ARCH::LZ::Compress("new", ARCH::LZ::Mode::Raw);
    bool serverHasIt = true;
    platform::Timer otherFolder([&] {
        if (auto reply = server.Files().TakePendingAsk()) {
            reply->request.m_answer_data_value = s_netmsg_ToJson(s_netmsg_picture_answer{serverHasIt, false});
            server.StartFileReply({reply->connection, reply->request, packed, FileEncoding::Packed});
        }
    });
    otherFolder.Start(10ms);
    ASSERT_TRUE(clientFiles.DownloadPicture(kObject, 1));
    EXPECT_EQ(m_a_ObjPict_ReadFileToVector(kObject, 1), "new");

    packed.chop(1);
    EXPECT_EQ(clientFiles.DownloadPicture(kObject, 1).Reason(), "Не удалось скачать файл с сервера");

    serverHasIt = false;
    EXPECT_TRUE(clientFiles.DownloadPicture(kObject, 2));
    EXPECT_FALSE(clientFiles.DownloadPicture(kObject, 1)) << "The old copy must not pass for this object's plan";
    EXPECT_EQ(m_a_ObjPict_ReadFileToVector(kObject, 1), "new");
}

TEST_F(WorkstationFilesTest, TheLampsDigestDoesNotDisplaceARequestForAPicture)
{
    Enter(3);
    serverSteps.Start(200ms);
    platform::Timer digests([this] { clientFiles.SendBaseDigestToServer({}); });
    digests.Start(50ms);
    clientFiles.SendBaseDigestToServer({});
    EXPECT_TRUE(clientFiles.DownloadPicture(kObject, 0));
}

TEST_F(WorkstationFilesTest, EachSideServesOnlyItsOwnFiles)
{
    Enter(3);
    EXPECT_EQ(Ask(e_filename_index_fileExample1).file.bytes, QByteArray(11, 0x11));
    platform::Timer clientStep([this] { clientFiles.s_netmsg_ServePendingAsks(); });
    clientStep.Start(10ms);
    EXPECT_EQ(s_netmsg_AskFile(server, server.GetConnectedList().at(3), e_filename_index_fileExample1, {},
                               *ui.StartProgress({}))
                  .file.bytes,
              QByteArray(11, 0x55));

    const HurriedClock hurry(clock, 100ms);
    EXPECT_EQ(Ask(e_filename_index{5}).outcome, Outcome::NoSuchIndex);
    EXPECT_EQ(Ask(e_filename_index_get_zorvan_exe).outcome, Outcome::NoAnswer);
    EXPECT_EQ(Ask(e_filename_index_lamp_image_shot, s_netmsg_ToJson(s_netmsg_base_digest{})).outcome, Outcome::NoAnswer)
        << "The lamps are the same";
    ui.stopAtPercent = 20;
    EXPECT_EQ(Ask(e_filename_index_get_zorvan_exe).outcome, Outcome::Stopped);
}

TEST_F(WorkstationFilesTest, AClientPushesRenamesAndDeletesPictures)
{
    Enter(2);
    const QByteArray large = RandomBytes(kFilePieceSize + 1);
    clientFiles.PushPicture(kObject, 0, large);
    clientFiles.PushPicture(kObject, 7, "small");
    ASSERT_TRUE(WaitFor([] { return m_a_ObjPict_ReadFile(kObject, 7).has_value(); }));
    EXPECT_TRUE(m_a_ObjPict_ReadFileToVector(kObject, 0) == large);

    // The success of the first command must not pass for the answer to the second.
    EXPECT_TRUE(pictures.m_a_ObjPict_MoveAll(kObject, kOther, false));
    EXPECT_FALSE(pictures.m_a_ObjPict_MoveAll(kOther, {16001, 1}, true));
    EXPECT_EQ(StoredPictures(), QStringList({"N00013_R01_#00", "N00013_R01_#07"}));
    EXPECT_TRUE(pictures.m_a_ObjPict_DeleteAll(kOther, true));
    EXPECT_EQ(StoredPictures(), QStringList());
}

TEST_F(WorkstationFilesTest, AClientWithoutTheRightChangesNoPicture)
{
    Enter(3);
    ASSERT_TRUE(SaveObjectPictureFile(kObject, 0, "kept"));
    const s_netmsg_file_ask request{QUuid::createUuid(),
                                    e_filename_index_object_picture,
                                    {},
                                    s_netmsg_ToJson(s_netmsg_new_picture{.address = kObject})};
    client.link.s_netmsg_SendFileReply(
        {client.link.Connection(), request, ARCH::LZ::Compress("new", ARCH::LZ::Mode::Raw), FileEncoding::Packed});
    EXPECT_FALSE(pictures.m_a_ObjPict_MoveAll(kObject, kOther, true));
    EXPECT_FALSE(pictures.m_a_ObjPict_DeleteAll(kObject, true));
    EXPECT_EQ(clientFiles.ClientAnswer_Get(PictureCommand::Kind::DeleteAll), PictureCommand::Outcome::Failed);
    EXPECT_EQ(m_a_ObjPict_ReadFileToVector(kObject, 0), "kept");
}

TEST_F(WorkstationFilesTest, APushedPictureNeedsItsMarkItsPackingAndAValidPlace)
{
    Enter(2);
    const auto push = [this](const s_netmsg_new_picture& target, FileEncoding encoding = FileEncoding::Packed) {
        const s_netmsg_file_ask request{
            QUuid::createUuid(), e_filename_index_object_picture, {}, s_netmsg_ToJson(target)};
        client.link.s_netmsg_SendFileReply(
            {client.link.Connection(), request, ARCH::LZ::Compress("new", ARCH::LZ::Mode::Raw), encoding});
    };
    push({0, kObject, 0});
    push({1, kObject, 1}, FileEncoding::Plain);
    push({1, kObject, 100});
    push({1, {12, 17}, 0});
    push({1, kOther, 99});
    ASSERT_TRUE(WaitFor([] { return m_a_ObjPict_ReadFile(kOther, 99).has_value(); }));
    EXPECT_EQ(StoredPictures(), QStringList("N00013_R01_#99"));
}
