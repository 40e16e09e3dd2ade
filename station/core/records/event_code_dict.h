#pragma once

#include <QString>

#include <compare>
#include <map>
#include <mutex>
#include <optional>

/// A Contact ID signal. Ordered by code, the new event before its restoral.
struct s_CidCode {
    static constexpr quint16 kLastCode = 999;

    quint16 code = 0;
    bool restoral = false;

    /// From the form that devices, files and the journal carry: the code, plus 1000 for a restoral.
    static s_CidCode FromValue(quint32 value);
    void Set(quint32 value) { *this = FromValue(value); }
    quint16 GetValue() const;

    auto operator<=>(const s_CidCode&) const = default;
};

/// What the station shows and does for one signal: a row of POINTID_ALT.
struct s_EventCodeEntry {
    static constexpr int kTextLength = 255;

    s_CidCode key = {};
    QString text = {};
    quint16 action = 0;
    bool needQuit = false;
    bool soundOn = false;
    quint8 colorIndex = 0;

    /// The text with "%1" replaced by the low byte of the data word and "%2" by its high byte.
    QString FormatText(quint16 dataWord) const;

    bool operator==(const s_EventCodeEntry&) const = default;
};

using EventCodeMap = std::map<s_CidCode, s_EventCodeEntry>;

/// The operator's own Contact ID types, kept in DEVICESOFUSER.
constexpr quint16 kFirstUserDeviceType = 100;
constexpr quint16 kLastUserDeviceType = 300;

constexpr bool IsUserDeviceType(quint16 type)
{
    return type >= kFirstUserDeviceType && type <= kLastUserDeviceType;
}

/// Three built-in device types and all of the operator's own report in Contact ID.
bool IsContactIdDeviceType(quint16 deviceType);

/// The text of a signal that the dictionary does not know.
QString CidPointText(s_CidCode key, quint16 dataWord);

/// The Contact ID signals of every device type. Thread-safe; entries go in and out as copies.
class CEventCodeDict {
public:
    CEventCodeDict();

    std::optional<s_EventCodeEntry> FindEntry(quint16 deviceType, s_CidCode key) const;
    /// Makes the type's table and an empty entry when they are missing. Nothing for device type 0.
    std::optional<s_EventCodeEntry> GetOrCreate(quint16 deviceType, s_CidCode key);
    /// Stores the entry under its key. False when the type has no table; `createTable` gives a Contact ID type one.
    bool Put(const s_EventCodeEntry& entry, quint16 deviceType, bool createTable);
    void EraseByKey(quint16 deviceType, s_CidCode key);

    EventCodeMap GetTable(quint16 deviceType) const;
    void SetTable(quint16 deviceType, EventCodeMap table);
    /// Empties every table; the device types stay.
    void ClearAll();

    /// The first unused key; nothing when the type has no table or all 2000 are taken.
    std::optional<s_CidCode> FindFirstFreeKey(quint16 deviceType) const;

private:
    mutable std::mutex m_mutex;
    std::map<quint16, EventCodeMap> m_tables;
};
