#pragma once

#include <QByteArray>
#include <QString>
#include <QUuid>

#include <map>
#include <optional>

/// The kind of a send way. All but a user way are rules that stand for another way.
enum e_defaultness : qint32 {
    e_defaultness_None = 0,
    e_defaultness_byAddress = 1,
    e_defaultness_ForSms = 2,
    e_defaultness_ForMail = 3,
    e_defaultness_UserSet = 4,
    e_defaultness_ForGBR = 5,
    e_defaultness_ForTechnic = 6,
};

/// What a way sends, and what an address can receive.
enum class SendType : qint32 { None = 0, Sms = 1, Mail = 2 };

enum class SmtpSecurity : qint32 { None = 0, StartTls = 1, Tls = 2 };

constexpr qint32 kSmsProviderNone = 0;
constexpr qint32 kSmsProviderModem = -1;
constexpr int kMaxUserSendWays = 100;

struct s_SmsProviderSetts {
    qint32 m_provider = kSmsProviderNone; ///< 1..3 are the SMS-over-HTTP providers.
    QString m_host_addr = "127.0.0.1";
    quint16 m_host_port = 8091;
    QString m_Naming; ///< The sender's name as the recipient sees it.
    QString m_user;
    QString m_userpass;

    bool operator==(const s_SmsProviderSetts&) const = default;
};

struct s_MailSetts {
    SmtpSecurity m_mailsets_SMTP_SECURITY_TYPE = SmtpSecurity::StartTls;
    QString m_MailServer;
    quint16 m_MailPort = 0; ///< 0 lets the SMTP client choose.
    QString m_MailLogin;    ///< Also the sender's address.
    QString m_MailSubject = "Zorvan3+";
    bool m_bUseTranslit = false;
    bool m_CellLogon = false;
    QByteArray m_mailsets_Password______; ///< LZ-packed, as it is stored; empty means no password.

    void SetPassword(const QString& text);
    QString GetPasswordText() const;

    bool operator==(const s_MailSetts&) const = default;
};

/// One channel through which a notification reaches a recipient, or a rule that chooses one.
struct s_SendWay {
    bool m_ison = false;
    QString m_way_caption;
    QUuid m_GUID_referent; ///< The user way that a rule stands for.
    qint32 M_WEAK_ORDER = 0;
    QUuid m_GUID;
    e_defaultness m_defaultness = e_defaultness_None;
    SendType m_sendtype = SendType::None;
    s_SmsProviderSetts m_sms_setts;
    s_MailSetts m_mail_setts;

    bool IsRule() const;
    bool IsUserWay() const { return m_defaultness == e_defaultness_UserSet; }

    // Only a user way can be switched off or named, and only a rule has a referent: set the kind first.
    void SetIsOn(bool on);
    bool IsOn() const;
    void SetCaption(const QString& text);
    QString GetDisplayName() const;
    void SetReferentGuid(const QUuid& guid);
    void SetReferentGuidFromText(const QString& text);
    QUuid GetReferentGuid() const;

    bool operator==(const s_SendWay&) const = default;
};

using s_SendWaysSetts = std::map<QUuid, s_SendWay>;

// `tested` is the way that the editor is trying out with unsaved settings; it hides the stored way of its GUID.

const s_SendWay* m_a_SendWays_FindByGuid(const s_SendWaysSetts& list, const QUuid& guid);
std::optional<s_SendWay> m_a_SendWays_FindByGuidOrTested(const s_SendWaysSetts& list, const QUuid& guid,
                                                         const s_SendWay& tested);
/// The GUID of the rule of that kind; null when there is none.
QUuid m_a_SendWays_GetGuidOfDefaultWay(const s_SendWaysSetts& list, e_defaultness kind);
int m_a_SendWays_CountKind(const s_SendWaysSetts& list, e_defaultness kind);
QString m_a_SendWays_GetDisplayNameByGuid(const s_SendWaysSetts& list, const QUuid& guid);
/// Makes a user way the default for its type, unless that default already names an existing way.
void m_a_SendWays_FillDefaultsWithUserWay(s_SendWaysSetts& list, const QUuid& guid);
/// Leaves exactly one rule of each kind and at most 100 user ways.
void m_a_SendWays_CheckAndFixDefaults(s_SendWaysSetts& list);
/// The way meant for the address, be it on or off. The default replaces a deleted one, but not that of a rule.
std::optional<s_SendWay> m_a_SendWays_FindWayForAddress(const s_SendWaysSetts& list, const QUuid& guid,
                                                        const QString& address, const s_SendWay& tested = {});
/// The same, unless it is off.
std::optional<s_SendWay> m_a_SendWays_ResolveWayForAddress(const s_SendWaysSetts& list, const QUuid& guid,
                                                           const QString& address, const s_SendWay& tested = {});

bool m_a_IsPhoneNumber(const QString& text);
/// A Russian mobile number with a digit too few or too many. The network may take an SMS to it, but nobody gets it.
bool m_a_IsMistypedMobile(const QString& text);
bool m_a_IsEmailAddress(const QString& text);
SendType m_a_AddressKind(const QString& text);
