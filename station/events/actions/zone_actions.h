#pragma once

struct ActionTarget;
struct DecodedMessage;

/// The messages that name one zone, and the panel's periodic list of zones in alarm. Other codes change nothing.
void ApplyZoneMessage(ActionTarget& target, const DecodedMessage& message);

/// Adds the text for the emergency service to the outcome, when the object reports alarms of that code.
void ReportAlarmKind(ActionTarget& target, const DecodedMessage& message);
