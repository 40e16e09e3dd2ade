#include "station/events/processing/imei_recorder.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/event_context.h"
#include "station/objects/record/item_list_rows.h"
#include "station/objects/reference_data.h"

void ImeiRecorder::Record(s_ObjAddr address, quint64 imei)
{
    CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    Database& db = m_context.state.m_db;
    if (!object || imei == 0 || object->m_CItemsList_IMEI_OF_OBJECT.contains(imei) || !db.IsOpen() || db.IsLost())
        return;

    ObjImeiList list = object->m_CItemsList_IMEI_OF_OBJECT;
    const bool hasOneInUse = ObjItemsMap_FindFirstUsed(list).value_or(s_ObjImeiItem{}).IMEI != 0;
    ObjItemsMap_Put4(list, {.IMEI = imei, .IN_USE = !hasOneInUse});

    // The new change time makes every workstation read the object again.
    const Status stored = TryTransaction(db, [&] {
        db.Execute("update OBJECTS set LASTCHANGETIME_UTC=? where NOMER=? and RAZDEL=?",
                   {NextChangeTimeInBase(db, WatchedTable::Objects), address.NOMER, address.RAZDEL});
        ObjImei_SaveToBase(db, address, list);
    });
    if (stored)
        object->m_CItemsList_IMEI_OF_OBJECT = std::move(list);
    else if (m_failureNotices.RestartIfExpired())
        m_context.operatorInterface.Notify({"Не удалось обновить объект.", "Ошибка 7579", Severity::Error});
}
