#include "station/events/actions/object_matching.h"

#include "station/database/station_state.h"
#include "station/events/decoder/decoded_message.h"
#include "station/events/event_context.h"
#include "station/events/processing_record.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"

namespace {

bool CameOverBlackChannel(const CObjectCondition& object, const LinkBlock& link)
{
    const bool repeated = link.repeaterLevel != 0;
    return ObjCond_IsChannelBlack(object, link.channelPri,
                                  repeated ? ChannelDirection::Return : ChannelDirection::Direct);
}

void NoteCoding(CObjectCondition& object, const DecodedMessage& message)
{
    if (!object.bObjectIsIgnored)
        object.m_bLastMessShser = message.routed;
}

} // namespace

void CZorvanNView_ProMes_Get_e_bIs_s_decoded_six_bytes(CZV3ObjectsList& objects, const DecodedMessage& message)
{
    CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(message.address);
    if (!object)
        return;
    NoteCoding(*object, message);
    object->m_LastLink.sender = {};
    object->m_GroupId = message.regionGroup;
    object->m_District = static_cast<quint16>(message.region);
    object->m_AdminCode = message.adminCode;
}

bool CZorvanNView_ProMes_pMesConsDecode(EventContext& context, s_MessForProcessing& record)
{
    DecodedMessage& message = *record.m_pDevState;
    CObjectCondition* object = context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(message.address);
    if (!object)
        return true;

    object->m_LastLink.sender = {};
    CZorvanNView_CorrectZoneForPointID(context.data.m_DevTypes, message, *object);
    if (message.linkOnly)
        return false;
    ObjCond_LearnAddress(*object, message.link.sender);
    NoteCoding(*object, message);
    if (!context.state.IsServer())
        return true;

    if (context.state.m_settings.m_bUseBlackChannelsLists)
        record.Set(kMessFlagNoJournal, CameOverBlackChannel(*object, message.link));
    return true;
}

quint8 FilterKindOf(const CZV3ObjectsList& objects, const DecodedMessage& message)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(message.address);
    if (!object || message.code != kMessCode4p2)
        return 0;
    const s_Obj4p2Item* item = Find4p2Item(object->F_4P2, message.data);
    return item ? item->filterType : 0;
}

void CZorvanNView_CorrectZoneForPointID(const s_DevTypesRegistry& devices, DecodedMessage& message,
                                        const CObjectCondition& object)
{
    if (!message.NamesZone() || !IsContactIdDeviceType(object.DEVICE_TYPE) || (message.data & 0xFF) == 0)
        return;
    if (const auto device = devices.DevTypes_GetByType(object.DEVICE_TYPE); device && device->M_DECR_ZONE_NUM)
        --message.data;
}
