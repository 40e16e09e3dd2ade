#include "station/objects/object_edit_request.h"

#include "station/objects/objects_list.h"

s_ObjEditRequest::s_ObjEditRequest(const CZV3ObjectsList& objects, s_ObjAddr address, s_ObjAddr source,
                                   ObjectCardMode mode, quint32 rights)
    : m_Addr(address), m_OldAddr(address), m_EditorMode(mode), m_Rights(rights)
{
    if (const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(source)) {
        m_Object = *object;
        m_Timers = objects.m_a_ObjTimers_GetRawPtr(source)->Intervals();
    }
}
