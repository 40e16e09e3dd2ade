#include "station/network/receiverlink/receiver_link_server.h"

#include "platform/quit_signals.h"
#include "station/events/decoder/decoded_message.h"
#include "station/network/receiverlink/objects_table.h"

#include <thread>

namespace {

constexpr auto kHeadersPeriod = 10s;
constexpr int kReceiverLimit = 1;
constexpr auto kUnreadableReportPeriod = 10s;

// A receiver closes its side within milliseconds; these are for one that hangs, and for a stranger.
constexpr auto kLeaveSilence = 1s;
constexpr auto kLeaveTimeLimit = 30s;
constexpr auto kReceiversHeadStart = 1s;

// Only frames under the link key count as life, or any stranger could hold the one place with noise.
constexpr SocketEngineOptions kEngineOptions{.periods = {.tail = 3s, .traf = 30s},
                                             .signOfLife = SignOfLife::OwnerTouch};

} // namespace

CThread_25server::CThread_25server(ReceiverLinkQueues& queues, s_objects_table& objectsTable)
    : CThread_link("receiver link", kEngineOptions), m_queues(queues), m_objectsTable(objectsTable),
      m_unreadableReportPause(s_TickTimer::Expired(kUnreadableReportPeriod))
{
    m_queues.deviceCommands.SetOnPush([this] { Post([this] { SendDeviceCommands(); }); });
}

CThread_25server::~CThread_25server()
{
    m_queues.deviceCommands.SetOnPush({});
    Stop();
}

void CThread_25server::UpdateObject(const DecodedMessage& message)
{
    // The receiver sorts the objects that it hears in the same way.
    const bool behindRepeater = message.link.repeaterLevel != 0 || message.link.panelLevel != 0;
    s_objects_table_item item{.TS = message.routed, .RA = behindRepeater};
    if (message.packetKind != 0)
        item.HD = message.packetKind;
    m_objectsTable.UpdateObject(message.address, item, message.code, true);
}

void CThread_25server::Run()
{
    using Link = C_SOCKET_native_link;
    Link* engine = &Engine();
    connect(engine, &Link::Opened, engine, [this](s_native_conn_key connection) { OnOpened(connection); });
    connect(engine, &Link::Received, engine, [this](s_native_conn_key, const QByteArray& bytes) { OnReceived(bytes); });
    connect(engine, &Link::Sent, engine, [this] { SendDeviceCommands(); });
    connect(engine, &Link::Closed, engine, [this] { OnClosed(); });
    connect(engine, &Link::Checked, engine, [this] { OnChecked(); });
    Apply(m_wanted.Get());
}

void CThread_25server::Finish()
{
    // A logout or a shutdown ends the receiver at the same moment, and it has nobody else to give its last alarms to.
    if (platform::WasAskedToQuit() && m_peer.knowsKey)
        std::this_thread::sleep_for(kReceiversHeadStart);
    DismissReceiver();
}

void CThread_25server::Apply(const Settings& settings)
{
    if (settings.paused || settings.port != m_settings.port || settings.key != m_settings.key)
        DismissReceiver();
    m_settings = settings;
    if (!settings.paused)
        Engine().Listen(settings.port, kReceiverLimit);
}

/// The receiver forgets an alarm once it has written it, so everything that it has written is taken first.
void CThread_25server::DismissReceiver()
{
    NoteConfirmedCommands();
    if (!Engine().TakeLeave(kLeaveSilence, kLeaveTimeLimit))
        qWarning("receiver link: the peer did not close its side in time; alarms under way may be lost");
}

void CThread_25server::OnClosed()
{
    if (m_peer.knowsKey)
        qInfo("receiver link: closed; alarms accounted for since the receiver's start: %llu", m_tally.AccountedFor());
    m_peer = {};
}

void CThread_25server::OnOpened(s_native_conn_key connection)
{
    m_peer = {.connection = connection, .headersDue = s_TickTimer(kHeadersPeriod)};
    SendHeadersTable();
}

void CThread_25server::OnReceived(const QByteArray& bytes)
{
    m_peer.reader.Append(bytes);
    while (const auto frame = m_peer.reader.ExtractLinkFrame(m_settings.key)) {
        if (frame->header.dir == LinkDirection::ToStation)
            TakeFrame(*frame);
    }
    m_unreadableFrames += quint64(m_peer.reader.TakeDroppedCount());
}

void CThread_25server::TakeFrame(const s_link_frame& frame)
{
    Engine().TouchClient(m_peer.connection, C_SOCKET_native_link::IdleTimer::Traf);
    m_silence.Restart();
    if (frame.header.typ == LinkPayload::AlarmMessage) {
        m_queues.messages.Push(frame.payload);
        m_tally.NoteAlarm();
    } else if (frame.header.typ == LinkPayload::ReceiverStatus) {
        TakeStatus(frame.payload);
    }

    // Posted, so that no command goes to a connection that is only being read for the last time.
    if (!std::exchange(m_peer.knowsKey, true))
        Post([this] { SendDeviceCommands(); });
}

void CThread_25server::TakeStatus(const QByteArray& json)
{
    if (const quint64 missing = m_tally.NoteStatus(json); missing > 0)
        qWarning("receiver link: alarms lost on the way: %llu", missing);
    if (m_settings.isServerWorkstation)
        m_presence.HandleStatus(json);
}

/// The givers of the others are told when the connection ends.
void CThread_25server::NoteConfirmedCommands()
{
    if (m_peer.unconfirmed.empty() || !Engine().IsConfirmed(m_peer.connection))
        return;
    for (const WaitingCommand& command : std::exchange(m_peer.unconfirmed, {}))
        command.NoteSent();
}

void CThread_25server::OnChecked()
{
    m_presence.Supervise();
    NoteConfirmedCommands();
    // An arming or a disarming that is carried out hours later does harm. Whoever gave the command is told.
    if (m_silence.IsExpired())
        m_queues.deviceCommands.Clear();
    else
        SendDeviceCommands();
    if (m_unreadableFrames > 0 && m_unreadableReportPause.RestartIfExpired())
        qWarning("receiver link: frames that are broken or under another link key: %llu",
                 std::exchange(m_unreadableFrames, 0));
    if (m_peer.connection != kNoConnection && m_peer.headersDue.RestartIfExpired())
        SendHeadersTable();
}

void CThread_25server::SendHeadersTable()
{
    const s_encode_info_header header{.dir = LinkDirection::ToReceiver, .typ = LinkPayload::HeadersTable};
    QByteArray frames;
    for (const QByteArray& frame :
         EncodeLinkSeries(m_objectsTable.HeadersStats().ToJsonString(), header, m_settings.key, ++m_lastSeriesId))
        frames += frame;
    // Statistics are not worth a connection that brings alarms: a receiver that is behind gets the next table.
    if (frames.size() <= Engine().SendRoom(m_peer.connection))
        Engine().SendToClient(m_peer.connection, frames);
}

void CThread_25server::SendDeviceCommands()
{
    while (m_peer.knowsKey && !m_silence.IsExpired() && Engine().SendRoom(m_peer.connection) >= kMaxFrameToReceiver) {
        const auto command = m_queues.deviceCommands.TakeOldest();
        if (!command)
            return;
        if (Engine().SendToClient(m_peer.connection, command->bytes))
            m_peer.unconfirmed.push_back({.bytes = {}, .receipt = command->receipt});
    }
}
