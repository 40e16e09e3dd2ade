#include "station/objects/feedback_packet.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "common/command_frame.h"
#include "platform/time/clock.h"
#include "station/core/settings/program_settings.h"
#include "station/objects/record/object_condition.h"

#include <QRandomGenerator>

namespace {

constexpr quint8 kClockPacket = 20;
constexpr quint8 kCommandPacket = 22;
constexpr int kFirstScrambledByte = 4;
constexpr int kRandomByte = 13;
constexpr int kDestinationSize = 7;
constexpr int kCellDigits = 10;

enum RouteFlag : quint8 {
    kRouteServer2 = 0x02,
    kRouteServer1 = 0x04,
    kRouteClock = 0x08,
    kRouteModemOnPanel = 0x08,
    kRouteByCellNumber = 0x10,
    kRouteInternet = 0x20,
    kRouteCan = 0x40,
    kRouteObx = 0x80,
};

/// What differs between a clock packet and a command packet.
struct Envelope {
    quint8 kind = 0;
    quint8 route = 0;
    QByteArray tail; ///< The time, or where the panel is reached.
};

quint8 Bcd(int value)
{
    return quint8(value / 10 << 4 | value % 10);
}

Envelope ClockEnvelope()
{
    const QDateTime now = platform::LocalNow();
    const QDate date = now.date();
    ByteWriter time;
    time.U8(now.time().second()).U8(Bcd(now.time().minute()));
    time.U8(Bcd(now.time().hour()) | date.day() / 10 << 6);
    time.U8(date.month() << 4 | date.day() % 10).U8(date.year() % 100);
    return {kClockPacket, kRouteClock, time.Data()};
}

/// The first ten digits, two to a byte.
QByteArray PackedCellNumber(const QString& number)
{
    QByteArray digits;
    for (const QChar character : number) {
        if (character >= '0' && character <= '9')
            digits += character.toLatin1();
    }
    return QByteArray::fromHex(digits.leftJustified(kCellDigits, '0', true));
}

std::optional<Envelope> CommandEnvelope(const CObjectCondition& object, const s_ProgramSettings& settings)
{
    const s_ObjFeedbackProps& props = object.m_FeedBackProps;
    quint8 route = (settings.m_bServer1_forFB14 ? kRouteServer1 : 0) |
                   (settings.m_bServer2_forFB14 ? kRouteServer2 : 0) | (props.throughInternet ? kRouteInternet : 0) |
                   (props.throughCan ? kRouteCan : 0) | (props.throughObx ? kRouteObx : 0);

    ByteWriter destination;
    const DeviceEndpoint endpoint = ObjCond_FbckEndpoint(object);
    if (props.throughInternet && endpoint.ip != 0) {
        destination.U8(0).U32Be(endpoint.ip).U16Be(endpoint.port);
    } else if (props.throughInternet && !props.fixedIpAddress && props.allowCalling) {
        if (settings.m_byModemPodkluchenK_comp0_PKP1 > 1)
            return std::nullopt;
        route |= kRouteByCellNumber | (settings.m_byModemPodkluchenK_comp0_PKP1 == 1 ? kRouteModemOnPanel : 0);
        destination.Bytes(PackedCellNumber(props.cellNumber));
    }
    return Envelope{kCommandPacket, route, destination.PadTo(kDestinationSize).Data()};
}

/// The three bytes that say what to do; nothing when the object's card forbids it.
std::optional<QByteArray> CommandBytes(const s_ObjFeedbackProps& props, const FeedbackCommand& command)
{
    constexpr quint8 kOutletsHead = 0x20;
    constexpr quint8 kOnObxBit = 0x80;
    ByteWriter bytes;
    switch (command.command) {
    case FeedbackCommand::kSwitchOutlet:
    case FeedbackCommand::kAskOutlets: {
        if (!props.Has(kFbckOutletCommands))
            return std::nullopt;
        const bool onObx = props.Has(kFbckOutletsOnObx);
        bytes.U8(kOutletsHead | (command.command == FeedbackCommand::kSwitchOutlet ? command.value & 0x1F : 0));
        return bytes.U8(command.command | (onObx ? kOnObxBit : 0)).U8(onObx ? props.FBCK_OBX_OUTLETS : 0).Data();
    }
    case FeedbackCommand::kWordCommand17:
        return bytes.U8(4).U16Be(command.extra).Data();
    case FeedbackCommand::kWordCommand19:
        return bytes.U8(6).U16Be(command.extra).Data();
    default:
        return bytes.U8(1).U8(command.command & 0x7F).U8(0).Data();
    }
}

/// The packet up to its CRC.
std::optional<QByteArray> PlainPacket(const Envelope& envelope, const s_ObjFeedbackProps& props,
                                      const FeedbackCommand& command)
{
    const auto commandBytes = CommandBytes(props, command);
    if (!commandBytes)
        return std::nullopt;
    const bool passNumber = props.throughObx && props.passObxNumber;
    const quint16 number = command.address.NOMER;

    ByteWriter packet;
    packet.U8(envelope.kind).U8(envelope.route);
    packet.U8(passNumber ? 0xD7 : 0xD6).U8(passNumber ? props.obxSystemNumber : 0);
    packet.U8(0x48).U8(number >> 8 & 0x1F).U8((number >> 13) + 8).U8(number & 0xFF);
    packet.Bytes(*commandBytes).U8(1).U8(0).U8(QRandomGenerator::global()->bounded(256));
    return packet.Bytes(envelope.tail).Data();
}

std::optional<QByteArray> PlainCommandPacket(const CObjectCondition& object, const s_ProgramSettings& settings,
                                             const FeedbackCommand& command)
{
    // A packet has no room for a partition.
    const auto envelope = command.address.RAZDEL == 1 ? CommandEnvelope(object, settings) : std::nullopt;
    return envelope ? PlainPacket(*envelope, object.m_FeedBackProps, command) : std::nullopt;
}

QByteArray Scrambled(QByteArray packet)
{
    const auto random = quint8(packet.at(kRandomByte));
    for (int i = kFirstScrambledByte; i < kRandomByte; ++i)
        packet[i] = char(packet.at(i) ^ random ^ EntryMask(random + i - kFirstScrambledByte));
    return packet;
}

bool IsOnStationRoute(const s_ObjFeedbackProps& props, const s_ProgramSettings& settings)
{
    const bool hasServer = settings.m_bServer1_forFB14 || settings.m_bServer2_forFB14;
    return props.throughObx || props.throughCan ||
           (props.throughInternet && hasServer && !settings.m_bInternetIsPriorityFroFB14);
}

} // namespace

bool FbckCmd_BuildAndSend(const FeedbackSender& send, const CObjectCondition* object, const s_ProgramSettings& settings,
                          const FeedbackCommand& command)
{
    if (!send)
        return true;
    std::optional<QByteArray> packet;
    if (command.setClock)
        packet = PlainPacket(ClockEnvelope(), object ? object->m_FeedBackProps : s_ObjFeedbackProps(), command);
    else if (object && !IsOnStationRoute(object->m_FeedBackProps, settings))
        return true;
    else if (object)
        packet = PlainCommandPacket(*object, settings, command);
    return packet && send(WithCrc16(Scrambled(*packet)));
}

std::optional<QByteArray> FbckCmd_BuildDriverPacket(const CObjectCondition& object, const s_ProgramSettings& settings,
                                                    const FeedbackCommand& command)
{
    const auto packet =
        object.m_FeedBackProps.throughDriver ? PlainCommandPacket(object, settings, command) : std::nullopt;
    return packet ? std::optional(WithCrc16(*packet)) : std::nullopt;
}
