#pragma once

// What the lamp panel's menus do. A failure is told to the operator.

#include "station/events/message_processor.h"

#include <bitset>

class CObjectCondition;

/// False for a view-only operator, and on a client that may not command objects from their lamps.
bool MayControlObjects(const StationState& state);

bool ExchangeLamps(EventContext& context, quint16 first, quint16 second);
/// Asks twice, because the operators' own arrangement is lost.
void Sluice_SortLampsByNumber(EventContext& context);
void TakeServerLampPositions(EventContext& context);
/// Sets every red lamp anew from the database.
void Sluice_RefreshObjectQuiting(EventContext& context);

/// The commands for one object. Alarms keep coming while its menu is open, so each looks at the object afresh and
/// does nothing when it is gone or the command no longer applies.
class LampCommands {
public:
    LampCommands(MessageProcessor& processor, s_ObjAddr address);

    /// Null when the object has been deleted.
    CObjectCondition* Object() const;
    bool IsMaintenanceAllowed() const;
    bool CanIgnoreAlarms() const;

    void Raise(OperatorEventCode code, const OperatorEventDetails& details = {}) const;
    void StartMaintenance(std::chrono::minutes duration) const;
    /// Setting it also tells the emergency service.
    void SetFire(bool on) const;
    void RestorePeriodics(OperatorEventCode code) const;
    void SetAlarmsIgnored(bool ignored) const;
    void SetHighZonesOff(const std::bitset<96>& zones) const;
    void ClearImeis() const;
    void ClearBottomRows() const;
    void SendToDevice(quint8 command, quint8 value = 0) const;

private:
    MessageProcessor& m_processor;
    EventContext& m_context;
    s_ObjAddr m_address;
};
