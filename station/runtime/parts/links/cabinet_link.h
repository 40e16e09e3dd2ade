#pragma once

#include "station/events/journal/insert_record.h"
#include "station/network/cabinet/cabinet_server.h"
#include "station/runtime/hub.h"
#include "station/runtime/parts/links/port_notice.h"

/// Feeds the personal cabinet from the server workstation.
class CabinetLink : public StationPart {
public:
    explicit CabinetLink(const StationContext& station);

    bool IsPeerActive() const { return m_server.IsRunning() && m_server.IsPeerActive(); }

    void ApplySettings() override;
    void BeginWork() override { m_server.Start(); }
    void EndWork() override { m_server.Stop(); }

private:
    CabinetQueue m_queue;
    CThread_server_of_Cabinet m_server;
    PortNotice m_portNotice{m_station, "Личный кабинет не может подключиться."};
};
