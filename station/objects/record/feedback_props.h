#pragma once

#include "station/core/records/mess_filter.h"
#include "station/core/records/send_way.h"

#include <QString>
#include <QUuid>

#include <array>
#include <bitset>

/// The bits of FBCK_FLAGS32.
enum FeedbackFlag : quint32 {
    kFbckNoAutoStateRequest = 1u << 4,
    kFbckArmWithConfirmation = 1u << 5,
    kFbckDisarmWithConfirmation = 1u << 6,
    kFbckArmFromStation = 1u << 7,
    kFbckNotificationsOn = 1u << 8,
    kFbckNotifyTechnician = 1u << 9,
    kFbckOutletCommands = 1u << 10,
    kFbckOutletsOnObx = 1u << 11,     ///< Outlet commands carry FBCK_OBX_OUTLETS.
    kFbckNotifyRecipient1 = 1u << 12, ///< Recipients 2 to 4 have the next three bits.
};

constexpr int kRecipientCount = 4;

/// Someone to whom the object's messages are mailed or texted.
struct AutoSendRecipient {
    static constexpr int kAddressLength = 80;

    QUuid wayGuid;
    QString address;       ///< A mail address or a telephone number; set it through SetAddress.
    qint32 userNumber = 0; ///< Only this user's messages; 0 for everyone's.
    s_MessFilter filter;

    void SetAddress(const QString& text) { address = text.left(kAddressLength); }
    /// A null way, or one that is not in `ways`, becomes the rule that chooses by the address.
    void SetKnownWay(const QUuid& guid, const s_SendWaysSetts& ways);
    bool UserMatches(int user) const { return user == 0 || userNumber == 0 || user == userNumber; }

    bool operator==(const AutoSendRecipient&) const = default;
};

/// Users 1..32 of a panel; user n is bit n - 1.
using UserSet = std::bitset<32>;

enum class FeedbackBlackList { Arming = 1, Disarming = 2 };

/// How commands reach an object's panel, and who is told of its messages.
struct s_ObjFeedbackProps {
    static constexpr int kCellNumberLength = 80;

    // The columns FBCK_M_FB14_*.
    bool fixedIpAddress = false;       ///< BIP1_CN0: the address is not learned and the cell number is not used.
    bool passObxNumber = false;        ///< BPASSOBXNUM
    bool throughObx = false;           ///< BTHRUOBX
    bool throughCan = false;           ///< BTHRUCAN
    bool throughInternet = false;      ///< BTHRUINT; excluded by `throughDriver`.
    bool throughDriver = false;        ///< BTHRDRV0: through the receiver program.
    quint8 obxSystemNumber = 0;        ///< BYSYSNUMOBX
    quint8 canSystemNumber = 0;        ///< BYSYSNUMCAN
    bool allowCalling = false;         ///< ALLOWCALLING
    std::array<bool, 3> allowSms = {}; ///< ALLOWSMS1 to ALLOWSMS3
    quint32 ipAddress = 0;             ///< DWDOBJIP, in host byte order.
    QString cellNumber;                ///< PCHOBJCELLNUM; set it through SetCellNumber.

    QString FBCK_SMS_NOAUTOASKPERIOD;
    QString FBCK_SMS_POSTNAOHRSPULTA;
    QString FBCK_SMS_OUTLETSDIRR;
    UserSet FBCK_BLACKLIST_TOSTAND;
    UserSet FBCK_BLACKLIST_TOUNSTAND;
    std::array<AutoSendRecipient, kRecipientCount> recipients; ///< Recipient n is element n - 1.
    quint32 FBCK_FLAGS32 = 0;
    quint8 FBCK_OBX_OUTLETS = 0;

    bool Has(FeedbackFlag flag) const { return (FBCK_FLAGS32 & flag) != 0; }
    void Set(FeedbackFlag flag, bool on) { FBCK_FLAGS32 = on ? FBCK_FLAGS32 | flag : FBCK_FLAGS32 & ~quint32{flag}; }
    /// The flag that switches on the element `index` of `recipients`.
    static FeedbackFlag RecipientFlag(int index) { return FeedbackFlag(kFbckNotifyRecipient1 << index); }

    bool HasRoute() const { return throughObx || throughCan || throughInternet || throughDriver; }
    void SetCellNumber(const QString& text) { cellNumber = text.left(kCellNumberLength); }
    /// For a new object: only the SMS texts stay.
    void Reset();

    bool operator==(const s_ObjFeedbackProps&) const = default;
};

bool FbckProps_IsUserBlackListed(const s_ObjFeedbackProps& props, FeedbackBlackList list, int user);

// The column form, "101": read from its end as far as the digits go.
void FbckProps_SetUserBlackListFromBits(s_ObjFeedbackProps& props, FeedbackBlackList list, const QString& text);
QString FbckProps_UserBlackListBits(const s_ObjFeedbackProps& props, FeedbackBlackList list);

// The editor's form, "1,3-5".
void FbckProps_SetUserBlackListFromText(s_ObjFeedbackProps& props, FeedbackBlackList list, const QString& text);
QString FbckProps_UserBlackListText(const s_ObjFeedbackProps& props, FeedbackBlackList list);

/// The cell number and the recipients' addresses, each followed by the separator.
QString FbckProps_PhoneAndAddressesText(const s_ObjFeedbackProps& props, const QString& separator);
