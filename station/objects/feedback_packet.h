#pragma once

#include "common/obj_addr.h"

#include <QByteArray>

#include <functional>
#include <optional>

class CObjectCondition;
struct s_ProgramSettings;

/// A command from the station to an object's panel.
struct FeedbackCommand {
    // The commands whose packets carry a value; all others are sent as their bare number.
    static constexpr quint8 kSwitchOutlet = 5;
    static constexpr quint8 kAskOutlets = 9;
    static constexpr quint8 kWordCommand17 = 17;
    static constexpr quint8 kWordCommand19 = 19;

    s_ObjAddr address;
    quint8 command = 0;
    quint8 value = 0;      ///< 0..31, for `kSwitchOutlet`.
    quint16 extra = 0;     ///< For the two word commands.
    bool setClock = false; ///< Sends the local time to all panels instead; needs no object.
};

/// Hands a packet to the control-panel port; false when it is not taken.
using FeedbackSender = std::function<bool(const QByteArray& packet)>;

/// Builds the scrambled packet of the station's own route and sends it. False when the command is refused or the sender
/// does not take it; an object that this route does not reach is no failure.
bool FbckCmd_BuildAndSend(const FeedbackSender& send, const CObjectCondition* object, const s_ProgramSettings& settings,
                          const FeedbackCommand& command);

/// The plain packet for the receiver program. Nothing unless the object is reached that way and takes the command.
std::optional<QByteArray> FbckCmd_BuildDriverPacket(const CObjectCondition& object, const s_ProgramSettings& settings,
                                                    const FeedbackCommand& command);
