#include "receiver/devices/session_forms.h"

#include <QStringList>

namespace {

QVariant ExactNumber(quint64 number)
{
    constexpr quint64 kLargestExactDouble = quint64{1} << 53;
    return number <= kLargestExactDouble ? QVariant(number) : QVariant(QString::number(number));
}

QVariantMap SessionInfo_ToVariantMap(const s_session_info& info)
{
    return {{"m_far_host", info.m_far_host.toString()},
            {"m_far_port", info.m_far_port},
            {"m_thread_ident_number", ExactNumber(info.m_thread_ident_number)},
            {"protocol", static_cast<int>(info.protocol)},
            {"m_HDR", info.m_HDR},
            {"m_adminpass", info.m_adminpass},
            {"m_sock_uid", ExactNumber(info.m_sock_uid)},
            {"m_datetime_utc", info.m_datetime_utc.toString(Qt::ISODateWithMs)}};
}

s_session_info SessionInfo_FromVariant(const QVariant& value)
{
    const QVariantMap map = value.toMap();
    return {.m_sock_uid = map["m_sock_uid"].toULongLong(),
            .m_far_host = QHostAddress(map["m_far_host"].toString()),
            .m_far_port = static_cast<quint16>(map["m_far_port"].toUInt()),
            .m_thread_ident_number = map["m_thread_ident_number"].toULongLong(),
            .protocol = static_cast<e_transport>(static_cast<quint8>(map["protocol"].toUInt())),
            .m_HDR = static_cast<quint8>(map["m_HDR"].toUInt()),
            .m_adminpass = map["m_adminpass"].toUInt(),
            .m_datetime_utc = map["m_datetime_utc"].toDateTime()};
}

} // namespace

QString ProtocolName(e_transport protocol)
{
    switch (protocol) {
    case e_transport::None:
        return "none";
    case e_transport::Tcp:
        return "TCP";
    case e_transport::Udp:
        return "UDP";
    }
    return "?";
}

QString Session_SocketUidsText(const s_session_entry& entry)
{
    QStringList uids;
    for (const auto& [uid, info] : entry.m_sockets)
        uids.append(QString::number(uid));
    return uids.join(',');
}

QString Session_WorkingSocketUidText(const s_session_entry& entry)
{
    const auto socket = SessionInfo_FromSession(entry);
    return socket ? QString::number(socket->m_sock_uid) : QString();
}

QString Session_WorkingSocketText(const s_session_entry& entry)
{
    const auto socket = SessionInfo_FromSession(entry);
    if (!socket)
        return {};
    QStringList pieces{socket->m_far_host.toString() + ':' + QString::number(socket->m_far_port),
                       ProtocolName(socket->protocol)};
    if (socket->m_HDR != 0)
        pieces.append(QString("HDR=0x%1").arg(socket->m_HDR, 2, 16, QChar('0')));
    if (socket->m_datetime_utc.isValid())
        pieces.append('(' + socket->m_datetime_utc.toLocalTime().toString("dd.MM.yyyy/hh:mm:ss.zzz") + ')');
    return pieces.join(", ");
}

QVariantMap DeviceSession_ToVariantMap(const s_device_session& session)
{
    return {{"m_key", session.m_key.ToVariantMap()},
            {"m_SI", SessionInfo_ToVariantMap(session.m_SI)},
            {"m_programming_way", session.m_programming_way}};
}

s_device_session DeviceSession_FromVariant(const QVariant& value)
{
    const QVariantMap map = value.toMap();
    return {s_MessSourceId::FromVariantMap(map["m_key"].toMap()), SessionInfo_FromVariant(map["m_SI"]),
            static_cast<quint8>(map["m_programming_way"].toUInt())};
}
