#pragma once

// What an operator does to the lamps and their objects, from whichever window. Each command asks its own rule first.
// A refusal or a failure is told to the operator.

#include "station/core/rights/permission.h"
#include "station/events/message_processor.h"
#include "station/objects/object_names.h"

#include <bitset>

class CObjectCondition;

bool ExchangeLamps(EventContext& context, quint16 first, quint16 second);
/// Asks twice, because the operators' own arrangement is lost.
void Sluice_SortLampsByNumber(EventContext& context);
void TakeServerLampPositions(EventContext& context);
/// Sets every red lamp anew from the database. Needs no right.
void Sluice_RefreshObjectQuiting(EventContext& context);

/// The commands for the object that has the address now. Alarms keep coming while its menu is open, so each looks at
/// the object afresh. Once the address is another object's, all are refused.
class LampCommands {
public:
    LampCommands(MessageProcessor& processor, s_ObjAddr address);

    /// Null when the object has been deleted or renumbered.
    CObjectCondition* Object() const;
    /// For greying out: whether the event could be raised now.
    Permission Check(OperatorEventCode code) const;

    /// False after a refusal.
    bool Raise(OperatorEventCode code, const OperatorEventDetails& details = {}) const;
    void StartMaintenance(std::chrono::minutes duration) const;
    /// Setting it also tells the emergency service.
    void SetFire(bool on) const;
    void RestorePeriodics(OperatorEventCode code) const;
    void SetAlarmsIgnored(bool ignored) const;
    void SetHighZonesOff(const std::bitset<96>& zones) const;
    void ClearImeis() const;
    void ClearBottomRows() const;
    void CallTeam(quint16 team) const;

private:
    bool Allows(const Permission& permission) const;
    bool Allows(Action action) const;

    MessageProcessor& m_processor;
    EventContext& m_context;
    s_ObjAddr m_address;
    ObjectNames m_names;
};
