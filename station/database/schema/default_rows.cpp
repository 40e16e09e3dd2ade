/*
 * Fills the station's reference tables with built-in rows while sparing what operators have
 * changed. Message types go through one writer, which either rewrites the defaults or adds the
 * missing ones. A rewrite reads the operators' edits first, writes the defaults, puts back
 * requested acknowledgements and then reports what still differs. The other tables are emptied and
 * refilled, or filled only where they have nothing yet. The helpers in the unnamed namespace open
 * no transaction themselves and rely on the public function that calls them.
 */
#include "station/database/schema/default_rows.h"

#include "common/device_codes.h"
#include "station/core/time_key.h"
#include "station/database/connection.h"
#include "station/database/schema/default_rows_data.h"
#include "station/database/schema/schema_operations.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

/// What the new defaults may take from a station: its own settings of a message type, and every acknowledgement.
struct EditedMessageType {
    bool needsQuit = false;
    // Kept beside needsQuit because only the pair shows whether an operator switched the
    // acknowledgement on himself.
    bool neededQuitByDefault = false;
    QString text;
    // True where the text differed from the default stored at that time. Any other text may change
    // with the defaults without being reported.
    bool isOwnText = false;
};
using EditedMessageTypes = std::map<int, EditedMessageType>;

EditedMessageTypes ReadEditedMessageTypes(Database& db)
{
    // Has to be read before WriteMessageTypes runs, since that overwrites the DEF_ columns
    // compared here. Types that need acknowledgement are taken even when nobody has edited them,
    // so the result is wider than the edits alone.
    EditedMessageTypes edited;
    for (const Row& row :
         db.Query("select MESS_TYPE, IS_QUIT, DEF_IS_QUIT, MESS_TEXT, iif(MESS_TEXT <> DEF_MESS_TEXT, 1, 0) "
                  "from MESS_TYPES where IS_QUIT <> 0 or IS_QUIT <> DEF_IS_QUIT or MESS_TEXT <> DEF_MESS_TEXT"))
        edited[row.Int(0)] = {row.Bool(1), row.Bool(2), row.Text(3), row.Bool(4)};
    return edited;
}

/// The edits that are lost, for the operator to make again.
QStringList DescribeLostEdits(Database& db, const EditedMessageTypes& edited)
{
    QStringList lost;
    for (const auto& [code, type] : edited) {
        const auto now = db.QueryRow("select IS_QUIT, MESS_TEXT from MESS_TYPES where MESS_TYPE = ?", {code});
        // An edit counts as lost when the type is gone, its flag differs or an operator's own text
        // was replaced. For example, a flag that an operator turned from 1 to 0 is listed once the
        // default 1 is back.
        if (!now || now->Bool(0) != type.needsQuit || (type.isOwnText && now->Text(1) != type.text))
            lost << QString("%1: \"%2\", квитирование: %3").arg(code).arg(type.text, type.needsQuit ? "да" : "нет");
    }
    return lost;
}

/// With `onlyNew` the types that the table has stay as they are.
void WriteMessageTypes(Database& db, bool onlyNew)
{
    // The current and the default columns get the same value, so a freshly written row counts as
    // unedited. Columns not named here keep their values in an existing row. MESS_IS_TEMP = 0
    // saves the row from the deletion in RefreshMessageTypes.
    const auto write = [&](int code, int color, bool needsQuit, const QString& text, const QString& loaderText) {
        if (onlyNew && db.QueryRow("select 1 from MESS_TYPES where MESS_TYPE = ?", {code}))
            return;
        db.Execute(
            "update or insert into MESS_TYPES (MESS_TYPE, COLOR, IS_QUIT, DEF_IS_QUIT, MESS_TEXT, DEF_MESS_TEXT, "
            "LOADER_TEXT, LASTCHANGETIME_UTC, MESS_IS_TEMP) values (?, ?, ?, ?, ?, ?, ?, ?, 0) matching (MESS_TYPE)",
            {code, color, needsQuit, needsQuit, text, text, loaderText, GetUtcNowTimeKey()});
    };
    for (const DeviceCode& code : DeviceCodes()) {
        if (code.name)
            write(code.code, int(code.color), code.Has(kNeedsQuit), code.pattern, code.name);
    }
    // If a code stood in both lists, this one would win on a rewrite, while with `onlyNew` the row
    // from the first loop would stay.
    for (const SeedStationMessage& message : kSeedStationMessages)
        write(message.code, message.color, message.needsQuit, message.text, "_");
}

void DB_InitialContent_ActionCodes(Database& db, TimeKey now)
{
    constexpr auto kInsert =
        "insert into OBX_MESS_ACTIONS (LASTCHANGETIME_UTC, ACTION_CODE, ACTION_TEXT) values (?, ?, ?)";
    db.Execute("delete from OBX_MESS_ACTIONS");
    db.Execute(kInsert, {now, 0, "_нет действия_"});
    db.Execute(kInsert, {now, 100, "сообщение 100 (пустое)"});
}

void DB_InitialContent_DeviceTypes(Database& db, TimeKey now)
{
    db.Execute("delete from DEVICES");
    // The position in kSeedDeviceTypes becomes DEVICE_ORDER_ZB, counted from 0, so moving a seed
    // changes the stored order.
    int order = 0;
    for (const SeedDeviceType& device : kSeedDeviceTypes) {
        db.Execute("insert into DEVICES (LASTCHANGETIME_UTC, DEVICE_TYPE, DEVICE_ORDER_ZB, DEVICE_DESC, ZONES_NUM, "
                   "DEV_BZ_MASK, DEV_ALW_EZ_MASK, DEV_ALW_SZ_MASK, DEV_ALW_FZ_MASK, DEV_ALW_ABZ_MASK, DEV_ALW_UZ_MASK, "
                   "DEVICE_SUB_TYPE) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
                   {now, device.type, order++, device.name, device.zoneCount, device.bzMask, device.ezMask,
                    device.szMask, device.fzMask, device.abzMask, device.uzMask, device.subType});
    }
}

void DB_InitialContent_Colors(Database& db, TimeKey now)
{
    db.Execute("delete from COLORS");
    for (const SeedColorRow& color : kSeedColors) {
        db.Execute("insert into COLORS (LASTCHANGETIME_UTC, COLOR, COLOR_NAME, COLOR_CODE) values (?, ?, ?, ?)",
                   {now, color.key, color.name, color.bgr});
    }
}

void DB_InitialContent_EventTags(Database& db, TimeKey now)
{
    // Collected before the first insert. If the table were asked inside the loop, a type's first
    // tag would make the type look filled and its other tags would be skipped.
    std::set<int> typesInUse;
    for (const Row& row : db.Query("select distinct DEVTYPE from POINTID_ALT"))
        typesInUse.insert(row.Int(0));

    for (const SeedEventTag& tag : kSeedEventTags) {
        if (typesInUse.contains(tag.deviceType))
            continue;
        db.Execute(
            "insert into POINTID_ALT (LASTCHANGETIME_UTC, TAG_PID_CODE, DEVTYPE, NEEDQUIT, COLOR_INDX, SOUND_ON, "
            "ACTION_PID, TEXT_1_2) values (?, ?, ?, ?, ?, ?, ?, ?)",
            {now, tag.code, tag.deviceType, tag.needsQuit, tag.color, tag.sounds, tag.action, tag.text});
    }
}

/// No object card can be saved without a type.
void WriteFirstObjectType(Database& db, TimeKey now)
{
    if (DB_TableIsEmpty(db, "OBJECT_TYPES")) {
        db.Execute("insert into OBJECT_TYPES (LASTCHANGETIME_UTC, OBJECT_TYPE, OBJECT_NAME) values (?, 1, ?)",
                   {now, "Объект"});
    }
}

} // namespace

QStringList RefreshMessageTypes(Database& db)
{
    Transaction transaction(db);
    const EditedMessageTypes edited = ReadEditedMessageTypes(db);
    // Every row is marked, the writer clears the mark on each default it writes, and the delete
    // below removes what is still marked: the types that are no longer defaults.
    db.Execute("update MESS_TYPES set MESS_IS_TEMP = 1");
    WriteMessageTypes(db, false);
    db.Execute("delete from MESS_TYPES where MESS_IS_TEMP <> 0");
    // Who has asked to acknowledge a message must not find it passing by unseen.
    for (const auto& [code, type] : edited) {
        // Flag 1 over default 0 is an operator's request and is restored. Flag 1 over default 1
        // follows the new default. A type that was just deleted matches no row here.
        if (type.needsQuit && !type.neededQuitByDefault)
            db.Execute("update MESS_TYPES set IS_QUIT = 1 where MESS_TYPE = ?", {code});
    }
    // Compared after the restore, so that a flag put back above is not reported as lost.
    const QStringList lost = DescribeLostEdits(db, edited);
    transaction.Commit();
    return lost;
}

void AddNewMessageTypes(Database& db)
{
    Transaction transaction(db);
    WriteMessageTypes(db, true);
    transaction.Commit();
}

void WriteFirstGroups(Database& db)
{
    constexpr int kLastGroup = 50;
    if (!DB_TableIsEmpty(db, "OBJ_GROUPS"))
        return;
    const TimeKey now = GetUtcNowTimeKey();
    std::set<int> groups = {1};
    // The low byte is taken before the clamp: 300 becomes 44, 200 becomes 50, and 256 becomes 0
    // and then 1. The set merges objects that end in the same group.
    for (const Row& row : db.Query("select distinct WORKSTATION from OBJECTS"))
        groups.insert(std::clamp<int>(quint8(row.Int(0)), 1, kLastGroup));
    for (const int group : groups)
        db.Execute("insert into OBJ_GROUPS (LASTCHANGETIME_UTC, GROUP1_255, DEST_WS) values (?, ?, '1|')",
                   {now, group});
}

void WriteDefaultRows(Database& db)
{
    const TimeKey now = GetUtcNowTimeKey();
    // One commit covers all the steps, so the emptied tables and their new rows take effect
    // together.
    Transaction transaction(db);
    DB_InitialContent_ActionCodes(db, now);
    DB_InitialContent_DeviceTypes(db, now);
    DB_InitialContent_Colors(db, now);
    DB_InitialContent_EventTags(db, now);
    WriteFirstGroups(db);
    WriteFirstObjectType(db, now);
    transaction.Commit();
}
