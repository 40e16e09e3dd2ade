#pragma once

#include <QString>

#include <span>

/// The bits of an operator's rights set: J_ for the journal and the lamp panel, C_ for the configurator.
enum OperatorRight : quint32 {
    J_viewonly = 0x00000001,
    J_zonez = 0x00000002,
    J_test_zorvan = 0x00000004,
    J_quiting = 0x00000008,
    J_patrul = 0x00000010,
    J_alarmed_broken = 0x00000020,
    J_accum = 0x00000040,
    J_220 = 0x00000080,
    J_fire = 0x00000100,
    J_postanovka = 0x00000200,
    J_movesortLamps = 0x00000400,
    J_sendFBfrLampz = 0x00000800,
    C_come_in = 0x00010000,
    C_obj_create = 0x00020000,
    C_obj_del = 0x00040000,
    C_obj_edit = 0x00080000,
    C_oper_create = 0x00100000,
    C_oper_del = 0x00200000,
    C_oper_edit = 0x00400000,
    C_objtype_create = 0x00800000,
    C_objtype_del = 0x01000000,
    C_objtype_edit = 0x02000000,
    C_net_edit = 0x04000000,
    C_GlobalFB_edit = 0x08000000,
    kOperatorSoundsOff = 0x40000000,
};

constexpr quint32 kJournalRights = 0x00000FFF;
/// What the console may do before anyone has logged in, and what a row without rights gets.
constexpr quint32 kDefaultOperatorRights = J_viewonly | C_GlobalFB_edit;

constexpr quint16 kNoOperator = 0xFFFF;
constexpr quint16 kLastOperatorNumber = 255;
constexpr int kOperatorNameLength = 30;
constexpr int kOperatorPasswordLength = 10;

struct OperatorRightInfo {
    OperatorRight right;
    const char* name;    ///< As the rights listing shows it; null when it is not listed.
    const char* caption; ///< Of its check box on the operators page.
};

/// Every right, in bit order.
std::span<const OperatorRightInfo> OperatorRightsTable();

/// Holds for every stored or loaded set: no journal right means view-only, and view-only excludes the others.
constexpr quint32 NormalizeOperatorRights(quint32 rights)
{
    const bool viewOnly = (rights & kJournalRights) == 0 || (rights & J_viewonly) != 0;
    return viewOnly ? (rights & ~kJournalRights) | J_viewonly : rights;
}

/// The form in which an operator's password is hashed and checked: no blanks, ten characters at most.
QString NormalizeOperatorPassword(QString password);

struct s_OperatorRecord {
    quint32 rights = kDefaultOperatorRights;
    QString name = "?";
    QString passwordHash = {}; ///< Empty: no password.
    quint16 number = kNoOperator;

    /// True when any of the given rights is granted.
    bool Has(quint32 anyOf) const { return (rights & anyOf) != 0; }

    bool HasPassword() const { return !passwordHash.isEmpty(); }
    void SetPassword(const QString& typed);
    bool CheckPassword(const QString& typed) const;

    bool operator==(const s_OperatorRecord&) const = default;
};

/// The operator's half of the rights listing in the About box.
QString OperatorRightsListing(const s_OperatorRecord& record);
