#include "station/events/processing/imei_recorder.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/event_context.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/object_rows.h"

void ImeiRecorder::Record(s_ObjAddr address, quint64 imei)
{
    CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    Database& db = m_context.state.m_db;
    if (!object || imei == 0 || object->m_CItemsList_IMEI_OF_OBJECT.contains(imei) || !db.IsOpen() || db.IsLost())
        return;

    ObjImeiList list = object->m_CItemsList_IMEI_OF_OBJECT;
    const bool hasOneInUse = ObjItemsMap_FindFirstUsed(list).value_or(s_ObjImeiItem{}).IMEI != 0;
    ObjItemsMap_Put4(list, {.IMEI = imei, .IN_USE = !hasOneInUse});

    if (StoreObjectImeis(db, address, list))
        object->m_CItemsList_IMEI_OF_OBJECT = std::move(list);
    else if (m_failureNotices.RestartIfExpired())
        m_context.operatorInterface.Notify({"Не удалось обновить объект.", "Ошибка 7579", Severity::Error});
}
