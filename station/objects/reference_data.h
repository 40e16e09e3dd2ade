#pragma once

#include "common/threads/mutexed.h"
#include "station/core/records/event_code_dict.h"
#include "station/core/records/fire_mon_settings.h"
#include "station/core/records/send_way.h"
#include "station/core/rights/operator_record.h"
#include "station/objects/lamps/lamp_code.h"
#include "station/objects/objects_list.h"
#include "station/objects/reference/device_types.h"
#include "station/objects/reference/object_groups.h"
#include "station/objects/reference/reference_items.h"
#include "station/objects/reload/change_list.h"

#include <map>
#include <set>

/// The server's indicators as it publishes them for its clients in INTER_WS_SETTS.
struct IndicatorsForClients {
    static constexpr qint32 kUnknown = 2;

    qint32 ipReceiverOn = kUnknown;
    qint32 privCabinetOn = kUnknown;
    qint32 modemOn = kUnknown;
};

/// The objects and the reference tables in memory; the reload keeps them in step with the database.
/// For the GUI thread, except the members that have a lock of their own.
class ReferenceData {
public:
    ReferenceData();

    CZV3ObjectsList m_Objects;
    s_ObjGroupsTable m_a_ObjGroups;
    WorkstationSet m_AwayWorkstations; ///< On the server, those whose alarms it has to show itself.
    HolidaySet m_a_Holidays;
    s_SendWaysSetts m_a_SendWays;
    std::map<quint16, s_MessTypeItem> m_a_MessTypes;   ///< By code.
    std::map<quint8, ColorItem> m_a_Colors;            ///< By colour index.
    std::map<quint16, s_OperatorRecord> m_a_Operators; ///< By OPERID.
    std::map<quint16, s_GbrItem> m_a_Gbrs;             ///< By team number.
    std::map<quint8, QString> m_a_ActionTexts;         ///< By ACTION_CODE.
    std::map<qint16, NumberShift> m_a_NumberShifts;    ///< By REGGROUPID.
    std::map<qint16, QString> m_a_ObjectTypes;         ///< OBJECT_NAME by OBJECT_TYPE.
    std::map<quint16, QString> m_a_KeyFobs;            ///< USER_NAME by BREL_ID.

    s_DevTypesRegistry m_DevTypes;
    CEventCodeDict m_EventCodes;

    // The one row of INTER_WS_SETTS.
    s_MutexedValue<s_FireMonConnSetts> m_FireMonConnSetts;
    s_MutexedBool m_FireMonConnected;
    bool m_FireMonTrigLost = false; ///< Another workstation asks the server to journal the service's loss.
    bool m_FireMonTrigGood = false; ///< The same for its return.
    IndicatorsForClients m_IndicForCli;

    /// Objects whose schedule has just become violated; the server takes them out and raises the event.
    std::set<s_ObjAddr> m_NewlyViolatedSchedules;
    /// On a client, the objects with messages since it last asked for the server's lamps. The answer may be older.
    std::set<s_ObjAddr> m_NewerThanServerLamps;

    ChangeList m_db_changes_list;
    bool m_bReloadRunning = false;
    // Set by the reload; whoever refreshes the configurator, or repaints the lamp panel, clears them.
    bool m_ObjectsChangedByReload = false;
    bool m_LampsChangedByReload = false;

    /// An empty item of that code when the table has none.
    s_MessTypeItem MessType(quint16 code) const;
    /// Whether the object exists and that workstation shows its alarms.
    bool IsObjectOfWorkstation(s_ObjAddr key, quint8 workstation) const;
    LampCode LampCodeOf(s_ObjAddr key, bool big = false) const;
};
