#pragma once

#include "station/network/receiverlink/objects_table.h"
#include "station/network/receiverlink/receiver_link_server.h"
#include "station/runtime/hub.h"
#include "station/runtime/parts/links/port_notice.h"

class MessageIntake;

/// The link to the receiver program, and the table of the objects that were heard through it.
class ReceiverLink : public StationPart {
public:
    ReceiverLink(const StationContext& station, MessageIntake& intake);

    CThread_25server& Server() { return m_server; }
    ReceiverLinkQueues& Queues() { return m_queues; }
    s_objects_table& ObjectsTable() { return m_objectsTable; }

    void ApplySettings() override;
    void BeginWork() override;
    void StopInput() override { m_server.Stop(); }
    void EndWork() override;

private:
    bool Process(const QByteArray& json);
    void SaveObjectsTable();

    ReceiverLinkQueues m_queues;
    s_objects_table m_objectsTable;
    CThread_25server m_server{m_queues, m_objectsTable};
    PortNotice m_portNotice{m_station, "Приёмник не может подключиться, и его тревоги сюда не поступают!"};
};
