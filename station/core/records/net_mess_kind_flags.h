#pragma once

#include "station/core/records/net_mess.h"

#include <atomic>

/// Holds message processing back while the data it works on is being changed.
class s_NetMessKindFlags {
public:
    void SetAllOn() { m_held = true; }
    void SetAllOff() { m_held = false; }

    /// Whether messages of this kind must wait. The service kinds never do, unknown kinds always.
    bool GetByLetter(char kind) const
    {
        switch (kind) {
        case kMessKindPause:
        case kMessKindStop:
            return false;
        case kMessKindDevice:
        case kMessKindSystem:
        case kMessKindOperator:
        case kMessKindAcknowledgement:
        case kMessKindIdle:
            return m_held;
        default:
            return true;
        }
    }

private:
    std::atomic<bool> m_held = false;
};
