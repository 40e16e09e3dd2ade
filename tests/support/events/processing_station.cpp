/*
 * Sets up a whole station for tests, fed through Receive and read back from its database and
 * recorded outputs. Both constructors open the database and then call Start, which loads the
 * reference data, puts the operator on shift and connects the processor to the outputs. A client
 * shares the server's database, and the copies that the server records for it reach it through
 * TakeCopiesFrom.
 */
#include "tests/support/events/processing_station.h"

#include "platform/storage/installation.h"
#include "station/events/journal/journal_columns.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/object_rows.h"
#include "tests/support/station/test_database.h"
#include "tests/support/station/work_phase.h"

ProcessingStation::ProcessingStation()
{
    EXPECT_TRUE(platform::CreateInstallationFolder());
    OpenTestDatabase(db);
    Start();
}

ProcessingStation::ProcessingStation(ProcessingStation& server, quint8 workstation)
{
    state.m_settings.SetWorkStation(workstation);
    db.Open(server.db.Location());
    Start();
    state.m_settings.m_OwnWsRecord.rights = WorkstationRights::All();
    // Toggling would remove a workstation that is already in the group.
    if (!data.m_a_ObjGroups.ObjGroups_IsWsInGroup(workstation, 1))
        data.m_a_ObjGroups.ObjGroups_ToggleWs(workstation, 1);
    server.state.m_workstations.GetOrInsert(workstation)->rights = WorkstationRights::All();
    server.outputs.clients.push_back(workstation);
}

void ProcessingStation::Start()
{
    EnterWork(state);
    EXPECT_TRUE(LoadAllReferenceData(data, state, ui)) << ui.NoticeTexts().join('\n').toStdString();
    state.m_curOperator = {
        .rights = ~quint32{J_viewonly | kOperatorSoundsOff}, .name = "Дежурный", .number = kOperatorNumber};
    state.m_configuratorOperator = state.m_curOperator;
    // The processor now holds pointers into this object's outputs, so the station must stay where
    // it was built.
    processor.Outputs() = outputs.All();
}

CObjectCondition& ProcessingStation::AddObject(s_ObjAddr address, const std::function<void(ObjectConfig&)>& configure,
                                               const ObjectIntervals& intervals)
{
    CObjectCondition& object = *data.m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(address);
    object.NAME = QString("Объект %1").arg(address.NOMER);
    // One bit for each of the 16 zones. configure runs after these defaults and can replace them.
    object.ZONE_BEING_MASK = 0xFFFF;
    if (configure)
        configure(object);
    data.m_Objects.m_a_ObjTimers_GetRawPtr(address)->SetIntervals(intervals, false);
    // Comes after configure, so that the stored row includes its changes.
    WriteObjectToBase(db, address, object, intervals, data.m_db_changes_list[WatchedTable::Objects].NextChangeTime());
    return object;
}

bool ProcessingStation::Receive(s_ObjAddr address, quint16 code, std::optional<quint8> zone, std::optional<quint8> user)
{
    return processor.ProMes_ProcessAlarmRecord(AlarmRecord(address, code, zone, user));
}

void ProcessingStation::TakeCopiesFrom(ProcessingStation& sender)
{
    // The queue is emptied before the copies are processed, so whatever is added meanwhile waits
    // for the next call.
    for (const s_NetMess& copy : std::exchange(sender.outputs.copies[state.Workstation()], {}))
        EXPECT_TRUE(processor.ProcessNetMessage(copy));
}

std::vector<CJournalElement> ProcessingStation::StoredRows()
{
    std::vector<CJournalElement> rows;
    db.ForEach(QString("select %1 from MESS_LOG order by MESSAGE_ID").arg(JournalColumnList()), {},
               [&rows](const Row& row) { rows.push_back(ReadJournalElement(row)); });
    return rows;
}

std::vector<int> ProcessingStation::StoredCodes()
{
    std::vector<int> codes;
    for (const CJournalElement& row : StoredRows())
        codes.push_back(row.code);
    return codes;
}

QString ProcessingStation::TextOf(const CJournalElement& row) const
{
    return MakeEventTextForObject(data, state.m_settings, row, EventTextForm::Compact).text;
}
