#pragma once

#include <QString>

#include <map>

/// Action numbers of both tables are below this.
constexpr int kActionCount = 100;

/// What a code of a "4+2" device means.
struct s_Obj4p2Item {
    static constexpr int kTextLength = 60;

    QString text = "???";
    quint8 code = 0;
    quint8 action = 0;
    quint8 filterType = 0; ///< The kind that message filters test: 0 common, or 1..9.
    bool needQuit = false;
    quint8 colorIndex = 1;

    void SetTextMax60(const QString& newText);
    bool operator==(const s_Obj4p2Item&) const = default;
};
using Codes4p2Table = std::map<quint8, s_Obj4p2Item>; ///< By code.

/// By the data of a message or row, whose low byte is the code. Null when the table does not list it.
const s_Obj4p2Item* Find4p2Item(const Codes4p2Table& table, quint16 data);

/// The name and the handling of a device on the object's OBX bus.
struct s_ObxMessItem {
    static constexpr int kTextLength = 150;

    QString text = "???";
    quint8 systemNumber = 0;
    quint8 action = 0;
    bool needQuit = false;
    quint8 colorIndex = 1;

    void SetTextMax150(const QString& newText);
    bool operator==(const s_ObxMessItem&) const = default;
};
using ObxMessTable = std::map<quint8, s_ObxMessItem>; ///< By system number.

/// False when the key is taken and `replace` is not set.
bool ObjCond_Codes4p2Insert(Codes4p2Table& table, s_Obj4p2Item item, bool replace);
bool ObjCond_ObxMessInsert(ObxMessTable& table, s_ObxMessItem item, bool replace);

// The texts of the columns F_4P2 and OBX. Reading stops at the first bad entry and keeps those before it.

QString ObjCond_Codes4p2Text(const Codes4p2Table& table);
Codes4p2Table ObjCond_Codes4p2FromText(const QString& text);
QString ObjCond_ObxMessText(const ObxMessTable& table);
ObxMessTable ObjCond_ObxMessFromText(const QString& text);
