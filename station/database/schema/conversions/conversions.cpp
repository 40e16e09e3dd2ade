#include "station/database/schema/conversions/conversions.h"

#include "common/bytes/crc16.h"
#include "station/core/object_pictures.h"
#include "station/database/connection.h"
#include "station/database/schema/conversions/mail_filter_conversion.h"
#include "station/database/schema/conversions/old_text_forms.h"
#include "station/database/schema/schema_operations.h"

#include <algorithm>
#include <span>

namespace {

constexpr int kZoneTextLength = 100;
constexpr int kEventTextLength = 255;
constexpr int kGreen = 3;

std::optional<s_ObjAddr> ValidAddress(const Row& row)
{
    const qint64 number = row.Int64("NOMER");
    const qint64 partition = row.Int64("RAZDEL");
    if (!s_ObjAddr::IsValidObjectNumber(number) || !s_ObjAddr::IsValidPartition(partition))
        return std::nullopt;
    return s_ObjAddr{quint16(number), quint8(partition)};
}

/// Of two rows of one object the later counts.
std::map<s_ObjAddr, QString> ReadObjectTexts(Database& db, const QString& table, const QString& column)
{
    std::map<s_ObjAddr, QString> texts;
    for (const Row& row :
         db.Query(QString("select NOMER, RAZDEL, %1 from %2 where %1 is not null").arg(column, table))) {
        if (const auto address = ValidAddress(row))
            texts[*address] = row.Text(column);
    }
    return texts;
}

void CopyDeletionFlags(Database& db, const QString& table, const QString& oldColumn)
{
    if (DB_FieldExists(db, table, oldColumn))
        db.Execute(QString("update %1 set DELETED_MARK = %2 where %2 is not null").arg(table, oldColumn));
}

/// The digits are: on, the check interval in minutes (three), then start and end as hhmm.
qint64 PackOldScheduleDay(const Row& row, const QString& day)
{
    const auto byte = [&](const QString& column) { return qint64{quint8(row.Int64(column))}; };
    const auto time = [&](const QString& end) {
        return std::min<qint64>(byte(day + "_H" + end), 23) * 100 + std::min<qint64>(byte(day + "_M" + end), 59);
    };
    const qint64 interval = std::clamp<qint64>(byte("TIMETABL_INT"), 2, 180);
    return ((byte(day + "_ON") * 1000 + interval) * 10000 + time("1")) * 10000 + time("2");
}

void CopyOldSchedules(Database& db, const QStringList& oldColumns)
{
    constexpr auto kUpdate = R"(
        update OBJECTS set TT_01_ONZNVH1M1H2M2 = ?, TT_02_ONZNVH1M1H2M2 = ?, TT_03_ONZNVH1M1H2M2 = ?,
            TT_04_ONZNVH1M1H2M2 = ?, TT_05_ONZNVH1M1H2M2 = ?, TT_06_ONZNVH1M1H2M2 = ?, TT_07_ONZNVH1M1H2M2 = ?,
            TT_HD_ONZNVH1M1H2M2 = ?
        where NOMER = ? and RAZDEL = ?)";
    Transaction transaction(db);
    for (const Row& row : db.Query("select NOMER, RAZDEL, " + oldColumns.join(", ") + " from OBJECTS")) {
        const auto address = ValidAddress(row);
        if (!address)
            continue;
        const qint64 weekday = PackOldScheduleDay(row, "TT_BUDN");
        db.Execute(kUpdate, {weekday, weekday, weekday, weekday, weekday, PackOldScheduleDay(row, "TT_SUBB"),
                             PackOldScheduleDay(row, "TT_VOSK"), PackOldScheduleDay(row, "TT_PRAZ"), address->NOMER,
                             address->RAZDEL});
    }
    transaction.Commit();
}

/// A conversion that an earlier update left unfinished runs again, perhaps years later, and must spare the edits.
bool HasRows(Database& db, const QString& table, s_ObjAddr address)
{
    const QString sql = QString("select first 1 1 from %1 where NOMER = ? and RAZDEL = ?").arg(table);
    return db.QueryRow(sql, {address.NOMER, address.RAZDEL}).has_value();
}

void RequireNoneLeft(const std::vector<s_ObjAddr>& objects)
{
    constexpr std::size_t kMostNamed = 20;
    if (objects.empty())
        return;
    QStringList named;
    for (const s_ObjAddr address : std::span(objects).first(std::min(objects.size(), kMostNamed)))
        named << ObjAddrFormat(address, false);
    throw DatabaseError(
        QString("не перенесены данные объектов %1 (всего %2)").arg(named.join(", ")).arg(objects.size()));
}

void ConvertZoneTexts(Database& db)
{
    constexpr ColumnDefinition kConvertedMark = {"WASCONVERTEDTONEW", "INTEGER", "DEFAULT 0"};
    if (!DB_TableExists(db, "OBJZ_ADDEVE") || DB_FieldExists(db, "OBJZ_ADDEVE", kConvertedMark.name))
        return;
    std::vector<s_ObjAddr> left;
    Transaction transaction(db);
    for (const auto& [address, packed] : ReadObjectTexts(db, "OBJZ_ADDEVE", "ADDEVENTZ")) {
        if (HasRows(db, "OBJZ_ADD_EVE_NEW", address))
            continue;
        const auto zones = ParseOldZoneTexts(packed);
        if (zones.empty() && CountOldFields(packed) > 0)
            left.push_back(address);
        for (const auto& [zone, texts] : zones) {
            db.Execute("insert into OBJZ_ADD_EVE_NEW (NOMER, RAZDEL, ZONE, BREAK_TEXT, BREAK_COLOR, BREAK_QUIT, "
                       "RESTORE_TEXT, RESTORE_COLOR, RESTORE_QUIT) values (?, ?, ?, ?, ?, ?, ?, ?, 0)",
                       {address.NOMER, address.RAZDEL, zone, SqlCut(texts.breakText, kZoneTextLength), texts.breakColor,
                        texts.breakQuit, SqlCut(texts.restoreText, kZoneTextLength), kGreen});
        }
    }
    transaction.Commit();
    RequireNoneLeft(left);
    DB_AddField(db, "OBJZ_ADDEVE", kConvertedMark);
}

/// False when the text holds more than was copied.
bool CopyObjectUsers(Database& db, s_ObjAddr address, const QString& packed)
{
    int copied = 0;
    if (!HasRows(db, "RESPONSIBLE_PERSON", address)) {
        for (const OldObjectUser& user : ParseOldObjectUsers(packed)) {
            db.Execute("insert into RESPONSIBLE_PERSON (UID_IN_DEVICE, NOMER, RAZDEL, NAME, USERNUM_FORDEV, "
                       "PHONE_1, PHONE_2, PHONE_3, PHONE_4, PHONE_5) values (?, ?, ?, ?, ?, '', '', '', '', '')",
                       {copied++, address.NOMER, address.RAZDEL, user.name, user.numberInDevice});
        }
    }
    return CountOldFields(packed) == 2 * copied;
}

void ConvertObjectUsers(Database& db)
{
    if (!DB_FieldExists(db, "OBJZ_DATA", "USERS_NAMES"))
        return;
    std::vector<s_ObjAddr> left;
    Transaction transaction(db);
    for (const auto& [address, packed] : ReadObjectTexts(db, "OBJZ_DATA", "USERS_NAMES")) {
        if (CopyObjectUsers(db, address, packed))
            db.Execute("update OBJZ_DATA set USERS_NAMES = null where NOMER = ? and RAZDEL = ?",
                       {address.NOMER, address.RAZDEL});
        else
            left.push_back(address);
    }
    transaction.Commit();
    RequireNoneLeft(left);
    DB_DropField(db, "OBJZ_DATA", "USERS_NAMES");
}

void ConvertEventCodes(Database& db)
{
    if (!DB_TableExists(db, "POINTID_STANDART"))
        return;
    const QString missingCodes = R"(
        select DEVTYPE, TAG_PID_CODE, NEEDQUIT, COLOR_INDX, SOUND_ON, ACTION_PID, TEXT_1_2 from POINTID_STANDART S
        where DEVTYPE <> 0 and TAG_PID_CODE is not null and TEXT_1_2 is not null
            and not exists (select 1 from POINTID_ALT A where A.DEVTYPE = S.DEVTYPE and A.TAG_PID_CODE = S.TAG_PID_CODE))";
    constexpr auto kComplete =
        " and NEEDQUIT is not null and COLOR_INDX is not null and SOUND_ON is not null and ACTION_PID is not null";
    Transaction transaction(db);
    for (const Row& row : db.Query(missingCodes + kComplete)) {
        db.Execute("update or insert into POINTID_ALT (DEVTYPE, TAG_PID_CODE, NEEDQUIT, COLOR_INDX, SOUND_ON, "
                   "ACTION_PID, TEXT_1_2) values (?, ?, ?, ?, ?, ?, ?) matching (DEVTYPE, TAG_PID_CODE)",
                   {row.Value("DEVTYPE"), row.Value("TAG_PID_CODE"), row.Bool("NEEDQUIT"),
                    quint8(row.Int64("COLOR_INDX")), row.Bool("SOUND_ON"), quint16(row.Int64("ACTION_PID")),
                    SqlCut(row.Text("TEXT_1_2"), kEventTextLength)});
    }
    transaction.Commit();
    if (db.QueryRow(missingCodes))
        throw DatabaseError("не перенесены коды с незаполненными полями");
    DB_DropTable(db, "POINTID_STANDART");
}

void ConvertClientMessageText(Database& db)
{
    if (!DB_FieldExists(db, "OBJZ_SMSR5T", "SMSR5T_TEXT"))
        return;
    db.Execute("update OBJZ_SMSR5T set SMSR5T_A_TEXT = SMSR5T_TEXT, SMSR5T_F_TEXT = SMSR5T_TEXT, "
               "SMSR5T_A_ON = 1, SMSR5T_F_ON = 1 where SMSR5T_A_TEXT is null and SMSR5T_F_TEXT is null");
    DB_DropField(db, "OBJZ_SMSR5T", "SMSR5T_TEXT");
}

/// Moves the columns that the old table has. False when there is none, or the new one is already in use: that is never
/// mixed with old rows.
bool MoveRows(Database& db, const QString& oldTable, const QString& newTable, const QStringList& columns)
{
    if (!DB_TableExists(db, oldTable) || !DB_TableIsEmpty(db, newTable))
        return false;
    QString moved = "NOMER, RAZDEL";
    for (const QString& column : columns) {
        if (DB_FieldExists(db, oldTable, column))
            moved += ", " + column;
    }
    Transaction transaction(db);
    db.Execute(QString("insert into %1 (%2) select distinct %2 from %3").arg(newTable, moved, oldTable));
    db.Execute("delete from " + oldTable);
    transaction.Commit();
    return true;
}

void Move4p2Rows(Database& db)
{
    MoveRows(db, "OBJECTS_4P2", "OBJZ_4P2", {"F_4P2"});
}

void MoveDataRows(Database& db)
{
    MoveRows(db, "OBJECTS_DATA", "OBJZ_DATA", {"JOINED_ZONEZ", "JOINED_OBJECTZ"});
}

void MoveFeedbackRows(Database& db)
{
    QStringList columns = {"FBCK_FLAGS32", "FBCK_BLACKLIST_TOSTAND", "FBCK_BLACKLIST_TOUNSTAND", "FBCK_OBX_OUTLETS"};
    for (const char* list : {"1", "2", "3", "4"})
        columns << QString("FBCK_M_CS_AUTOSEND_TOMAIL_") + list << QString("FBCK_M_CS_FILTERFORMAIL_") + list;
    Transaction transaction(db);
    // The conversion of the new table's filters came too early for these rows.
    if (MoveRows(db, "OBJECTS_FEEDBACK", "OBJZ_FEEDBACK", columns))
        DB_FeedbackMailFilters_AddType93(db);
    transaction.Commit();
}

Status MovePicture(Database& db, s_ObjAddr address)
{
    const SqlParams key = {address.NOMER, address.RAZDEL};
    const auto row =
        db.QueryRow("select PICTURE from OBJECTS where NOMER = ? and RAZDEL = ? and PICTURE is not null", key);
    const QByteArray picture = row ? row->Bytes(0) : QByteArray();
    if (picture.isEmpty())
        return {};
    Status saved = SaveObjectPictureFile(address, 0, picture);
    if (saved)
        db.Execute("update OBJECTS set PICTURE = null where NOMER = ? and RAZDEL = ?", key);
    return saved;
}

void DB_MovePicturesColumnToFiles(Database& db)
{
    if (!DB_FieldExists(db, "OBJECTS", "PICTURE"))
        return;
    Status outcome;
    // The pictures are fetched one at a time: together they may not fit in memory.
    for (const Row& row : db.Query("select NOMER, RAZDEL from OBJECTS where PICTURE is not null")) {
        const auto address = ValidAddress(row);
        if (Status moved = address ? MovePicture(db, *address) : Status(); !moved)
            outcome = moved;
    }
    if (!outcome)
        throw DatabaseError(outcome.Reason());
}

struct Conversion {
    const char* source;
    void (*run)(Database&);
};

constexpr Conversion kOptionalConversions[] = {
    {"OBJZ_ADDEVE", ConvertZoneTexts},
    {"OBJZ_DATA.USERS_NAMES", ConvertObjectUsers},
    {"POINTID_STANDART", ConvertEventCodes},
    {"OBJZ_SMSR5T.SMSR5T_TEXT", ConvertClientMessageText},
    {"OBJECTS_4P2", Move4p2Rows},
    {"OBJECTS_DATA", MoveDataRows},
    {"OBJECTS_FEEDBACK", MoveFeedbackRows},
    {"OBJECTS.PICTURE", DB_MovePicturesColumnToFiles},
};

} // namespace

void DeriveQuitReasons(Database& db)
{
    // 1: by an operator, 2: automatically, 4: not acknowledged; flags that contradict each other give 0.
    db.Execute(R"(
        update MESS_LOG set QUIT_REASON = case
            when AUTO_QUITED = 1 then 2
            when IS_QUITED = 0 and AUTO_QUITED = 0 and QUIT_DATE is null then 4
            when IS_QUITED = 1 and AUTO_QUITED = 0 and QUIT_DATE is not null then 1
            else 0 end)");
}

void CopyObjectDeletionFlags(Database& db)
{
    CopyDeletionFlags(db, "OBJECTS", "OBJ_IS_DELETED");
}

void CopyEventCodeDeletionFlags(Database& db)
{
    CopyDeletionFlags(db, "POINTID_ALT", "IS_DELETED");
}

void ConvertOldSchedules(Database& db)
{
    QStringList oldColumns;
    for (const char* day : {"BUDN", "SUBB", "VOSK", "PRAZ"}) {
        for (const char* field : {"H1", "M1", "H2", "M2", "ON"})
            oldColumns << QString("TT_%1_%2").arg(day, field);
    }
    oldColumns << "TIMETABL_INT";

    if (DB_FieldExists(db, "OBJECTS", oldColumns.first()))
        CopyOldSchedules(db, oldColumns);
    // While the first column is there the conversion runs again, so it must go; the others may stay.
    DB_DropField(db, "OBJECTS", oldColumns.takeFirst());
    for (const QString& column : oldColumns)
        std::ignore = TryDatabase([&] { DB_DropField(db, "OBJECTS", column); });
}

QStringList ConvertOldData(Database& db)
{
    QStringList failures;
    for (const Conversion& conversion : kOptionalConversions) {
        if (const Status status = TryDatabase([&] { conversion.run(db); }); !status)
            failures << QString("%1: %2").arg(conversion.source, status.Reason());
    }
    return failures;
}

void DescribeStoredSounds(Database& db)
{
    constexpr auto kUndescribed = R"(
        select MESS_TYPE, MESS_SOUND_BODY from MESS_TYPES where MESS_SOUND_BODY is not null
            and (MESS_ORIG_SOUND_BODY_SIZE is null or MESS_ORIG_SOUND_BODY_CRC16 is null or MESS_ORIG_SOUND_EXT is null))";
    for (const Row& row : db.Query(kUndescribed)) {
        const QByteArray sound = row.Bytes("MESS_SOUND_BODY");
        db.Execute("update MESS_TYPES set MESS_ORIG_SOUND_BODY_SIZE = ?, MESS_ORIG_SOUND_BODY_CRC16 = ?, "
                   "MESS_ORIG_SOUND_EXT = 'wav' where MESS_TYPE = ?",
                   {sound.size(), Crc16Ccitt(sound), row.Value("MESS_TYPE")});
    }
}
