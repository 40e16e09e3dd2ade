// The tables that name and describe things: teams, holidays, colours, device types, signals and messages.

#include "station/objects/event_codes.h"
#include "station/objects/reload/reload_pass.h"
#include "station/objects/storage/mess_sound_file.h"
#include "station/objects/storage/mess_type_storage.h"

#include <limits>

namespace {

constexpr int kLastByte = 0xFF;
constexpr int kLastWord = 0xFFFF;
constexpr quint32 kThreeBytes = 0xFFFFFF;
constexpr int kLastSignalValue = 1999;

/// A table that is mirrored in a map by one number column.
struct KeyedTable {
    WatchedTable table;
    const char* columns;
    const char* key;
    int lowKey;
    int highKey;
};

/// `read` makes the entry of a live row, or nothing when the row lacks what an entry needs.
template <typename Key, typename Item, typename Read>
void ReloadMap(ReloadPass& pass, const KeyedTable& source, std::map<Key, Item>& map, Read read)
{
    if (pass.IsFull())
        map.clear();
    pass.ForEachChangedRow(source.table, source.columns, "", [&](const Row& row, bool deleted) {
        const auto key = KeyInRange(row, source.key, source.lowKey, source.highKey);
        if (!key)
            return;
        if (deleted)
            map.erase(Key(*key));
        else if (const std::optional<Item> item = read(row, Key(*key)))
            map[Key(*key)] = *item;
    });
}

bool HasAll(const Row& row, std::initializer_list<const char*> columns)
{
    return std::ranges::none_of(columns, [&row](const char* column) { return row.IsNull(column); });
}

std::optional<s_DeviceTypeItem> ReadDeviceType(const Row& row, quint16 type)
{
    // The rows of early versions have no DEVICE_ORDER_ZB.
    if (!HasAll(row, {"DEVICE_DESC", "ZONES_NUM", "DEV_BZ_MASK", "DEV_ALW_EZ_MASK", "DEV_ALW_SZ_MASK",
                      "DEV_ALW_FZ_MASK", "DEV_ALW_ABZ_MASK", "DEV_ALW_UZ_MASK", "DEVICE_SUB_TYPE"}))
        return std::nullopt;
    s_DeviceTypeItem item{
        .DEVICE_DESC = row.Text("DEVICE_DESC"),
        .DEVICE_TYPE = type,
        .ZONES_NUM = quint8(row.Int("ZONES_NUM")),
        .DEVICE_SUB_TYPE = quint8(row.Int("DEVICE_SUB_TYPE")),
        .DEV_BZ_MASK = row.Mask("DEV_BZ_MASK"),
        .DEV_ALW_EZ_MASK = row.Mask("DEV_ALW_EZ_MASK"),
        .DEV_ALW_SZ_MASK = row.Mask("DEV_ALW_SZ_MASK"),
        .DEV_ALW_FZ_MASK = row.Mask("DEV_ALW_FZ_MASK"),
        .DEV_ALW_ABZ_MASK = row.Mask("DEV_ALW_ABZ_MASK"),
        .DEV_ALW_UZ_MASK = row.Mask("DEV_ALW_UZ_MASK"),
        .DEVICE_ORDER_ZB = row.Int("DEVICE_ORDER_ZB"),
        .M_DECR_ZONE_NUM = row.Bool("M_DECR_ZONE_NUM"),
    };
    DevType_ApplyRangeDefaults(item);
    return item;
}

void ReloadDeviceTable(ReloadPass& pass, WatchedTable table)
{
    constexpr auto kColumns = "DEVICE_TYPE, DEVICE_DESC, ZONES_NUM, DEV_BZ_MASK, DEV_ALW_EZ_MASK, DEV_ALW_SZ_MASK, "
                              "DEV_ALW_FZ_MASK, DEV_ALW_ABZ_MASK, DEV_ALW_UZ_MASK, DEVICE_SUB_TYPE, DEVICE_ORDER_ZB, "
                              "M_DECR_ZONE_NUM";
    pass.ForEachChangedRow(table, kColumns, "", [&](const Row& row, bool deleted) {
        const auto key = KeyInRange(row, "DEVICE_TYPE", 1, kLastDeviceType);
        if (!key)
            return;
        const auto type = quint16(*key);
        if (!deleted) {
            if (const auto item = ReadDeviceType(row, type))
                pass.data.m_DevTypes.DevTypes_Put(*item);
        } else if (table == WatchedTable::Devices || IsUserDeviceType(type)) {
            // The operator's table cannot take a built-in type away.
            pass.data.m_DevTypes.DevTypes_Erase(type);
        }
    });
}

void ApplySignalRow(CEventCodeDict& dictionary, const Row& row, bool deleted)
{
    const auto type = quint16(KeyInRange(row, "DEVTYPE", 1, kLastWord).value_or(0));
    if (type == 0)
        return;
    if (deleted && row.IsNull("TAG_PID_CODE")) {
        dictionary.SetTable(type, {});
        return;
    }

    const auto value = KeyInRange(row, "TAG_PID_CODE", 0, kLastSignalValue);
    if (!value)
        return;
    const s_CidCode key = s_CidCode::FromValue(quint32(*value));
    // An incomplete entry would calm the alarm. Without one it is heard.
    const bool isComplete = HasAll(row, {"TEXT_1_2", "NEEDQUIT", "COLOR_INDX", "SOUND_ON", "ACTION_PID"});
    if (deleted || !isComplete) {
        dictionary.EraseByKey(type, key);
    } else if (dictionary.GetOrCreate(type, key)) {
        dictionary.Put({.key = key,
                        .text = row.Text("TEXT_1_2"),
                        .action = quint16(row.Int("ACTION_PID")),
                        .needQuit = row.Bool("NEEDQUIT"),
                        .soundOn = row.Bool("SOUND_ON"),
                        .colorIndex = quint8(row.Int("COLOR_INDX"))},
                       type, false);
    }
}

void ReadMessageSound(const Row& row, s_MessTypeItem& item)
{
    item.sound.reset();
    const QString extension = row.Text("MESS_ORIG_SOUND_EXT");
    if (HasAll(row, {"MESS_ORIG_SOUND_BODY_SIZE", "MESS_ORIG_SOUND_BODY_CRC16"}) &&
        s_mess_sound_file::IsSafeExtension(extension)) {
        item.sound = {row.Mask("MESS_ORIG_SOUND_BODY_SIZE"), quint16(row.Int("MESS_ORIG_SOUND_BODY_CRC16")), extension};
    }
    item.soundMode = MessSoundMode(row.Int("MESS_SOUND_ISON") & 3);
    if (item.soundMode == MessSoundMode::Own && !item.sound)
        item.soundMode = MessSoundMode::Default;
}

void ReadMessageType(const Row& row, s_MessTypeItem& item)
{
    item.exists = true;
    item.m_SetTextTrimmed(row.Text("MESS_TEXT"));
    item.m_SetDefTextTrimmed(row.Text("DEF_MESS_TEXT"));
    item.m_SetLoaderTextTrimmed(row.Text("LOADER_TEXT"));
    item.COLOR = quint8(row.Int("COLOR", item.COLOR));
    item.USER_COLOR_INDX = quint8(row.Int("USER_COLOR_INDX", item.USER_COLOR_INDX));
    item.USER_COLOR_USED = row.Bool("USER_COLOR_USED", item.USER_COLOR_USED);
    item.IS_QUIT = row.Bool("IS_QUIT", item.IS_QUIT);
    item.DEF_IS_QUIT = row.Bool("DEF_IS_QUIT", item.DEF_IS_QUIT);
    ReadMessageSound(row, item);
}

} // namespace

void Reload_ResponseTeams(ReloadPass& pass)
{
    ReloadMap(pass, {WatchedTable::ResponseTeams, "GBR_NUM, GBR_NAME, GBR_CELL", "GBR_NUM", 1, s_GbrItem::kLastNumber},
              pass.data.m_a_Gbrs, [](const Row& row, quint16 number) {
                  s_GbrItem team{number, row.Text("GBR_NAME").left(s_GbrItem::kNameLength),
                                 row.Text("GBR_CELL").left(s_GbrItem::kCellLength)};
                  if (team.GBR_NAME.isEmpty())
                      team.m_SetDefaultName();
                  return team;
              });
}

void Reload_ActionTexts(ReloadPass& pass)
{
    ReloadMap(pass, {WatchedTable::ActionTexts, "ACTION_CODE, ACTION_TEXT", "ACTION_CODE", 0, kActionCount - 1},
              pass.data.m_a_ActionTexts, [](const Row& row, quint8) {
                  return row.IsNull("ACTION_TEXT") ? std::nullopt : std::optional(row.Text("ACTION_TEXT"));
              });
}

void Reload_Holidays(ReloadPass& pass)
{
    HolidaySet& holidays = pass.data.m_a_Holidays;
    if (pass.IsFull())
        holidays.clear();
    // Deletions come first: they make room in a full list.
    constexpr auto kOrder = "order by DELETED_MARK desc, H_MONTH, H_DAY";
    pass.ForEachChangedRow(WatchedTable::Holidays, "H_MONTH, H_DAY", kOrder, [&](const Row& row, bool deleted) {
        const auto month = KeyInRange(row, "H_MONTH", 1, kLastByte);
        const auto day = KeyInRange(row, "H_DAY", 1, kLastByte);
        if (!month || !day)
            return;
        const Holiday holiday{quint8(*month), quint8(*day)};
        if (deleted)
            holidays.erase(holiday);
        else if (holidays.size() < kMaxHolidays)
            holidays.insert(holiday);
    });
}

void Reload_NumberShifts(ReloadPass& pass)
{
    // Devices report their group as 16 bits, which an operator may have entered with or without a sign.
    const KeyedTable source{WatchedTable::NumberShifts, "REGGROUPID, NUMBERSHIFT, REGIONNAME", "REGGROUPID",
                            std::numeric_limits<qint16>::min(), kLastWord};
    ReloadMap(pass, source, pass.data.m_a_NumberShifts, [](const Row& row, qint16 group) {
        const NumberShift shift{group, qint16(row.Int("NUMBERSHIFT")), row.Mask("REGIONNAME") & kThreeBytes};
        return group == 0 ? std::nullopt : std::optional(shift);
    });
}

void Reload_EventTags(ReloadPass& pass)
{
    CEventCodeDict& dictionary = pass.data.m_EventCodes;
    if (pass.IsFull())
        dictionary.ClearAll();
    // A deletion without a code stands for a whole device type. The signals that the table still has for that number
    // were written after it, so it is applied first.
    pass.ForEachChangedRow(WatchedTable::EventCodes,
                           "TAG_PID_CODE, DEVTYPE, NEEDQUIT, COLOR_INDX, SOUND_ON, ACTION_PID, TEXT_1_2",
                           "order by TAG_PID_CODE nulls first",
                           [&](const Row& row, bool deleted) { ApplySignalRow(dictionary, row, deleted); });
}

void Reload_Colors(ReloadPass& pass)
{
    ReloadMap(pass, {WatchedTable::Colors, "COLOR, COLOR_CODE, COLOR_NAME", "COLOR", 0, kLastByte},
              pass.data.m_a_Colors, [](const Row& row, quint8) {
                  const ColorItem color{row.Mask("COLOR_CODE") & kThreeBytes, row.Text("COLOR_NAME")};
                  return HasAll(row, {"COLOR_CODE", "COLOR_NAME"}) ? std::optional(color) : std::nullopt;
              });
}

void Reload_DeviceTypes(ReloadPass& pass)
{
    if (pass.IsFull())
        pass.data.m_DevTypes.DevTypes_Clear();
    ReloadDeviceTable(pass, WatchedTable::Devices);
}

void Reload_UserDeviceTypes(ReloadPass& pass)
{
    ReloadDeviceTable(pass, WatchedTable::UserDevices);
}

void Reload_ObjectTypes(ReloadPass& pass)
{
    ReloadMap(pass, {WatchedTable::ObjectTypes, "OBJECT_TYPE, OBJECT_NAME", "OBJECT_TYPE", 1, kLastByte},
              pass.data.m_a_ObjectTypes, [](const Row& row, qint16) { return row.Text("OBJECT_NAME"); });
}

void Reload_MessageTypes(ReloadPass& pass)
{
    auto& types = pass.data.m_a_MessTypes;
    if (pass.IsFull())
        types.clear();

    constexpr auto kColumns = "MESS_TYPE, MESS_TEXT, LOADER_TEXT, COLOR, IS_QUIT, DEF_IS_QUIT, DEF_MESS_TEXT, "
                              "USER_COLOR_INDX, USER_COLOR_USED, MESS_SOUND_ISON, MESS_ORIG_SOUND_BODY_SIZE, "
                              "MESS_ORIG_SOUND_BODY_CRC16, MESS_ORIG_SOUND_EXT";
    std::vector<quint16> withOwnSound;
    pass.ForEachChangedRow(WatchedTable::MessageTypes, kColumns, "", [&](const Row& row, bool deleted) {
        const auto code = KeyInRange(row, "MESS_TYPE", 0, kLastMessageCode);
        if (!code)
            return;
        if (deleted) {
            types.erase(quint16(*code));
            return;
        }
        // What the row lacks is as it is for a code without a row.
        s_MessTypeItem& item = types.try_emplace(quint16(*code), pass.data.MessType(quint16(*code))).first->second;
        ReadMessageType(row, item);
        if (item.soundMode == MessSoundMode::Own && IsEditableMessType(item))
            withOwnSound.push_back(item.code);
    });

    for (const quint16 code : withOwnSound)
        s_mess_sound_file::ExtractTypeFile(types[code], pass.state.m_db, true);
}

void Reload_KeyFobs(ReloadPass& pass)
{
    ReloadMap(pass, {WatchedTable::KeyFobs, "BREL_ID, USER_NAME", "BREL_ID", 0, kLastWord}, pass.data.m_a_KeyFobs,
              [](const Row& row, quint16) { return row.Text("USER_NAME"); });
}
