#pragma once

#include "station/objects/record/code_tables.h"
#include "station/objects/record/feedback_props.h"
#include "station/objects/record/item_lists.h"
#include "station/objects/record/object_flags.h"
#include "station/objects/record/security_schedule.h"

#include <QString>
#include <QUuid>

#include <bit>
#include <bitset>
#include <vector>

// Members in capitals bear the names of their columns.

/// Zones with a bit in the zone masks: zone n is bit n - 1.
constexpr int kMaskZoneCount = 16;

struct s_ObjSimplVars {
    quint16 DEVICE_TYPE = 10;
    float CRD_LAT = 0;
    float CRD_LON = 0;
    quint8 WORKSTATION = 1;      ///< The object's group, 1..50.
    qint16 OBJECT_TYPE = 0;      ///< -1 for none.
    quint32 ZONE_BEING_MASK = 0; ///< The zones that exist.
    quint32 ZONE_ENTER_MASK = 0;
    quint32 ZONE_SHUTDOWN_MASK = 0;
    quint32 ZONE_FIRE_MASK = 0;
    quint32 ZONE_ALARM_BUTTON_MASK = 0;
    quint32 ZONE_PASSAGE_MASK = 0;
    quint32 ZONE_ODS_MASK = 0;
    quint32 JOINED_ZONEZ = 0; ///< Zones shared with the joined objects.
    quint8 CHANCTRL_ON = kOrdinaryObject;
    bool bObjectIsIgnored = false; ///< The opposite of IS_NOT_IGNORED.
    bool M_BIS_J_SERIES = false;
    bool M_PARTSISUSED = false;
    quint8 M_PARTSCOUNT = 16;

    bool IsImportant() const { return CHANCTRL_ON == kImportantObject || CHANCTRL_ON == kMostImportantObject; }
    /// Goes by the bits: a negative zero is a coordinate.
    bool HasNoCoordinates() const { return (std::bit_cast<quint32>(CRD_LAT) | std::bit_cast<quint32>(CRD_LON)) == 0; }
    bool operator==(const s_ObjSimplVars&) const = default;
};

struct s_ObjFireMonProps {
    bool FIREMON_ISON = false;
    QString FIREMON_LATITUDE;
    QString FIREMON_LONGITUDE;
    qint64 FIREMON_LASTSENT_SERV_UTC = 0; ///< A time key.

    bool operator==(const s_ObjFireMonProps&) const = default;
};

struct s_ObjHeavyVars : s_ObjFireMonProps {
    QString NAME;
    QString ADDRESS;
    QString DESCRIBE_;
    bool m_bFireMonAbsent = true; ///< The fire-monitoring columns are NULL.

    bool operator==(const s_ObjHeavyVars&) const = default;
};

/// The texts that go to the emergency service.
struct s_ObjSmsR5TProps {
    bool SMSR5T_ON = false;
    QUuid SMSR5T_SENDWAY;
    QString SMSR5T_A_TEXT; ///< For an alarm.
    QString SMSR5T_F_TEXT; ///< For a fire.
    bool SMSR5T_A_ON = false;
    bool SMSR5T_F_ON = false;

    bool operator==(const s_ObjSmsR5TProps&) const = default;
};

/// Everything about an object that its card edits and the database stores, except its intervals (`ObjectIntervals`).
struct ObjectConfig : s_ObjSimplVars, s_ObjHeavyVars, s_ObjSmsR5TProps {
    static constexpr quint8 kDefaultTechnician = 4;
    static constexpr int kLastTechnician = 32;

    ObjectOptions m_dwdObjFlags = ObjectOption::RepeatPeriodicAlarms | ObjectOption::UseTechnician;
    quint8 TECHNIC_NUM = kDefaultTechnician; ///< The user number of the technician.
    s_WeekTimeTable m_TimeTable;
    ObjAddEventsList m_CItemsList_OBJZ_ADD_EVE_NEW;
    s_RespPersonList m_CItemsList_RESPONSIBLE_PERSON;
    ObjImeiList m_CItemsList_IMEI_OF_OBJECT;
    s_ObjFeedbackProps m_FeedBackProps;
    UserSet USERSBLACKLIST;
    std::bitset<256> ENTERZONEZ17MORE; ///< Zone n is bit n - 1; the first 16 are always clear.
    QString JOINED_OBJECTZ;            ///< The numbers of up to three objects that this one's panel also protects.
    Codes4p2Table F_4P2;
    ObxMessTable OBX;
    quint32 BLACK_CHANNZ_DIR = 0; ///< Channel n (1..15) is bit n.
    quint32 BLACK_CHANNZ_RET = 0;

    bool Has(ObjectOption option) const { return m_dwdObjFlags.testFlag(option); }
    void Set(ObjectOption option, bool on = true) { m_dwdObjFlags.setFlag(option, on); }

    bool operator==(const ObjectConfig&) const = default;
};

/// The bit of zone 1..16; 0 for any other zone and for one that is switched off.
quint32 ZoneIsEnabled16(int zone, const s_ObjSimplVars& object);

// Common zones: "1,2,5". Zones up to 32 are read, up to 16 written.
void ObjCond_ParseZoneList16(ObjectConfig& object, const QString& text);
QString ObjCond_JoinedZonesText(const ObjectConfig& object);

/// The first three numbers of a list of joined objects.
std::vector<quint32> ParseJoinedObjects(const QString& text);
/// The list as JOINED_OBJECTZ holds it: "101,102".
QString NormalizeJoinedObjects(const QString& text);

// Black-listed channels 1..15: "2, 5-7".
enum class ChannelDirection { Direct, Return };
quint32 ObjCond_GetBlackChannels(const ObjectConfig& object, ChannelDirection direction);
void ObjCond_SetBlackChannels(ObjectConfig& object, quint32 mask, ChannelDirection direction);
QString ObjCond_GetBlackChannelsText(const ObjectConfig& object, ChannelDirection direction);
void ObjCond_SetBlackChannelsFromText(ObjectConfig& object, const QString& text, ChannelDirection direction);
bool ObjCond_IsChannelBlack(const ObjectConfig& object, int channel, ChannelDirection direction);

// Black-listed users and entry zones above 16. The Text forms are the editor's ("1,3-5"), the Bits forms the column's
// ("11101"); a bit string with any other character gives the empty set.

/// User 32 is never black-listed.
bool ObjCond_IsUserInSet31(const ObjectConfig& object, int user);
void ObjCond_SetUsersSetFromText(ObjectConfig& object, const QString& text);
QString ObjCond_UsersBlackListText(const ObjectConfig& object);
void ObjCond_SetUsersBlackListFromBits(ObjectConfig& object, const QString& text);
QString ObjCond_UsersBlackListBits(const ObjectConfig& object);

bool ObjCond_IsZoneInSet256(const ObjectConfig& object, int zone);
void ObjCond_SetEnterZones17FromText(ObjectConfig& object, const QString& text);
QString ObjCond_EnterZones17Text(const ObjectConfig& object);
void ObjCond_SetEnterZones17FromBits(ObjectConfig& object, const QString& text);
QString ObjCond_EnterZones17Bits(const ObjectConfig& object);

/// The additional event of a zone; null when there is none or the object's device type has none.
const s_ObjAddEventItem* ObjCond_FindAddEvent(const ObjectConfig& object, int zone);

/// Empty for an ordinary object.
QString ObjCond_ImportanceText(const ObjectConfig& object);
/// Everything that the configurator's search looks through, a line for each text.
QString ObjCond_DescriptionText(const ObjectConfig& object);
