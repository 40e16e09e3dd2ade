// How fast the device servers acknowledge packets, beside bare Qt echo servers, how many devices they hold, and
// what junk costs them.

#include "common/bytes/crc16.h"
#include "common/threads/event_thread.h"
#include "platform/process.h"
#include "receiver/codetables/cid_line.h"
#include "receiver/devices/device_sessions.h"
#include "receiver/devices/tcp_device_server.h"
#include "receiver/devices/udp_device_server.h"
#include "receiver/settings/settings.h"
#include "tests/support/free_port.h"
#include "tests/support/receiver/device_line.h"
#include "tests/support/receiver/false_heads.h"
#include "tests/support/wait_for.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QLoggingCategory>
#include <QNetworkDatagram>
#include <QProcess>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <QUdpSocket>

#include <cstdio>
#include <ctime>

namespace {

using Kind = DeviceLine::Kind;

// Length of one throughput run. AnswersPerSecond tests it only between waits, so a run can overrun
// it by the one second that a last Receive may take.
constexpr int kMeasureMs = 3000;
constexpr int kUdpPacketsInFlight = 32;
constexpr PacketFormat kFormat = PacketFormat::Encrypted;
// One place stays free for the device that is timed among them.
constexpr int kDevicesPerPort = C_TCP_devices_server_thread::kMaxConnections - 1;
const FakeDevice kDevice{.adminpass = kDefaultAdminPassword};

/// All six TCP servers and one UDP server, with the incoming list emptied as the hand-over would.
struct Receiver {
    // The settings, with a free port for each server, are published before a server is started,
    // and the emptying of the incoming list is set going before the first packet can arrive.
    Receiver()
    {
        for (auto& entry : settings.common.tcp_server)
            entry = {true, FreePort()};
        settings.common.udp_server[0] = {true, FreePort()};
        settings.common.in_tcp_udp_messages_max_count = kMaxMessageCount;
        shared.Publish(settings);

        handOver.Start();
        handOver.Call([this] {
            // The timer is made inside Call and parented to the thread's context object, because a
            // QTimer has to be started in the thread it belongs to.
            auto* timer = new QTimer(handOver.Context());
            QObject::connect(timer, &QTimer::timeout, [this] { shared.incoming.Clear(); });
            timer->start(300ms);
        });
        udp.start();
        for (int number = 1; number <= kTcpServerCount; ++number)
            tcp.emplace_back(shared, sessions, number).start();
    }

    // main polls this before it measures, so that no packet goes to a port that is not open yet.
    bool IsUp() const { return udp.IsBound() && std::ranges::all_of(tcp, &C_TCP_devices_server_thread::IsListening); }

    s_settings settings;
    // Declared before the servers and the hand-over thread, which work on it by reference. Members
    // are destroyed in reverse order, so those users are gone before the state is.
    s_shared_state shared;
    s_device_sessions sessions;
    EventThread handOver{"hand-over"};
    C_UDP_devices_server_thread udp{shared, sessions, 1};
    // A deque builds each server in place and leaves it there, while a vector would have to move
    // the earlier ones when it grows.
    std::deque<C_TCP_devices_server_thread> tcp;
};

// UDP and TCP count their ports apart, so one number serves both echo servers. The sockets belong
// to `parent` and are served by the event loop of its thread.
void StartEchoServers(QObject* parent, quint16 port)
{
    auto* udp = new QUdpSocket(parent);
    udp->bind(QHostAddress::AnyIPv4, port);
    QObject::connect(udp, &QUdpSocket::readyRead, [udp] {
        // Qt does not signal readyRead for the next datagram while one is left unread, so the
        // queue is drained at each signal.
        while (udp->hasPendingDatagrams()) {
            const QNetworkDatagram datagram = udp->receiveDatagram();
            udp->writeDatagram(datagram.makeReply(datagram.data()));
        }
    });
    auto* tcp = new QTcpServer(parent);
    tcp->listen(QHostAddress::AnyIPv4, port);
    QObject::connect(tcp, &QTcpServer::newConnection, [tcp] {
        QTcpSocket* socket = tcp->nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, [socket] { socket->write(socket->readAll()); });
    });
}

// Keeps a steady number of packets under way. For UDP 31 go out before the clock starts and each
// turn adds one and waits for one answer, so up to 32 are in flight. For TCP there is just the
// one, which makes the result a count of round trips.
qint64 AnswersPerSecond(Kind kind, quint16 port, const QByteArray& packet, int answerSize)
{
    DeviceLine line(kind, port);
    for (int i = 1; kind == Kind::Udp && i < kUdpPacketsInFlight; ++i)
        line.Send(packet);
    QElapsedTimer timer;
    timer.start();
    qint64 answers = 0;
    while (!timer.hasExpired(kMeasureMs)) {
        line.Send(packet);
        // Counts whole answers by their size. A wait that ends with nothing adds 0, and the next
        // turn sends a further packet all the same.
        answers += line.Receive(answerSize, 1s).size() / answerSize;
    }
    // Divides by the time that really passed, not by kMeasureMs: 9000 answers in 3100 ms give 2903
    // a second.
    return answers * 1000 / timer.elapsed();
}

void MeasureThroughput(const Receiver& receiver)
{
    // The echo servers need an event loop of their own, since this thread is busy sending and
    // waiting for answers.
    EventThread echo("echo");
    const quint16 echoPort = FreePort();
    echo.Start();
    echo.Call([&] { StartEchoServers(echo.Context(), echoPort); });

    const auto& common = receiver.settings.common;
    for (const Kind kind : {Kind::Udp, Kind::Tcp}) {
        const quint16 port = (kind == Kind::Udp ? common.udp_server[0] : common.tcp_server[0]).port;
        std::puts(kind == Kind::Udp ? "UDP, acknowledged packets a second on one port:"
                                    : "TCP, round trips a second on one connection:");
        for (const auto& [name, format] :
             {std::pair{'$', PacketFormat::Masked}, {'&', PacketFormat::Encrypted}, {'(', PacketFormat::Clocked}}) {
            const QByteArray packet = kDevice.Packet(format, {ZoneEvent(1, kZoneViolated, 1)}, 1);
            std::printf("  '%c'  %lld\n", name, AnswersPerSecond(kind, port, packet, FakeDevice::AnswerSize(format)));
        }
        // An echo returns as many bytes as it got, so the size of the filler is also the size of
        // the answer to wait for.
        const QByteArray filler(64, 'x');
        std::printf("  echo %lld\n", AnswersPerSecond(kind, echoPort, filler, filler.size()));
    }
}

/// Runs in a process of its own, so that the devices' sockets do not use up the receiver's open files.
int HoldDevices(quint16 port)
{
    // Has to come before the connections, because each device below holds a socket open.
    platform::RaiseOpenFilesLimit();
    FakeDevice device = kDevice;
    // Each child process is given the port of another server, so adding it keeps the ids of the
    // children apart, and apart from kDevice, which is timed among them. Within one child the
    // devices share the id and differ by object number.
    device.id += port;
    std::deque<DeviceLine> lines;
    for (quint16 object = 1; object <= kDevicesPerPort; ++object)
        lines.emplace_back(Kind::Tcp, port).Send(device.Packet(kFormat, {ZoneEvent(object, kZoneViolated, 1)}, 1));
    // Until the parent closes the pipe.
    std::getchar();
    return 0;
}

/// A packet must cost the same however many silent devices share its port.
void MeasureAmongSilentDevices(const Receiver& receiver)
{
    constexpr int kPackets = 1000;
    DeviceLine line(Kind::Tcp, receiver.settings.common.tcp_server[0].port);
    const QByteArray packet = kDevice.Packet(kFormat, {ZoneEvent(1, kZoneViolated, 1)}, 1);
    // std::clock adds up the processor time of all threads of this process. The work of the
    // servers is therefore included, as is that of this client, while the silent devices run in
    // other processes and do not count.
    const std::clock_t start = std::clock();
    for (int i = 0; i < kPackets; ++i) {
        line.Send(packet);
        line.Receive(FakeDevice::AnswerSize(kFormat), 1s);
    }
    // Seconds for all packets become microseconds for one: 0.05 s for 1000 packets prints as 50.
    std::printf("a round trip among %d silent devices takes %.0f us of processor time\n", receiver.sessions.Count(),
                1e6 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / kPackets);
}

// Starts this same program once for each TCP port, with the port as argument, which leads main
// into HoldDevices. When the devices are not all identified within 120 s, the result is false, but
// the figures are still printed and the children still ended.
bool MeasureConnections(const Receiver& receiver)
{
    QElapsedTimer timer;
    timer.start();
    std::deque<QProcess> holders;
    for (const auto& entry : receiver.settings.common.tcp_server)
        holders.emplace_back().start(QCoreApplication::applicationFilePath(), {QString::number(entry.port)});
    const bool all = WaitFor([&] { return receiver.sessions.Count() == kTcpServerCount * kDevicesPerPort; }, 120s);
    std::printf("%d devices connected and identified on %d ports in %lld ms\n", receiver.sessions.Count(),
                kTcpServerCount, timer.elapsed());
    MeasureAmongSilentDevices(receiver);
    for (QProcess& holder : holders) {
        // Ends the getchar in HoldDevices. It must come after the timing above, since the devices
        // hang up when their process returns.
        holder.closeWriteChannel();
        holder.waitForFinished();
    }
    return all;
}

// Gives the first TCP server and the UDP server one new port, publishes the settings while the
// servers run, and tries until both answer there.
bool MeasurePortChange(Receiver& receiver)
{
    auto& common = receiver.settings.common;
    const quint16 port = common.tcp_server[0].port = common.udp_server[0].port = FreePort();
    QElapsedTimer timer;
    timer.start();
    receiver.shared.Publish(receiver.settings);
    const auto answers = [&](Kind kind) {
        // Each try opens a new line, as a connection attempted before the port was open is of no
        // use later. The short patience keeps failed tries from adding much to the measured time.
        return DeviceLine(kind, port).Report(kDevice, kFormat, {PlainEvent(1, 112)}, 20ms).has_value();
    };
    // TCP is tried only in a pass in which UDP has answered, so success means that both answered
    // in the same pass.
    const bool moved = WaitFor([&] { return answers(Kind::Udp) && answers(Kind::Tcp); });
    std::printf("a new port answers after %lld ms\n", timer.elapsed());
    return moved;
}

/// Milliseconds of processor time that a device server spends on a megabyte of `pattern`, sockets apart.
double CostPerMegabyte(const QByteArray& pattern)
{
    // The intake gets settings, shared state and sessions of its own, apart from those of the
    // running Receiver, and is fed from memory.
    s_settings settings;
    settings.common.in_tcp_udp_messages_max_count = kMaxMessageCount;
    s_shared_state shared;
    shared.Publish(settings);
    s_device_sessions sessions;
    DeviceIntake intake(shared, sessions, e_transport::Tcp, 1);
    intake.RefreshSettings();

    // Whole repeats only: a pattern of 37 bytes is repeated 27,027 times and gives 999,999 bytes,
    // which is why the result is divided by the real size. A pattern must not be empty or longer
    // than 1,000,000 bytes.
    const std::string stream = pattern.repeated(1'000'000 / pattern.size()).toStdString();
    PacketFinder finder;
    const std::clock_t start = std::clock();
    // Each call reports how far it got, and the rest is offered again. The loop ends only because
    // the intake moves on through junk too.
    for (std::string_view rest = stream; !rest.empty();)
        rest.remove_prefix(intake.DecodeDeviceBuffer(rest, true, finder, {QHostAddress::LocalHost, 1, 1}).end);
    // Seconds per byte times 1e9 are milliseconds per megabyte: 0.005 s for 1,000,000 bytes give
    // 5.
    return 1e9 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / static_cast<double>(stream.size());
}

void PrintWorstCost(const char* name, const QByteArrayList& patterns)
{
    std::pair<double, QByteArray> worst;
    // Pairs compare by cost first, so the maximum keeps the dearest pattern together with its
    // bytes.
    for (const QByteArray& pattern : patterns)
        worst = std::max(worst, {CostPerMegabyte(pattern), pattern});
    std::printf("  %-32s %5.1f  (%s)\n", name, worst.first, worst.second.left(4).toHex(' ').constData());
}

void MeasureJunk()
{
    QByteArrayList good;
    // Goes through the enum by value, so a format placed after Clocked would be left out.
    for (int format = 0; format <= int(PacketFormat::Clocked); ++format)
        good << kDevice.Packet(PacketFormat(format), {ZoneEvent(1, kZoneViolated, 1)}, 1);

    // Heads may overlap: the densest stand at every second byte.
    QByteArrayList heads{"$", "&", "(", ")", ")\x10", ")\xF0", "&\x10"};
    for (const int from : {32, 0x4000, 0xFFF0}) {
        // The length is an int because the last run goes up to 65535: a 16-bit counter would wrap
        // to 0 there and the loop would not end.
        for (int length = from; length < from + 16; ++length)
            heads << FalseHeads(length);
    }

    // Anybody can seal these, since their CRC has no password in it.
    QByteArrayList sealed;
    // 24 records are the most whose length fits into the single length byte: 12 + 10 * 24 is 252,
    // while 25 would need 262.
    for (const quint8 records : {1, 24})
        sealed << WithCrc16(ByteWriter().U8('$').U8(1).U8(12 + 10 * records).Fill(12 + 10 * records, 'x').Data());
    for (const quint16 length : {16, 0xFFF0})
        sealed << WithCrc16(ByteWriter().U8(')').U16(length).U8(0).Fill(length, 'x').Data());

    std::puts("ms of processor time for a megabyte, at worst (and how that one begins):");
    PrintWorstCost("good packets of one alarm", good);
    PrintWorstCost("false heads", heads);
    PrintWorstCost("right CRC, wrong password or key", sealed);
}

void MeasureContactIdLines()
{
    constexpr int kMessages = 100000;
    const s_CID_converter_new_stream assembly;
    s_decoded_six_bytes record;
    record.CONT.atr = {.uniqnum = {{.n = 1234}}, .kyrMesCod = kZoneViolated, .ZoneNum = 7};
    QElapsedTimer timer;
    timer.start();
    for (int i = 0; i < kMessages; ++i)
        MessageToCidString(record, assembly, {});
    // Whole nanoseconds for one line: 50 ms for the 100,000 come to 500.
    std::printf("a Contact ID line takes %lld ns\n", timer.nsecsElapsed() / kMessages);
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    // An argument means a child started by MeasureConnections. It has to branch off before a
    // Receiver is made, or each child would start servers too.
    if (argc > 1)
        return HoldDevices(QByteArray(argv[1]).toUShort());
    // Keeps debug output of the servers from being timed along with their work.
    QLoggingCategory::setFilterRules("default.debug=false");

    Receiver receiver;
    if (!WaitFor([&] { return receiver.IsUp(); })) {
        std::puts("the servers did not start");
        return 1;
    }
    MeasureContactIdLines();
    MeasureJunk();
    MeasureThroughput(receiver);
    // The port change comes last because it alters the settings that the other measurements take
    // their ports from. It is skipped when the connections failed, and either failure makes the
    // exit code 1.
    return MeasureConnections(receiver) && MeasurePortChange(receiver) ? 0 : 1;
}
