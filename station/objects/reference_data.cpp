#include "station/objects/reference_data.h"

#include "common/device_codes.h"
#include "station/objects/lamps/lamp_filter.h"

ReferenceData::ReferenceData()
{
    QObject::connect(&m_Objects, &CZV3ObjectsList::ObjectMoved, &m_Objects, [this](s_ObjAddr from, s_ObjAddr to) {
        if (m_NewlyViolatedSchedules.erase(from) > 0 && !to.IsNull())
            m_NewlyViolatedSchedules.insert(to);
    });
}

s_MessTypeItem ReferenceData::MessType(quint16 code) const
{
    const auto item = m_a_MessTypes.find(code);
    if (item != m_a_MessTypes.end())
        return item->second;
    // An alarm is one also where the database has lost its type.
    const DeviceCode& device = DeviceCodeOf(code);
    return {.code = code,
            .DEF_MESS_TEXT = device.pattern,
            .COLOR = quint8(device.color),
            .IS_QUIT = device.Has(kNeedsQuit)};
}

bool ReferenceData::IsObjectOfWorkstation(s_ObjAddr key, quint8 workstation) const
{
    const CObjectCondition* object = m_Objects.m_a_ConditionsNP_GetRawPtr(key);
    return object && m_a_ObjGroups.ObjGroups_IsShownAt(workstation, object->WORKSTATION, m_AwayWorkstations);
}

LampCode ReferenceData::LampCodeOf(s_ObjAddr key, bool big) const
{
    const CObjectCondition* object = m_Objects.m_a_ConditionsNP_GetRawPtr(key);
    return CNewLampDialog_calc_lamp_code(m_Objects, key, object ? HiddenZonesOf(*this, *object) : 0, big);
}
