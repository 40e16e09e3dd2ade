#include "common/text/json_fields.h"
#include "receiver/devices/packets/device_command.h"
#include "receiver/devices/tcp_device_server.h"
#include "receiver/links/tool/tool_frames.h"
#include "receiver/links/tool/tool_server.h"
#include "receiver/settings/settings.h"
#include "tests/support/free_port.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QTcpSocket>

namespace {

const QVariantMap kListRequest{{"_", "global_farprog_objectslist_ask"}};
constexpr char kTargetKey[] = "target.m_AddInfoAboutDeviceFromIPreceiver";
constexpr quint64 kFirstImei = 356938035643800;

QVariantMap SessionMap(int object)
{
    return {{"m_key", QVariantMap{{"n", object}, {"IMEIorMAC", kFirstImei + object}}}, {"m_programming_way", 3}};
}

/// The programming tool's end of a connection.
class Tool {
public:
    explicit Tool(quint16 port)
    {
        m_socket.connectToHost("127.0.0.1", port);
        m_socket.waitForConnected();
    }

    bool IsConnected() const { return m_socket.state() == QAbstractSocket::ConnectedState; }

    void SendBytes(const QByteArray& bytes)
    {
        m_socket.write(bytes);
        m_socket.flush();
    }

    void Send(const QVariantMap& message) { SendBytes('\0' + ToCompactJson(message) + '\0'); }

    QVariantMap Receive()
    {
        EXPECT_TRUE(WaitFor([&] { return (m_input += m_socket.readAll()).count('\0') >= 2; }));
        const int end = m_input.indexOf('\0', 1);
        const QByteArray text = m_input.mid(1, end - 1);
        m_input.remove(0, end + 1);
        return ParseJsonVariant(text).toMap();
    }

    QVariantMap Ask(const QVariantMap& message)
    {
        Send(message);
        return Receive();
    }

    /// Messages are served in order, so this also shows that all earlier ones have been dealt with.
    bool NothingElseHasCome() { return Ask(kListRequest).contains("keys_list"); }

    QVariantMap Select(int object)
    {
        return Ask({{"_", "global_farprog_setcurrentobject_ask"}, {"target", SessionMap(object)}});
    }

    void SendRawData(int object, const QString& hex)
    {
        Send({{"_", "global_farprog_rawdata_28_fromfendixtodevice"}, {"DeviceKey", SessionMap(object)}, {"data", hex}});
    }

    void Call(int object) { Send({{"_", "global_farprog_MakeOldCallOnce_ask"}, {"target", SessionMap(object)}}); }

private:
    QTcpSocket m_socket;
    QByteArray m_input;
};

class ToolServer : public testing::Test {
protected:
    ToolServer()
    {
        s_settings settings;
        settings.common.tcp_server[2] = {true, m_devicePort};
        m_shared.Publish(settings);
        m_devices.start();
        m_server.SetPort(m_port);
        m_server.start();
        EXPECT_TRUE(WaitFor([&] { return m_devices.IsListening() && m_server.IsListening(); }));
    }

    static FakeDevice Device(int object) { return {.adminpass = kDefaultAdminPassword, .id = kFirstImei + object}; }

    DeviceLine& Connect(int object, PacketFormat format = PacketFormat::Clocked)
    {
        DeviceLine& line = m_lines.emplace_back(DeviceLine::Kind::Tcp, m_devicePort);
        EXPECT_TRUE(line.Report(Device(object), format, {PlainEvent(object, 112)}));
        return line;
    }

    TestClock m_clock;
    const quint16 m_port = FreePort();
    const quint16 m_devicePort = FreePort();
    s_shared_state m_shared;
    s_device_sessions m_sessions;
    C_TCP_devices_server_thread m_devices{m_shared, m_sessions, 3};
    CProgrAppServer_thread m_server{m_shared, m_sessions};
    std::deque<DeviceLine> m_lines;
};

TEST(ToolFrames, SkipGarbageAndWaitForTheRest)
{
    const struct {
        const char* input; // '|' stands for NUL
        int consumed;
        bool hasMessage;
    } cases[] = {
        {"", 0, false},
        {"_", 1, false},
        {"ab|c", 4, false},
        {"ab|", 2, false},
        {"ab|{\"_\":{}", 2, false},
        {"ab|{\"_\":{}}||{", 12, true},
        {"|{oops}|", 8, false},
    };
    for (const auto& [input, consumed, hasMessage] : cases) {
        const s_tool_frame frame = ExtractToolFrame(QByteArray(input).replace('|', '\0'));
        EXPECT_EQ(frame.consumed, consumed) << input;
        EXPECT_EQ(!frame.message.isEmpty(), hasMessage) << input;
    }
}

TEST_F(ToolServer, ListsTenDevicesOrThoseOfTheFilter)
{
    Tool tool(m_port);
    EXPECT_EQ(tool.Ask(kListRequest),
              QVariantMap({{"_", "global_farprog_objectslist_answ"}, {"keys_list", QVariantList()}}));
    for (int object = 1; object <= 12; ++object)
        Connect(object);
    EXPECT_EQ(tool.Ask(kListRequest)["keys_list"].toList().size(), 10);

    auto filtered = kListRequest;
    filtered["filter"] = QVariantMap{{"n", 12}};
    const QVariantList found = tool.Ask(filtered)["keys_list"].toList();
    ASSERT_EQ(found.size(), 1);
    EXPECT_EQ(found[0].toMap()["m_key"], SessionMap(12)["m_key"]);
}

TEST_F(ToolServer, CompletesTheSelectedDeviceAndShowsOnlyAmpersandPasswords)
{
    Connect(1, PacketFormat::Encrypted);
    Connect(2, PacketFormat::Clocked);
    Tool tool(m_port);
    const struct {
        int object, accepted, protocol;
        quint32 password;
    } cases[] = {{1, 1, 0x26, kDefaultAdminPassword}, {2, 1, 0x28, 0}, {3, 0, 0, 0}};
    for (const auto& [object, accepted, protocol, password] : cases) {
        const QVariantMap answer = tool.Select(object);
        const QVariantMap target = answer[kTargetKey].toMap();
        EXPECT_EQ(answer["_"].toString(), "global_farprog_setcurrentobject_answ");
        EXPECT_EQ(answer["asked_device_accepted"].toInt(), accepted);
        EXPECT_EQ(target["m_key"], SessionMap(object)["m_key"]);
        EXPECT_EQ(target["m_programming_way"].toInt(), 0);
        EXPECT_EQ(target["m_SI"].toMap()["m_HDR"].toInt(), protocol);
        EXPECT_EQ(target["m_SI"].toMap()["m_adminpass"].toUInt(), password);
    }
    EXPECT_EQ(m_shared.programmingTarget.Get(), std::nullopt);

    tool.Send({{"_", "global_farprog_setcurrentobject_ask"}});
    EXPECT_TRUE(tool.NothingElseHasCome());
}

TEST_F(ToolServer, GivesTheToolOnlyTheSelectedDevicesDataInPieces)
{
    DeviceLine& selected = Connect(1);
    DeviceLine& other = Connect(2);
    Tool tool(m_port);
    Tool onlooker(m_port);
    m_shared.deviceRawData.Push("from an earlier selection");
    const QVariant target = tool.Select(1)[kTargetKey];

    other.Send(Device(2).RawDataPacket(QByteArray(16, 'o')));
    ASSERT_TRUE(other.Report(Device(2), PacketFormat::Clocked, {PlainEvent(2, 112)}));
    QByteArray data;
    while (data.size() < 5008)
        data += static_cast<char>(data.size() % 251);
    selected.Send(Device(1).RawDataPacket(data));

    for (int offset = 0; offset < data.size(); offset += 2048) {
        const QVariantMap piece = tool.Receive();
        EXPECT_EQ(piece["_"].toString(), "global_farprog_rawdatafromdevicetofendix");
        EXPECT_EQ(piece["DeviceKey"], target);
        EXPECT_EQ(piece["data"].toByteArray(), data.mid(offset, 2048).toHex());
    }
    EXPECT_TRUE(tool.NothingElseHasCome());
    EXPECT_TRUE(onlooker.NothingElseHasCome());
}

TEST_F(ToolServer, GivesTheSelectedDeviceOnlyTheToolsWellFormedData)
{
    DeviceLine& selected = Connect(1);
    DeviceLine& other = Connect(2);
    Tool tool(m_port);
    Tool onlooker(m_port);
    tool.Select(1);

    onlooker.SendRawData(1, "ee");
    ASSERT_TRUE(onlooker.NothingElseHasCome());
    tool.SendRawData(2, "ee");
    for (const char* bad : {"", "eee", "ee ee", "zzee"})
        tool.SendRawData(1, bad);
    tool.Call(1);
    tool.SendRawData(1, "01aB");

    QByteArray packet = selected.Receive(1);
    packet += selected.Receive(1000, 100ms);
    EXPECT_EQ(Device(1).ReadRawData(packet), QByteArray("\x01\xAB").leftJustified(16, '\0'));
    EXPECT_EQ(other.Receive(1, 0ms), "");
}

TEST_F(ToolServer, CallsTheSelectedAmpersandDeviceForAnyConnection)
{
    DeviceLine& selected = Connect(1, PacketFormat::Encrypted);
    DeviceLine& other = Connect(2, PacketFormat::Encrypted);
    Tool(m_port).Select(1);

    Tool second(m_port);
    second.Call(2);
    second.Call(1);
    EXPECT_EQ(Device(1).ReadCommand(selected.Receive(34)).value().mid(3, 3).toHex(), "011600");
    EXPECT_EQ(other.Receive(1, 50ms), "");
}

TEST_F(ToolServer, JoinsAFrameCutAtItsFirstAndLastByteAndGivesUpOneThatNeverEnds)
{
    Tool tool(m_port);
    const QByteArray frame = MakeToolFrame(kListRequest);
    tool.SendBytes("junk" + frame.left(1));
    RunEventsFor(50ms);
    tool.SendBytes(frame.mid(1).chopped(1));
    RunEventsFor(50ms);
    tool.SendBytes(frame.right(1));
    EXPECT_TRUE(tool.Receive().contains("keys_list"));

    tool.SendBytes(frame.left(10));
    RunEventsFor(100ms);
    m_clock.Advance(3001ms);
    RunEventsFor(100ms);
    EXPECT_TRUE(tool.NothingElseHasCome());
}

TEST_F(ToolServer, ServesFiveToolsAndFollowsItsPort)
{
    std::deque<Tool> tools;
    for (int count = 0; count < 5; ++count)
        ASSERT_TRUE(tools.emplace_back(m_port).NothingElseHasCome());
    const Tool sixth(m_port);
    EXPECT_TRUE(WaitFor([&] { return !sixth.IsConnected(); }));

    const quint16 newPort = FreePort();
    m_server.SetPort(newPort);
    ASSERT_TRUE(WaitFor([&] { return !tools[0].IsConnected() && m_server.IsListening(); }));
    EXPECT_TRUE(Tool(newPort).NothingElseHasCome());

    m_server.SetPort(0);
    EXPECT_TRUE(WaitFor([&] { return !Tool(newPort).IsConnected(); }));
}

} // namespace
