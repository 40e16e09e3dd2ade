#pragma once

#include "common/threads/mutexed.h"
#include "station/core/records/send_way.h"

/// The send ways as the senders' threads see them.
struct SharedSendWays {
    s_MutexedValue<s_SendWaysSetts> s_SendWaysSetts_Shared;
    /// The way that the editor is trying out with unsaved settings; empty when no test runs.
    s_MutexedValue<s_SendWay> s_SendWayUnderTest_Shared;

    std::optional<s_SendWay> Find(const QUuid& guid) const
    {
        const s_SendWay tested = s_SendWayUnderTest_Shared.Get();
        return s_SendWaysSetts_Shared.Read(
            [&](const s_SendWaysSetts& list) { return m_a_SendWays_FindByGuidOrTested(list, guid, tested); });
    }
};
