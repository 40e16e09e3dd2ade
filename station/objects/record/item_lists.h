#pragma once

#include <QString>

#include <array>
#include <map>
#include <optional>
#include <set>

// The three lists of an object that have tables of their own. The key of an entry is always its item's key field:
// add items through the Put functions.

/// The width of every text column of these tables.
constexpr int kItemTextLength = 100;

/// The message of a zone's violation or restoration.
struct s_ObjAddEventPart {
    QString text = {};
    quint8 color = 3;
    quint8 quit = 0; ///< Not 0: needs acknowledgement.

    bool operator==(const s_ObjAddEventPart&) const = default;
};

/// A row of OBJZ_ADD_EVE_NEW.
struct s_ObjAddEventItem {
    quint8 ZONE = 0;
    s_ObjAddEventPart onBreak = {};
    s_ObjAddEventPart onRestore = {};

    bool operator==(const s_ObjAddEventItem&) const = default;
};
using ObjAddEventsList = std::map<quint8, s_ObjAddEventItem>;

/// A row of RESPONSIBLE_PERSON.
struct s_ResponsiblePersonItem {
    quint8 UID_IN_DEVICE = 0; ///< The record's number, whatever its column is called.
    QString NAME = {};
    std::array<QString, 5> phones = {}; ///< PHONE_1 to PHONE_5.
    bool SER_MOBILE_ALARM_BUT = false;
    quint8 USERNUM_FORDEV = 0; ///< From 1; 0 for none.

    bool operator==(const s_ResponsiblePersonItem&) const = default;
};

struct s_RespPersonList : std::map<quint8, s_ResponsiblePersonItem> {
    static constexpr int kMaxPersons = 32;

    /// Nothing when the list is full.
    std::optional<quint8> LowestFreeNumber() const;
    /// Appends every name and phone, each followed by the separator.
    void AppendTexts(QString& text, const QString& separator) const;
};

/// A row of IMEI_OF_OBJECT.
struct s_ObjImeiItem {
    quint64 IMEI = 0;
    bool IN_USE = false;

    bool operator==(const s_ObjImeiItem&) const = default;
};
using ObjImeiList = std::map<quint64, s_ObjImeiItem>;

/// Adds or replaces. Refuses zone 0.
bool ItemsMap_PutIfKeyed(ObjAddEventsList& list, const s_ObjAddEventItem& item);
/// Adds or replaces. Refuses an id of 32 or more.
bool ItemsMap32_Put(s_RespPersonList& list, const s_ResponsiblePersonItem& item);
/// Adds or replaces.
void ObjItemsMap_Put4(ObjImeiList& list, const s_ObjImeiItem& item);

/// The lowest IMEI that is in use.
std::optional<s_ObjImeiItem> ObjItemsMap_FindFirstUsed(const ObjImeiList& list);
/// Every IMEI, each followed by the separator.
QString ObjImeiList_ToText(const ObjImeiList& list, const QString& separator);

/// The numbers in the device that the persons already have.
std::set<quint8> ObjUsers_DeviceUserNumbers(const s_RespPersonList& list);
/// The name, for a journal line, of the person with this number in the device, or "польз N"; nothing for user 0, which
/// is a message without a user. Where nobody has such a number, the persons count by their record numbers.
QString ObjUsers_GetUserNameText(const s_RespPersonList& list, int userNumber, quint16 deviceType);

/// The first telephone number in the text, without brackets, hyphens and blanks; empty when there is none.
QString ExtractPhoneNumbers(const QString& text);
