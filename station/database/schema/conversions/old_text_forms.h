#pragma once

#include <QString>

#include <map>
#include <vector>

// Lists that earlier versions packed into one text column. A text that makes no sense gives an empty list.

struct OldZoneText {
    QString breakText;
    int breakColor = 0;
    int breakQuit = 0;
    QString restoreText;

    bool operator==(const OldZoneText&) const = default;
};

/// Reads OBJZ_ADDEVE.ADDEVENTZ: a count, then "zone|quit|colour|break~restore|" for each zone. The result is
/// keyed by zone number from 1.
std::map<int, OldZoneText> ParseOldZoneTexts(const QString& text);

struct OldObjectUser {
    int numberInDevice = 0;
    QString name;

    bool operator==(const OldObjectUser&) const = default;
};

/// Reads OBJZ_DATA.USERS_NAMES: a count, then "number|name|" for each user. A user's place in the result is
/// his UID_IN_DEVICE. One whose number no device has gets 0, which stands for none.
std::vector<OldObjectUser> ParseOldObjectUsers(const QString& text);

/// How many fields follow the count in either form. It shows whether a reading has left some out.
int CountOldFields(const QString& text);
