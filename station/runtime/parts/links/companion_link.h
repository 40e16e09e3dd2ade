#pragma once

#include "station/network/companion/message_service.h"
#include "station/runtime/hub.h"

/// Keeps the companion program's channel open while the workstation works.
class CompanionLink : public StationPart {
public:
    explicit CompanionLink(const StationContext& station);

    CZorvanNMessServiceSocket& Channel() { return m_channel; }

    void BeginWork() override;
    void EndWork() override { m_channel.Close(); }

private:
    CZorvanNMessServiceSocket m_channel;
};
