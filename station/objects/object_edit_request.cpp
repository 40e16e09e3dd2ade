#include "station/objects/object_edit_request.h"

#include "station/objects/objects_list.h"

s_ObjEditRequest::s_ObjEditRequest(const CZV3ObjectsList& objects, s_ObjAddr address, s_ObjAddr source,
                                   ObjectCardMode mode, quint32 rights)
    : m_Addr(address), m_OldAddr(address), m_EditorMode(mode), m_Rights(rights)
{
    if (const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(source)) {
        m_Object = *object;
        m_OldNames = *object;
        m_Timers = objects.m_a_ObjTimers_GetRawPtr(source)->Intervals();
    }
}

std::optional<s_ObjEditRequest> NewObjectRequest(const CZV3ObjectsList& objects, s_ObjAddr model, quint32 rights)
{
    constexpr int kNumbers = s_ObjAddr::kMaxObjectNumber;
    constexpr int kAddresses = kNumbers * s_ObjAddr::kMaxPartition;
    // A new station's only row is its own control panel, whose address and intervals suit no real object.
    if (model == kControlPanelAddr)
        model = {};
    const int first = model.IsValid() ? (model.RAZDEL - 1) * kNumbers + model.NOMER : 0;
    for (int step = 0; step < kAddresses; ++step) {
        const int index = (first + step) % kAddresses;
        const s_ObjAddr address{quint16(index % kNumbers + 1), quint8(index / kNumbers + 1)};
        if (objects.m_a_ConditionsNP_contains(address))
            continue;
        s_ObjEditRequest request(objects, address, model, ObjectCardMode::Add, rights);
        if (objects.m_a_ConditionsNP_contains(model))
            ObjCond_ResetForNew(request.m_Object);
        return request;
    }
    return std::nullopt;
}
