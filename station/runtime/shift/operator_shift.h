#pragma once

#include "station/runtime/shift/operator_login.h"
#include "station/runtime/station_context.h"

/// Who is at the console. Each login shows the console's dialog and is false when that was cancelled.
class OperatorShift {
public:
    explicit OperatorShift(const StationContext& station) : m_station(station) {}

    /// Nobody is logged in, but the next login offers the operator who worked last.
    void RecallLastOperator();
    /// Journals nothing: that is for the start.
    bool LogInAtStart();
    /// Lets the messages flow, journals the start of the workstation and of the shift, and loads the journal.
    void BeginFirstShift();
    /// Journals the end of one shift and the beginning of the next.
    bool ChangeOperator();
    /// Makes the chosen one the configurator's operator and journals that. A workstation without the right to open the
    /// configurator is told so.
    bool LogInToConfigurator();

private:
    std::optional<s_OperatorRecord> Ask(LoginPurpose purpose, quint16 preselected);
    void TakeShift(const s_OperatorRecord& record);

    const StationContext m_station;
};
