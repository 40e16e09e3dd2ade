// The tables that say who may do what, and how the station talks to the outside.

#include "station/core/guid.h"
#include "station/objects/reload/reload_pass.h"
#include "station/objects/storage/send_ways_storage.h"

namespace {

/// A password that an earlier version wrote in the clear must not read as "no password".
template <typename Record>
void ReadPassword(const Row& row, const char* oldColumn, Record& record)
{
    record.passwordHash = row.Text("PASSWORD_HASH");
    if (record.passwordHash.isEmpty() && !row.Text(oldColumn).isEmpty())
        record.SetPassword(row.Text(oldColumn));
}

s_WorkstationRecord ReadWorkstation(const Row& row)
{
    const auto granted = [&row](const char* column) { return row.Int64(column) == 1; };

    s_WorkstationRecord record;
    record.rights = {granted("CAN_QUIT"), granted("CAN_OPEN_PCONF"), granted("CAN_EDIT_BASE"), granted("CAN_REPORT")};
    record.enabledToConnect = granted("ISENABLETOCONNECT");
    record.SetLogin(row.Text("LOGIN_FOR"));
    record.SetName(row.Text("WS_NAME"));
    ReadPassword(row, "PASSW_FOR", record);

    MessFilterTexts filter{row.Text("MESS_FILTER_N"), row.Text("MESS_FILTER_L")};
    if (filter.classes.isEmpty() && filter.kinds.isEmpty())
        filter.classes = row.Text("MESS_FILTER");
    record.filter = MessFilter_ParseTexts(filter);
    return record;
}

s_OperatorRecord ReadOperator(const Row& row, int number)
{
    s_OperatorRecord record;
    record.number = quint16(number);
    if (!row.IsNull("NAME"))
        record.name = row.Text("NAME").left(kOperatorNameLength);
    record.rights = NormalizeOperatorRights(row.Mask("RIGHTS_32SET", kDefaultOperatorRights));
    ReadPassword(row, "OPERPASSWORD", record);
    return record;
}

s_FireMonConnSetts ReadFireMonSettings(const Row& row)
{
    s_FireMonConnSetts settings;
    settings.on = row.Bool("M_FIREMONITORING_ISON");
    if (!row.IsNull("M_FIREMONITORING_WS")) {
        settings.workstation = quint8(
            KeyInRange(row, "M_FIREMONITORING_WS", kServerWorkstation, kLastWorkstation).value_or(kServerWorkstation));
    }
    settings.port = quint16(row.Int64("M_FIREMONITORING_PORT"));
    if (!row.IsNull("M_FIREMONITORING_HOST"))
        settings.host = row.Text("M_FIREMONITORING_HOST");
    settings.parUser = row.Text("M_FIREMONITORING_PAR_USER");
    settings.parPassword = row.Text("M_FIREMONITORING_PAR_PASS");
    settings.parHost = row.Text("M_FIREMONITORING_PAR_HOST");
    settings.parPort = row.Text("M_FIREMONITORING_PAR_PORT");
    return settings;
}

} // namespace

void Reload_ObjectGroups(ReloadPass& pass)
{
    s_ObjGroupsTable& groups = pass.data.m_a_ObjGroups;
    if (pass.IsFull()) {
        groups.ObjGroups_ClearAll();
        if (pass.state.IsServer())
            pass.state.m_db.Execute("delete from OBJ_GROUPS where GROUP1_255 is null or DEST_WS is null");
    }
    pass.ForEachChangedRow(WatchedTable::ObjectGroups, "GROUP1_255, DEST_WS", "", [&](const Row& row, bool deleted) {
        if (!row.IsNull("DEST_WS"))
            groups.ObjGroups_ParseGroup(row.Int("GROUP1_255"), deleted ? QString() : row.Text("DEST_WS"));
    });
    // The groups decide whose lamps this workstation shows.
    pass.data.m_LampsChangedByReload = true;
}

void Reload_WorkstationRights(ReloadPass& pass)
{
    StationState& state = pass.state;
    if (pass.IsFull()) {
        state.m_workstations.Clear();
        if (state.IsServer()) {
            state.m_db.Execute("delete from WS_RIGHTS where WS_CLIENT_NUM is null or WS_CLIENT_NUM not between ? and ?",
                               {kFirstClientWorkstation, kLastWorkstation});
        }
    }

    constexpr auto kColumns = "WS_CLIENT_NUM, CAN_QUIT, CAN_OPEN_PCONF, CAN_EDIT_BASE, CAN_REPORT, ISENABLETOCONNECT, "
                              "LOGIN_FOR, PASSW_FOR, PASSWORD_HASH, WS_NAME, MESS_FILTER, MESS_FILTER_N, MESS_FILTER_L";
    pass.ForEachChangedRow(WatchedTable::WorkstationRights, kColumns, "", [&](const Row& row, bool deleted) {
        const auto number = KeyInRange(row, "WS_CLIENT_NUM", kFirstClientWorkstation, kLastWorkstation);
        if (!number)
            return;
        if (deleted) {
            if (s_WorkstationRecord* record = state.m_workstations.Find(quint8(*number)))
                record->Clear();
        } else if (state.IsServer()) {
            *state.m_workstations.GetOrInsert(quint8(*number)) = ReadWorkstation(row);
        } else if (*number == state.Workstation()) {
            state.m_settings.m_OwnWsRecord = ReadWorkstation(row);
        }
    });

    if (state.IsServer())
        state.m_settings.m_OwnWsRecord.rights = WorkstationRights::All();
}

void Reload_Operators(ReloadPass& pass)
{
    auto& operators = pass.data.m_a_Operators;
    if (pass.IsFull())
        operators.clear();
    constexpr auto kColumns = "OPERID, NAME, OPERPASSWORD, PASSWORD_HASH, RIGHTS_32SET";
    pass.ForEachChangedRow(WatchedTable::Operators, kColumns, "", [&](const Row& row, bool deleted) {
        const auto number = KeyInRange(row, "OPERID", 0, kLastOperatorNumber);
        if (number && deleted)
            operators.erase(quint16(*number));
        else if (number)
            operators[quint16(*number)] = ReadOperator(row, *number);
    });
    // Whoever is at work here has at once the rights that a chief gives him at another workstation. Somebody else may
    // have got his number, and before the login only the number is known.
    for (s_OperatorRecord* atWork : {&pass.state.m_curOperator, &pass.state.m_configuratorOperator}) {
        const auto found = operators.find(atWork->number);
        if (found != operators.end() && found->second.name == atWork->name)
            *atWork = found->second;
    }
}

void Reload_SendWays(ReloadPass& pass)
{
    s_SendWaysSetts& ways = pass.data.m_a_SendWays;
    if (pass.IsFull())
        ways.clear();

    bool anyRow = false;
    pass.ForEachChangedRow(WatchedTable::SendWays, "SMSWAYS_LIST.*", "", [&](const Row& row, bool deleted) {
        anyRow = true;
        if (deleted)
            ways.erase(GuidFromText(row.Text("M_GUID")));
        else if (const auto way = ReadSendWayRow(row))
            ways[way->m_GUID] = *way;
    });

    if (!anyRow && pass.IsFull() && pass.state.IsServer()) {
        ways = SendWaysFromOldSettings();
        if (const Status saved = m_a_SendWays_SaveToBase(pass.state.m_db, ways); !saved)
            throw DatabaseError(saved.Reason());
    }
}

void Reload_SharedSettings(ReloadPass& pass)
{
    ReferenceData& data = pass.data;
    if (pass.IsFull())
        data.m_FireMonConnSetts.Set({});

    pass.ForEachChangedRow(WatchedTable::SharedSettings, "INTER_WS_SETTS.*", "", [&](const Row& row, bool) {
        if (row.Int64("UID", -1) != 0)
            return;
        const s_FireMonConnSetts settings = ReadFireMonSettings(row);
        data.m_FireMonConnSetts.Set(settings);

        // The workstation that runs the exchange knows its state better than the row that it wrote earlier.
        const bool runsExchange = settings.on && settings.workstation == pass.state.Workstation();
        if (!runsExchange && !row.IsNull("M_FIREMONITORING_SER_CONNECTED"))
            data.m_FireMonConnected.Set(row.Bool("M_FIREMONITORING_SER_CONNECTED"));

        if (pass.state.IsServer()) {
            data.m_FireMonTrigLost = row.Bool("M_FIREMONITORING_SER_TRIG_LOST");
            data.m_FireMonTrigGood = row.Bool("M_FIREMONITORING_SER_TRIG_GOOD");
        } else {
            data.m_IndicForCli = {row.Int("INDIC_FOR_CLI_IPRECEIVER_ON", IndicatorsForClients::kUnknown),
                                  row.Int("INDIC_FOR_CLI_PRIVCABINET_ON", IndicatorsForClients::kUnknown),
                                  row.Int("INDIC_FOR_CLI_MODEM_ON", IndicatorsForClients::kUnknown)};
        }
    });
}
