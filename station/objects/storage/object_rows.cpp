#include "station/objects/storage/object_rows.h"

#include "station/core/guid.h"
#include "station/database/connection.h"
#include "station/database/schema/object_record_sql.h"
#include "station/objects/record/item_list_rows.h"
#include "station/objects/reference/device_types.h"
#include "station/objects/reference/object_groups.h"
#include "station/objects/reload/change_list.h"

namespace {

constexpr int kFireMonCoordinateLength = 20;
constexpr quint32 kMaskZones = (1u << kMaskZoneCount) - 1;
// The bits of HARD_PERIODICS.
constexpr int kHardMin = 1;
constexpr int kHardTest = 2;

template <typename Owner, typename T>
struct Column {
    const char* name;
    T Owner::*member;
};

// The columns that are simply a member's value.

constexpr std::pair<const char*, ObjectOption> kOptionColumns[] = {
    {"IS_DOLZHNIK", ObjectOption::Debtor},
    {"AUTOOFFBYTEST_OBJ", ObjectOption::AutoOffByTest},
    {"AUTOOFFBYACCS_OBJ", ObjectOption::AutoOffByAccess},
    {"DONTSTANDBYOHRNSIGNAL_OBJ", ObjectOption::DontWaitForArmSignal},
    {"SENDSMSIF_TT_BR_ONLY_OBJ", ObjectOption::SmsOnlyIfScheduleBroken},
    {"USE_TECHNIC", ObjectOption::UseTechnician},
    {"M_BREPPERIODALARMS", ObjectOption::RepeatPeriodicAlarms},
    {"M_BCALMDOWNTEMPERS", ObjectOption::CalmTampers},
    {"M_BCALMBATTRDNKEYRINGS", ObjectOption::CalmRadioBatteries},
    {"M_BIS_KOMMERCE", ObjectOption::Commercial},
    {"HIDE_SPECIAL_SYMB", ObjectOption::HideSpecialSymbols},
    {"DONT_SHOW_OFFED_PERIODICS", ObjectOption::DontShowOffedPeriodics},
};

/// Each is a subset of ZONE_BEING_MASK.
constexpr Column<ObjectConfig, quint32> kZoneKindColumns[] = {
    {"ZONE_PASSAGE_MASK", &ObjectConfig::ZONE_PASSAGE_MASK},
    {"ZONE_ENTER_MASK", &ObjectConfig::ZONE_ENTER_MASK},
    {"ZONE_ODS_MASK", &ObjectConfig::ZONE_ODS_MASK},
    {"ZONE_FIRE_MASK", &ObjectConfig::ZONE_FIRE_MASK},
    {"ZONE_ALARM_BUTTON_MASK", &ObjectConfig::ZONE_ALARM_BUTTON_MASK},
    {"ZONE_SHUTDOWN_MASK", &ObjectConfig::ZONE_SHUTDOWN_MASK},
};

constexpr Column<ObjectConfig, bool> kFlagColumns[] = {
    {"M_PARTSISUSED", &ObjectConfig::M_PARTSISUSED}, {"M_BIS_J_SERIES", &ObjectConfig::M_BIS_J_SERIES},
    {"SMSR5T_ON", &ObjectConfig::SMSR5T_ON},         {"SMSR5T_A_ON", &ObjectConfig::SMSR5T_A_ON},
    {"SMSR5T_F_ON", &ObjectConfig::SMSR5T_F_ON},
};

constexpr Column<ObjectConfig, QString> kTextColumns[] = {
    {"NAME", &ObjectConfig::NAME},
    {"ADDRESS", &ObjectConfig::ADDRESS},
    {"DESCRIBE_", &ObjectConfig::DESCRIBE_},
    {"SMSR5T_A_TEXT", &ObjectConfig::SMSR5T_A_TEXT},
    {"SMSR5T_F_TEXT", &ObjectConfig::SMSR5T_F_TEXT},
};

constexpr Column<s_ObjFeedbackProps, bool> kFeedbackFlagColumns[] = {
    {"FBCK_M_FB14_BIP1_CN0", &s_ObjFeedbackProps::fixedIpAddress},
    {"FBCK_M_FB14_BPASSOBXNUM", &s_ObjFeedbackProps::passObxNumber},
    {"FBCK_M_FB14_BTHRUOBX", &s_ObjFeedbackProps::throughObx},
    {"FBCK_M_FB14_BTHRUCAN", &s_ObjFeedbackProps::throughCan},
    {"FBCK_M_FB14_BTHRUINT", &s_ObjFeedbackProps::throughInternet},
    {"FBCK_M_FB14_BTHRDRV0", &s_ObjFeedbackProps::throughDriver},
    {"FBCK_M_FB14_ALLOWCALLING", &s_ObjFeedbackProps::allowCalling},
};

constexpr Column<s_ObjFeedbackProps, quint8> kFeedbackByteColumns[] = {
    {"FBCK_M_FB14_BYSYSNUMOBX", &s_ObjFeedbackProps::obxSystemNumber},
    {"FBCK_M_FB14_BYSYSNUMCAN", &s_ObjFeedbackProps::canSystemNumber},
    {"FBCK_OBX_OUTLETS", &s_ObjFeedbackProps::FBCK_OBX_OUTLETS},
};

constexpr Column<s_ObjFeedbackProps, QString> kFeedbackTextColumns[] = {
    {"FBCK_SMS_NOAUTOASKPERIOD", &s_ObjFeedbackProps::FBCK_SMS_NOAUTOASKPERIOD},
    {"FBCK_SMS_POSTNAOHRSPULTA", &s_ObjFeedbackProps::FBCK_SMS_POSTNAOHRSPULTA},
    {"FBCK_SMS_OUTLETSDIRR", &s_ObjFeedbackProps::FBCK_SMS_OUTLETSDIRR},
    {"FBCK_M_FB14_PCHOBJCELLNUM", &s_ObjFeedbackProps::cellNumber},
};

constexpr const char* kAllowSmsColumns[] = {"FBCK_M_FB14_ALLOWSMS1", "FBCK_M_FB14_ALLOWSMS2", "FBCK_M_FB14_ALLOWSMS3"};

constexpr const char* kScheduleColumns[kDayTypeCount] = {
    "TT_01_ONZNVH1M1H2M2", "TT_02_ONZNVH1M1H2M2", "TT_03_ONZNVH1M1H2M2", "TT_04_ONZNVH1M1H2M2",
    "TT_05_ONZNVH1M1H2M2", "TT_06_ONZNVH1M1H2M2", "TT_07_ONZNVH1M1H2M2", "TT_HD_ONZNVH1M1H2M2",
};

struct RecipientColumns {
    explicit RecipientColumns(const QString& number)
        : address("FBCK_M_CS_AUTOSEND_TOMAIL_" + number), way("FBCK_SMSMAILWAYGUID_" + number),
          user("FBCK_M_SMS_USERNUM_" + number), oldFilter("FBCK_M_CS_FILTERFORMAIL_" + number),
          classes(oldFilter + "_N"), kinds(oldFilter + "_L"), zones("FBCK_M_ZONEFILTER_" + number + "_N"),
          cidCodes("FBCK_M_POINTIDFILTER_" + number), cidParts("FBCK_M_CIDFILTERPARTS_" + number)
    {
    }

    QString address, way, user, oldFilter, classes, kinds, zones, cidCodes, cidParts;
};

const RecipientColumns& ColumnsOfRecipient(int index)
{
    static const RecipientColumns columns[kRecipientCount] = {RecipientColumns("1"), RecipientColumns("2"),
                                                              RecipientColumns("3"), RecipientColumns("4")};
    return columns[index];
}

// Writing.

template <typename Owner, typename T, std::size_t N>
void Put(ObjectColumnValues& values, const Owner& owner, const Column<Owner, T> (&columns)[N])
{
    for (const auto& [name, member] : columns)
        values[name] = owner.*member;
}

void PutIntervals(ObjectColumnValues& values, const ObjectIntervals& intervals)
{
    values["IS_TEST"] = intervals.testOn;
    values["TEST_INT"] = intervals.testMinutes;
    values["IS_MIN"] = intervals.protectionOn;
    values["MIN_INT"] = intervals.protectionSeconds;
    values["IS_ACCESS"] = true;
    values["ACCESS_INT"] = intervals.accessSeconds;
}

void PutGeneral(ObjectColumnValues& values, const ObjectConfig& object)
{
    Put(values, object, kFlagColumns);
    Put(values, object, kTextColumns);
    for (const auto& [name, option] : kOptionColumns)
        values[name] = object.Has(option);
    values["HARD_PERIODICS"] =
        (object.Has(ObjectOption::HardMin) ? kHardMin : 0) | (object.Has(ObjectOption::HardTest) ? kHardTest : 0);
    values["IS_NOT_IGNORED"] = !object.bObjectIsIgnored;
    values["CHANCTRL_ON"] = object.CHANCTRL_ON;
    values["DEVICE_TYPE"] = object.DEVICE_TYPE;
    values["OBJECT_TYPE"] = object.OBJECT_TYPE;
    values["WORKSTATION"] = object.WORKSTATION;
    values["TECHNIC_NUM"] = object.TECHNIC_NUM;
    values["M_PARTSCOUNT"] = object.M_PARTSCOUNT;
    values["CRD_LAT"] = double{object.CRD_LAT};
    values["CRD_LON"] = double{object.CRD_LON};
    values["SMSR5T_SENDWAY"] = GuidToText(object.SMSR5T_SENDWAY);
    for (int day = 0; day < kDayTypeCount; ++day)
        values[kScheduleColumns[day]] = object.m_TimeTable.days[day].ToPackedText();
}

void PutZonesAndLists(ObjectColumnValues& values, const ObjectConfig& object)
{
    values["ZONE_BEING_MASK"] = SqlMask(object.ZONE_BEING_MASK);
    for (const auto& [name, member] : kZoneKindColumns)
        values[name] = SqlMask(object.*member);
    values["OBX"] = ObjCond_ObxMessText(object.OBX);
    values["F_4P2"] = ObjCond_Codes4p2Text(object.F_4P2);
    values["JOINED_ZONEZ"] = ObjCond_JoinedZonesText(object);
    values["JOINED_OBJECTZ"] = object.JOINED_OBJECTZ;
    values["BLACK_CHANNZ_DIR"] = SqlMask(object.BLACK_CHANNZ_DIR);
    values["BLACK_CHANNZ_RET"] = SqlMask(object.BLACK_CHANNZ_RET);
    values["USERSBLACKLIST"] = ObjCond_UsersBlackListBits(object);
    values["ENTERZONEZ17MORE"] = ObjCond_EnterZones17Bits(object);
}

void PutFireMonitoring(ObjectColumnValues& values, const ObjectConfig& object)
{
    if (object.m_bFireMonAbsent)
        return;
    values["FIREMON_ISON"] = object.FIREMON_ISON;
    values["FIREMON_LATITUDE"] = SqlCut(object.FIREMON_LATITUDE, kFireMonCoordinateLength);
    values["FIREMON_LONGITUDE"] = SqlCut(object.FIREMON_LONGITUDE, kFireMonCoordinateLength);
    values["FIREMON_LASTSENT_SERV_UTC"] = object.FIREMON_LASTSENT_SERV_UTC;
}

void PutRecipient(ObjectColumnValues& values, const RecipientColumns& columns, const AutoSendRecipient& recipient)
{
    const MessFilterTexts filter = MessFilter_BuildTexts(recipient.filter);
    values[columns.address] = recipient.address;
    values[columns.way] = GuidToText(recipient.wayGuid);
    values[columns.user] = recipient.userNumber;
    values[columns.classes] = filter.classes;
    values[columns.kinds] = filter.kinds;
    values[columns.zones] = filter.zones;
    values[columns.cidCodes] = recipient.filter.cidCodesText;
    values[columns.cidParts] = recipient.filter.cidPartsText;
}

void PutFeedback(ObjectColumnValues& values, const s_ObjFeedbackProps& props)
{
    Put(values, props, kFeedbackFlagColumns);
    Put(values, props, kFeedbackByteColumns);
    Put(values, props, kFeedbackTextColumns);
    for (std::size_t i = 0; i < props.allowSms.size(); ++i)
        values[kAllowSmsColumns[i]] = props.allowSms[i];
    values["FBCK_FLAGS32"] = SqlMask(props.FBCK_FLAGS32);
    values["FBCK_M_FB14_DWDOBJIP"] = props.ipAddress;
    values["FBCK_BLACKLIST_TOSTAND"] = FbckProps_UserBlackListBits(props, FeedbackBlackList::Arming);
    values["FBCK_BLACKLIST_TOUNSTAND"] = FbckProps_UserBlackListBits(props, FeedbackBlackList::Disarming);
    for (int i = 0; i < kRecipientCount; ++i)
        PutRecipient(values, ColumnsOfRecipient(i), props.recipients[i]);
}

// Reading. NULL leaves the member as it is; a number is cut to the member's width.

template <typename T>
void Take(const Row& row, const char* name, T& member)
{
    const SqlValue& value = row.Value(name);
    if (value.IsNull())
        return;
    if constexpr (std::is_same_v<T, QString>)
        member = value.ToText();
    else if constexpr (std::is_floating_point_v<T>)
        member = T(value.ToDouble().value_or(0));
    else
        member = T(value.ToInt64().value_or(0));
}

template <typename Owner, typename T, std::size_t N>
void Take(const Row& row, Owner& owner, const Column<Owner, T> (&columns)[N])
{
    for (const auto& [name, member] : columns)
        Take(row, name, owner.*member);
}

std::optional<QString> TextOf(const Row& row, const char* name)
{
    const SqlValue& value = row.Value(name);
    return value.IsNull() ? std::nullopt : std::optional(value.ToText());
}

void TakeOptions(const Row& row, ObjectConfig& object)
{
    for (const auto& [name, option] : kOptionColumns)
        object.Set(option, row.Bool(name, object.Has(option)));
    if (const int hard = row.Int("HARD_PERIODICS", -1); hard >= 0 && hard <= (kHardMin | kHardTest)) {
        object.Set(ObjectOption::HardMin, hard & kHardMin);
        object.Set(ObjectOption::HardTest, hard & kHardTest);
    }
    object.bObjectIsIgnored = !row.Bool("IS_NOT_IGNORED", !object.bObjectIsIgnored);
}

void TakeGeneral(const Row& row, ObjectConfig& object)
{
    Take(row, object, kFlagColumns);
    Take(row, object, kTextColumns);
    Take(row, "CHANCTRL_ON", object.CHANCTRL_ON);
    Take(row, "DEVICE_TYPE", object.DEVICE_TYPE);
    Take(row, "OBJECT_TYPE", object.OBJECT_TYPE);
    Take(row, "CRD_LAT", object.CRD_LAT);
    Take(row, "CRD_LON", object.CRD_LON);

    Take(row, "WORKSTATION", object.WORKSTATION);
    object.WORKSTATION = std::clamp<quint8>(object.WORKSTATION, 1, s_ObjGroupsTable::kGroupCount);
    Take(row, "TECHNIC_NUM", object.TECHNIC_NUM);
    if (object.TECHNIC_NUM == 0 || object.TECHNIC_NUM > ObjectConfig::kLastTechnician)
        object.TECHNIC_NUM = ObjectConfig::kDefaultTechnician;
    Take(row, "M_PARTSCOUNT", object.M_PARTSCOUNT);
    object.M_PARTSCOUNT = std::min<quint8>(object.M_PARTSCOUNT, s_ObjAddr::kMaxPartition);

    if (const auto way = TextOf(row, "SMSR5T_SENDWAY"))
        object.SMSR5T_SENDWAY = GuidFromText(*way);
    for (int day = 0; day < kDayTypeCount; ++day) {
        if (const auto packed = TextOf(row, kScheduleColumns[day]))
            object.m_TimeTable.days[day] = s_SecurityScheduleDay::FromPackedText(*packed);
    }
}

void TakeZones(const Row& row, ObjectConfig& object)
{
    const quint32 being = row.Mask("ZONE_BEING_MASK") & kMaskZones;
    if (!row.IsNull("ZONE_BEING_MASK"))
        object.ZONE_BEING_MASK = being;
    for (const auto& [name, member] : kZoneKindColumns) {
        if (!row.IsNull(name))
            object.*member = row.Mask(name) & being;
    }
    if (const auto zones = TextOf(row, "JOINED_ZONEZ"))
        ObjCond_ParseZoneList16(object, *zones);
    if (const auto zones = TextOf(row, "ENTERZONEZ17MORE"))
        ObjCond_SetEnterZones17FromBits(object, *zones);
}

/// After DEVICE_TYPE, which decides what tables the object has.
void TakeLists(const Row& row, ObjectConfig& object)
{
    object.OBX = DevType_HasSysNumBus(object.DEVICE_TYPE) ? ObjCond_ObxMessFromText(row.Text("OBX")) : ObxMessTable();
    if (object.DEVICE_TYPE == kDeviceType4p2)
        object.F_4P2 = ObjCond_Codes4p2FromText(row.Text("F_4P2"));
    if (const auto joined = TextOf(row, "JOINED_OBJECTZ"))
        object.JOINED_OBJECTZ = NormalizeJoinedObjects(*joined);
    if (const auto users = TextOf(row, "USERSBLACKLIST"))
        ObjCond_SetUsersBlackListFromBits(object, *users);
    ObjCond_SetBlackChannels(object, row.Mask("BLACK_CHANNZ_DIR", object.BLACK_CHANNZ_DIR), ChannelDirection::Direct);
    ObjCond_SetBlackChannels(object, row.Mask("BLACK_CHANNZ_RET", object.BLACK_CHANNZ_RET), ChannelDirection::Return);
}

void TakeFireMonitoring(const Row& row, ObjectConfig& object)
{
    object.m_bFireMonAbsent = row.IsNull("FIREMON_ISON");
    if (object.m_bFireMonAbsent)
        return;
    Take(row, "FIREMON_ISON", object.FIREMON_ISON);
    Take(row, "FIREMON_LATITUDE", object.FIREMON_LATITUDE);
    Take(row, "FIREMON_LONGITUDE", object.FIREMON_LONGITUDE);
    Take(row, "FIREMON_LASTSENT_SERV_UTC", object.FIREMON_LASTSENT_SERV_UTC);
}

AutoSendRecipient ReadRecipient(const Row& row, const RecipientColumns& columns, const s_SendWaysSetts& ways)
{
    AutoSendRecipient recipient;
    recipient.SetAddress(row.Text(columns.address));
    recipient.SetKnownWay(GuidFromText(row.Text(columns.way)), ways);
    recipient.userNumber = row.Int(columns.user);

    MessFilterTexts filter{row.Text(columns.classes), row.Text(columns.kinds), row.Text(columns.zones)};
    if (filter.classes.isEmpty() && filter.kinds.isEmpty())
        filter.classes = row.Text(columns.oldFilter);
    recipient.filter = MessFilter_ParseTexts(filter);
    MessFilter_SetCidTexts(recipient.filter, row.Text(columns.cidCodes), row.Text(columns.cidParts));
    return recipient;
}

void TakeFeedback(const Row& row, const s_SendWaysSetts& ways, s_ObjFeedbackProps& props)
{
    Take(row, props, kFeedbackFlagColumns);
    Take(row, props, kFeedbackByteColumns);
    Take(row, props, kFeedbackTextColumns);
    if (props.throughDriver)
        props.throughInternet = false;
    for (std::size_t i = 0; i < props.allowSms.size(); ++i)
        Take(row, kAllowSmsColumns[i], props.allowSms[i]);
    Take(row, "FBCK_FLAGS32", props.FBCK_FLAGS32);
    Take(row, "FBCK_M_FB14_DWDOBJIP", props.ipAddress);
    FbckProps_SetUserBlackListFromBits(props, FeedbackBlackList::Arming, row.Text("FBCK_BLACKLIST_TOSTAND"));
    FbckProps_SetUserBlackListFromBits(props, FeedbackBlackList::Disarming, row.Text("FBCK_BLACKLIST_TOUNSTAND"));
    for (int i = 0; i < kRecipientCount; ++i)
        props.recipients[i] = ReadRecipient(row, ColumnsOfRecipient(i), ways);
}

/// A column that was 16 bits wide held its largest values as negative numbers.
qint64 IntervalValue(const Row& row, const char* name)
{
    const qint64 value = row.Int64(name);
    return value < 0 ? kMaxIntervalValue : std::clamp<qint64>(value, kMinIntervalValue, kMaxIntervalValue);
}

} // namespace

void WriteObjectToBase(Database& db, s_ObjAddr address, const ObjectConfig& object, const ObjectIntervals& intervals,
                       TimeKey changeTime)
{
    ObjectColumnValues values = {
        {"NOMER", address.NOMER}, {"RAZDEL", address.RAZDEL}, {"DELETED_MARK", 0}, {"LASTCHANGETIME_UTC", changeTime}};
    PutIntervals(values, intervals);
    PutGeneral(values, object);
    PutZonesAndLists(values, object);
    PutFireMonitoring(values, object);
    PutFeedback(values, object.m_FeedBackProps);

    Transaction transaction(db);
    DB_WriteObjectRecord(db, values);
    ObjZoneTexts_SaveToBase(db, address, object.m_CItemsList_OBJZ_ADD_EVE_NEW);
    ObjUsers_SaveToBase(db, address, object.m_CItemsList_RESPONSIBLE_PERSON);
    ObjImei_SaveToBase(db, address, object.m_CItemsList_IMEI_OF_OBJECT);
    transaction.Commit();
}

Status StoreObjectImeis(Database& db, s_ObjAddr address, const ObjImeiList& list)
{
    return TryTransaction(db, [&] {
        // The marker of an object that has just been renumbered elsewhere must keep its time.
        db.Execute("update OBJECTS set LASTCHANGETIME_UTC = ? where NOMER = ? and RAZDEL = ? and DELETED_MARK = 0",
                   {NextChangeTimeInBase(db, WatchedTable::Objects), address.NOMER, address.RAZDEL});
        ObjImei_SaveToBase(db, address, list);
    });
}

void ReadObjectRow(const Row& row, const s_SendWaysSetts& ways, ObjectConfig& object)
{
    TakeOptions(row, object);
    TakeGeneral(row, object);
    TakeZones(row, object);
    TakeLists(row, object);
    TakeFireMonitoring(row, object);
    TakeFeedback(row, ways, object.m_FeedBackProps);
    if (!object.SMSR5T_SENDWAY.isNull() && !ways.contains(object.SMSR5T_SENDWAY))
        object.SMSR5T_SENDWAY = m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress);
}

ObjectIntervals ReadObjectIntervals(const Row& row)
{
    return {row.Bool("IS_TEST"), IntervalValue(row, "TEST_INT"), row.Bool("IS_MIN"), IntervalValue(row, "MIN_INT"),
            IntervalValue(row, "ACCESS_INT")};
}

s_ObjAddr ValidAddressOfRow(const Row& row)
{
    const qint64 number = row.Int64("NOMER");
    const qint64 partition = row.Int64("RAZDEL");
    if (!s_ObjAddr::IsValidObjectNumber(number) || !s_ObjAddr::IsValidPartition(partition))
        return {};
    return {quint16(number), quint8(partition)};
}
