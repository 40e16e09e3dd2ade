#include "station/network/companion/message_service.h"

#include "common/bytes/byte_io.h"
#include "station/core/settings/program_settings.h"
#include "station/objects/objects_list.h"

#include <cmath>
#include <limits>

namespace {

constexpr quint32 kTrayOnMinimiseOption = 0x20;
constexpr quint32 kHiddenWindowOption = 0x40;
constexpr quint32 kChangeableOptions = 0xFFFF00FE;

// A second companion is accepted and closed at once, so the listener never has to close.
constexpr int kNoClientLimit = std::numeric_limits<int>::max();

constexpr SocketEngineOptions kEngineOptions{.signOfLife = SignOfLife::NotNeeded, .listenOn = QHostAddress::LocalHost};

int PayloadSize(CompanionCode request)
{
    switch (request) {
    case CompanionCode::SetOptions:
    case CompanionCode::ClearOptions:
        return 4;
    case CompanionCode::SetMode:
        return 1;
    case CompanionCode::SetCoordinates:
        return 11;
    default:
        return 0;
    }
}

} // namespace

CZorvanNMessServiceSocket::CZorvanNMessServiceSocket(CZV3ObjectsList& objects, const s_ProgramSettings& settings,
                                                     QObject* parent)
    : QObject(parent), m_objects(objects), m_settings(settings), m_engine(kEngineOptions)
{
    connect(&m_engine, &C_SOCKET_native_link::Opened, this, &CZorvanNMessServiceSocket::OnAccept);
    connect(&m_engine, &C_SOCKET_native_link::Received, this, &CZorvanNMessServiceSocket::OnReceive);
    connect(&m_engine, &C_SOCKET_native_link::Closed, this, &CZorvanNMessServiceSocket::OnClose);
}

Status CZorvanNMessServiceSocket::Open(quint16 port)
{
    Close();
    m_engine.Listen(port, kNoClientLimit);
    if (m_engine.ListenerIsOpen())
        return {};
    Close();
    return Failure{QString("Не удалось открыть порт %1 службы сообщений").arg(port)};
}

bool CZorvanNMessServiceSocket::WantsTrayOnMinimise() const
{
    return (m_companion.options & kTrayOnMinimiseOption) != 0;
}

void CZorvanNMessServiceSocket::OnAccept(s_native_conn_key connection)
{
    if (IsConnected())
        m_engine.CloseConnection(connection);
    else
        m_companion.connection = connection;
}

void CZorvanNMessServiceSocket::OnClose(s_native_conn_key connection)
{
    if (connection == m_companion.connection)
        m_companion = {};
}

void CZorvanNMessServiceSocket::OnReceive(s_native_conn_key connection, const QByteArray& bytes)
{
    if (connection != m_companion.connection)
        return;
    for (const s_lowProtocol_frame& frame : m_companion.reader.ReceiveAndProcess(bytes)) {
        if (frame.payload.size() == PayloadSize(frame.code))
            DispatchIncoming(frame);
    }
    // Only the last wish counts: one read can hold thousands, and alarms wait while the windows are moved.
    const std::optional<bool> hidden = std::exchange(m_companion.wantsWindowHidden, std::nullopt);
    if (hidden == true)
        emit HideWindowRequested();
    else if (hidden == false)
        emit RestoreWindowRequested();
}

void CZorvanNMessServiceSocket::DispatchIncoming(const s_lowProtocol_frame& frame)
{
    ByteReader payload(frame.payload);
    switch (frame.code) {
    case CompanionCode::SetOptions:
        return SetOptions(payload.U32());
    case CompanionCode::ClearOptions:
        return ClearOptions(payload.U32());
    case CompanionCode::AskOptions:
        return SendMessage(s_lowProtocol_frame::Options(m_companion.options));
    case CompanionCode::AskAlive:
        return SendMessage({CompanionCode::Alive});
    case CompanionCode::AskLocalTime:
        return SendMessage(s_lowProtocol_frame::LocalTime(platform::LocalNow()));
    case CompanionCode::SetMode:
        m_companion.mode = payload.U8();
        return;
    case CompanionCode::SetCoordinates:
        return SetCoordinates(payload);
    default:
        return;
    }
}

void CZorvanNMessServiceSocket::SetOptions(quint32 bits)
{
    m_companion.options |= bits & kChangeableOptions;
    if (bits & kHiddenWindowOption)
        m_companion.wantsWindowHidden = true;
}

void CZorvanNMessServiceSocket::ClearOptions(quint32 bits)
{
    m_companion.options &= ~bits;
    if (bits & kHiddenWindowOption)
        m_companion.wantsWindowHidden = false;
}

void CZorvanNMessServiceSocket::SetCoordinates(ByteReader& payload)
{
    const float latitude = payload.F32();
    const float longitude = payload.F32();
    const s_ObjAddr address{.NOMER = payload.U16(), .RAZDEL = payload.U8()};
    if (address.IsValid() && std::isfinite(latitude) && std::isfinite(longitude))
        m_objects.m_a_ConditionsNP_OLDNET_MsrvTSR_SetCoord(address, latitude, longitude);
}

void CZorvanNMessServiceSocket::AskCoordinates(s_ObjAddr address)
{
    if (!address.IsNull())
        SendMessage(s_lowProtocol_frame::AskCoordinates(address));
}

void CZorvanNMessServiceSocket::SendObjectState(const DecodedMessage& message)
{
    SendMessage(s_lowProtocol_frame::ObjectState(message));
}

void CZorvanNMessServiceSocket::SendAlarm(s_ObjAddr address, quint16 code)
{
    const CObjectCondition* object = m_objects.m_a_ConditionsNP_GetRawPtr(address);
    if (object && !object->HasNoCoordinates())
        SendMessage(s_lowProtocol_frame::Alarm(address, code, *object));
}

void CZorvanNMessServiceSocket::SendMessage(const s_lowProtocol_frame& frame)
{
    m_engine.SendToClient(m_companion.connection, frame.ToBytes(m_settings.GetWorkStation()));
}
