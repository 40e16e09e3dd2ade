#pragma once

#include <QString>

#include <array>
#include <bitset>

/// Decides whether a message is passed on to a recipient, a workstation or a report. Stored only through its texts.
struct s_MessFilter {
    static constexpr int kClassCount = 128;
    static constexpr int kKindCount = 9;
    static constexpr int kZoneCount = 16;
    static constexpr int kCidCount = 999;

    std::bitset<kClassCount> classes; ///< Message class n is bit n - 1.
    std::bitset<kKindCount> kinds;    ///< Kind n of a "4+2" message is bit n - 1.
    std::bitset<kZoneCount> zones;    ///< Zone n is bit n - 1.

    // Set these four through MessFilter_SetCidTexts.
    QString cidCodesText;
    QString cidPartsText;
    std::bitset<kCidCount> cidCodes; ///< Contact ID code n is bit n; empty lets every code through.
    std::bitset<kCidCount> cidParts; ///< The same for partitions.

    bool on = false;          ///< Flag 0, "F" in the class and kind texts.
    bool classOption = false; ///< Flag 1, "R" in the class text: the codes that have no box of their own.
    bool commonKind = false;  ///< Flag 2, "R" in the kind text: kind 0 is included.
    bool zonesOn = false;     ///< Flag 3, "F" in the zone text.
    bool zoneOption = false;  ///< Flag 4, "R" in the zone text: the zones above 16.
    bool withCode275 = false; ///< Flag 5, "T" in the class text.

    void Clear() { *this = {}; }
    bool operator==(const s_MessFilter&) const = default;
};

/// The stored form of a filter, under the keys "N", "L" and "Z_N".
struct MessFilterTexts {
    QString classes = {};
    QString kinds = {};
    QString zones = {};

    bool operator==(const MessFilterTexts&) const = default;
};

/// Reads the texts, or the compact form when the class text begins with 'x'. The Contact ID lists stay empty.
s_MessFilter MessFilter_ParseTexts(const MessFilterTexts& texts);
MessFilterTexts MessFilter_BuildTexts(const s_MessFilter& filter);
/// Stores both number lists as typed and rebuilds their sets.
void MessFilter_SetCidTexts(s_MessFilter& filter, const QString& codes, const QString& parts);

/// What a filter looks at in a message.
struct FilteredMessage {
    int messageClass = 0;
    int kind = 0;
    bool hasZones = false;
    quint32 zoneBits = 0;  ///< Of the zones 1..16.
    quint32 contactId = 0; ///< Code, plus 1000 for a restoral.
    bool needsQuit = false;
};

// With `respectOff` a filter that is switched off lets every class 1..128 through.
bool MessFilter_TestClassBit(const s_MessFilter& filter, int messageClass, bool respectOff);
bool MessFilter_TestClass(const s_MessFilter& filter, int messageClass, int kind, quint32 contactId, bool respectOff);
bool MessFilter_TestCidPart(const s_MessFilter& filter, int messageCode, int part);
/// Class and zones, whether or not the filter is switched on. Of the codes without a box only what waits for
/// acknowledgement passes, or recipients would read of each opened door.
bool MessFilter_TestMessage(const s_MessFilter& filter, const FilteredMessage& message);
bool MessFilter_IsOffOrFlag1(const s_MessFilter& filter);
bool MessFilter_Flag5AndCode275(const s_MessFilter& filter, int messageCode);
