#pragma once

#include <QtGlobal>

struct ActionTarget;
struct DecodedMessage;

/// Arming, disarming, access, the request to arm and the two periodic messages, which tell whether the panel is armed.
/// Other codes change nothing.
void ApplyArmingMessage(ActionTarget& target, const DecodedMessage& message);

/// Some panels report that they have started anew as an arming by this user.
bool IsResetUser(quint16 deviceType, quint8 user);

/// The device has started anew; the next tick reports that it is under control again.
void ResumeControl(ActionTarget& target, const DecodedMessage& message);

/// Panels of one type report their zones 1 and 2 as one.
void JoinTwinZones(ActionTarget& target);
