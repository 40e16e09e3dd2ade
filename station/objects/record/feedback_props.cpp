#include "station/objects/record/feedback_props.h"

#include "station/core/text/bitset_texts.h"

namespace {

constexpr std::size_t kUserCount = UserSet().size();

auto& BlackListOf(auto& props, FeedbackBlackList list)
{
    return list == FeedbackBlackList::Arming ? props.FBCK_BLACKLIST_TOSTAND : props.FBCK_BLACKLIST_TOUNSTAND;
}

} // namespace

void AutoSendRecipient::SetKnownWay(const QUuid& guid, const s_SendWaysSetts& ways)
{
    const bool known = !guid.isNull() && ways.contains(guid);
    wayGuid = known ? guid : m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress);
}

void s_ObjFeedbackProps::Reset()
{
    s_ObjFeedbackProps fresh;
    fresh.FBCK_SMS_NOAUTOASKPERIOD = FBCK_SMS_NOAUTOASKPERIOD;
    fresh.FBCK_SMS_POSTNAOHRSPULTA = FBCK_SMS_POSTNAOHRSPULTA;
    fresh.FBCK_SMS_OUTLETSDIRR = FBCK_SMS_OUTLETSDIRR;
    *this = fresh;
}

bool FbckProps_IsUserBlackListed(const s_ObjFeedbackProps& props, FeedbackBlackList list, int user)
{
    return user >= 1 && user <= int{kUserCount} && BlackListOf(props, list)[user - 1];
}

void FbckProps_SetUserBlackListFromBits(s_ObjFeedbackProps& props, FeedbackBlackList list, const QString& text)
{
    BlackListOf(props, list) = BitsetFromBitString<kUserCount>(text);
}

QString FbckProps_UserBlackListBits(const s_ObjFeedbackProps& props, FeedbackBlackList list)
{
    return BitsetToBitString(BlackListOf(props, list));
}

void FbckProps_SetUserBlackListFromText(s_ObjFeedbackProps& props, FeedbackBlackList list, const QString& text)
{
    BlackListOf(props, list) = BitsetFromNumberList<kUserCount>(text);
}

QString FbckProps_UserBlackListText(const s_ObjFeedbackProps& props, FeedbackBlackList list)
{
    return BitsetToNumberList(BlackListOf(props, list));
}

QString FbckProps_PhoneAndAddressesText(const s_ObjFeedbackProps& props, const QString& separator)
{
    QString text = props.cellNumber.isEmpty() ? QString() : props.cellNumber + separator;
    for (const AutoSendRecipient& recipient : props.recipients) {
        if (!recipient.address.isEmpty())
            text += recipient.address + separator;
    }
    return text;
}
