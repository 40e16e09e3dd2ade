#include "station/objects/record/object_condition.h"

DeviceEndpoint ObjCond_FbckEndpoint(const CObjectCondition& object)
{
    if (object.m_LearnedAddress && !object.m_FeedBackProps.fixedIpAddress)
        return *object.m_LearnedAddress;
    return {object.m_FeedBackProps.ipAddress, 0};
}

void ObjCond_LearnAddress(CObjectCondition& object, DeviceEndpoint sender)
{
    if (sender.ip != 0 && sender.port != 0 && !object.m_FeedBackProps.fixedIpAddress)
        object.m_LearnedAddress = sender;
}

QString ObjCond_JoinedObjectsText(const CObjectCondition& object)
{
    return object.m_ParentObject.IsNull() ? object.JOINED_OBJECTZ : QString();
}

void ObjCond_ResetForNew(CObjectCondition& object)
{
    using enum ObjectOption;
    object.Live() = {};
    static_cast<s_ObjHeavyVars&>(object) = {};
    object.m_dwdObjFlags &= DontShowOffedPeriodics | HardMin | HardTest | AutoOffByTest | AutoOffByAccess |
                            SmsOnlyIfScheduleBroken | RepeatPeriodicAlarms | UseTechnician;
    object.CRD_LAT = object.CRD_LON = 0;
    object.ZONE_SHUTDOWN_MASK = object.ZONE_ODS_MASK = object.JOINED_ZONEZ = 0;
    object.BLACK_CHANNZ_DIR = object.BLACK_CHANNZ_RET = 0;
    object.CHANCTRL_ON = kOrdinaryObject;
    object.bObjectIsIgnored = false;
    object.m_CItemsList_RESPONSIBLE_PERSON.clear();
    object.m_CItemsList_IMEI_OF_OBJECT.clear();
    object.m_CItemsList_OBJZ_ADD_EVE_NEW.clear();
    object.USERSBLACKLIST.reset();
    object.JOINED_OBJECTZ.clear();
    object.OBX.clear();
}
