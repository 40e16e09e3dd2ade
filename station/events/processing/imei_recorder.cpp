#include "station/events/processing/imei_recorder.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/event_context.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/object_rows.h"

void ImeiRecorder::Record(s_ObjAddr address, quint64 imei)
{
    const CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    const Database& db = m_context.state.m_db;
    if (!object || imei == 0 || object->m_CItemsList_IMEI_OF_OBJECT.contains(imei) || !db.IsOpen() || db.IsLost())
        return;

    ObjImeiList& list = m_changed.try_emplace(address, object->m_CItemsList_IMEI_OF_OBJECT).first->second;
    if (list.contains(imei))
        return;
    const bool hasOneInUse = ObjItemsMap_FindFirstUsed(list).value_or(s_ObjImeiItem{}).IMEI != 0;
    ObjItemsMap_Put4(list, {.IMEI = imei, .IN_USE = !hasOneInUse});
}

void ImeiRecorder::Commit()
{
    if (m_changed.empty())
        return;
    auto lists = std::exchange(m_changed, {});
    const std::size_t count = lists.size();
    Database& db = m_context.state.m_db;
    const Status committed = TryTransaction(db, [&] {
        // One that a workstation is just changing fails alone.
        std::erase_if(lists, [&db](const auto& entry) { return !StoreObjectImeis(db, entry.first, entry.second); });
    });
    if (!committed)
        lists.clear();
    if (lists.size() < count && m_failureNotices.RestartIfExpired())
        m_context.operatorInterface.Notify({"Не удалось обновить объект.", "Ошибка 7579", Severity::Error});
    for (auto& [address, list] : lists) {
        if (CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address))
            object->m_CItemsList_IMEI_OF_OBJECT = std::move(list);
    }
}
