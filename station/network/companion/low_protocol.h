#pragma once

#include "common/obj_addr.h"
#include "station/core/grow_buffer.h"

#include <QByteArray>

#include <vector>

class QDateTime;
struct DecodedMessage;
struct ObjectConfig;

// The frames of the message-service channel: an 11-byte header, a payload that makes up the fixed part with it, and a
// tail that nobody uses. The header's CRC covers the fixed part. All numbers are little-endian.

enum class CompanionCode : quint16 {
    // To the companion.
    Options = 1004,
    Alive = 1006,
    ObjectState = 1007,
    LocalTime = 1009,
    Alarm = 1010,
    AskCoordinates = 1011,

    // From the companion.
    SetOptions = 6001,
    ClearOptions = 6002,
    AskOptions = 6003,
    AskAlive = 6005,
    AskLocalTime = 6008,
    SetMode = 6009,
    SetCoordinates = 6012,
};

struct s_lowProtocol_frame {
    CompanionCode code{};
    QByteArray payload = {};

    /// The bytes on the wire, in the name of a workstation.
    QByteArray ToBytes(quint8 workstation) const;

    static s_lowProtocol_frame Options(quint32 optionWord);
    static s_lowProtocol_frame ObjectState(const DecodedMessage& message);
    static s_lowProtocol_frame LocalTime(const QDateTime& time);
    static s_lowProtocol_frame Alarm(s_ObjAddr address, quint16 eventCode, const ObjectConfig& object);
    static s_lowProtocol_frame AskCoordinates(s_ObjAddr address);

    bool operator==(const s_lowProtocol_frame&) const = default;
};

/// Finds the frames in one connection's byte stream. It never holds more than `kMaxFrameSize` bytes.
class s_lowProtocol {
public:
    static constexpr int kMaxFrameSize = 8192;

    /// `Named` passes over the frames that come from workstation 0 or 255.
    enum class Senders { Any, Named };

    /// The good frames that these bytes complete, in order.
    std::vector<s_lowProtocol_frame> ReceiveAndProcess(const QByteArray& received, Senders senders = Senders::Any);
    /// How often a frame that could never fit has emptied the buffer.
    quint32 OverlongFrames() const { return m_overlongFrames; }

private:
    /// Returns how many bytes at the front of the buffer are dealt with.
    int Scan(std::vector<s_lowProtocol_frame>& frames, Senders senders);

    s_GrowBuffer m_buffer{kMaxFrameSize};
    quint32 m_overlongFrames = 0;
};
