#include "tests/support/runtime/recipients.h"

#include "station/notify/sendways/user_ways.h"
#include "station/objects/record/object_config.h"

s_SendWay& AddRecipient(ObjectConfig& object, int index, const QString& address, s_SendWaysSetts& ways)
{
    m_a_SendWays_CheckAndFixDefaults(ways);
    s_SendWay& way = ways[m_a_SendWays_AddUserWay(ways)];
    way.m_sendtype = m_a_AddressKind(address);

    s_ObjFeedbackProps& props = object.m_FeedBackProps;
    props.Set(kFbckNotificationsOn, true);
    props.Set(s_ObjFeedbackProps::RecipientFlag(index), true);
    AutoSendRecipient& recipient = props.recipients.at(index);
    recipient.wayGuid = way.m_GUID;
    recipient.address = address;
    recipient.filter.classes.set();
    recipient.filter.zones.set();
    return way;
}
