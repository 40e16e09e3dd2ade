#include "station/objects/record/code_tables.h"

#include "station/core/text/delim_reader.h"
#include "station/core/text/hex_text.h"
#include "station/core/text/text_helpers.h"

#include <QStringList>

namespace {

constexpr int kMaxEntries = 256;

// The fields of an entry; only the "4+2" table has the last.
enum Field { kKey, kAction, kQuit, kColor, kText, kFilterType };

/// The complete entries of a table text, each as its fields.
std::vector<QStringList> ReadEntries(const QString& text, int fieldCount)
{
    std::vector<QStringList> entries;
    s_DelimReader reader(text);
    if (!reader.ReadInt(kMaxEntries))
        return entries;
    // Early versions wrote the "4+2" table without its last field.
    if (reader.Rows() == kFilterType)
        fieldCount = kFilterType;
    const int complete = std::min(reader.Columns(), reader.Columns() * reader.Rows() / fieldCount);
    entries.resize(complete);
    for (QStringList& fields : entries) {
        for (int field = 0; field < fieldCount; ++field, reader.NextField())
            fields << reader.ReadText(text.size());
    }
    return entries;
}

/// Reads what both tables share. False for an action that does not exist.
template <typename Item>
bool ReadHandling(const QStringList& fields, Item& item)
{
    const qint64 action = TextToInt64(fields[kAction]);
    item.action = quint8(action);
    item.needQuit = TextToInt64(fields[kQuit]) != 0;
    item.colorIndex = quint8(TextToInt64(fields[kColor]));
    item.text = fields[kText];
    return action >= 0 && action < kActionCount;
}

template <typename Item>
QString HandlingText(const Item& item)
{
    return QString("|%1|%2|%3|").arg(item.action).arg(int{item.needQuit}).arg(item.colorIndex) +
           EscapeForListText(item.text, Item::kTextLength) + '|';
}

template <typename Table>
bool Insert(Table& table, quint8 key, const typename Table::mapped_type& item, bool replace)
{
    if (!replace && table.contains(key))
        return false;
    table[key] = item;
    return true;
}

} // namespace

void s_Obj4p2Item::SetTextMax60(const QString& newText)
{
    text = EscapeForListText(newText, kTextLength);
}

void s_ObxMessItem::SetTextMax150(const QString& newText)
{
    text = EscapeForListText(newText, kTextLength);
}

const s_Obj4p2Item* Find4p2Item(const Codes4p2Table& table, quint16 data)
{
    const auto found = table.find(data & 0xFF);
    return found == table.end() ? nullptr : &found->second;
}

bool ObjCond_Codes4p2Insert(Codes4p2Table& table, s_Obj4p2Item item, bool replace)
{
    item.SetTextMax60(item.text);
    return Insert(table, item.code, item, replace);
}

bool ObjCond_ObxMessInsert(ObxMessTable& table, s_ObxMessItem item, bool replace)
{
    item.SetTextMax150(item.text);
    return Insert(table, item.systemNumber, item, replace);
}

QString ObjCond_Codes4p2Text(const Codes4p2Table& table)
{
    QString text = QString::number(table.size()) + '|';
    for (const auto& [code, item] : table)
        text += QString::number(code, 16).toUpper() + HandlingText(item) + QString::number(item.filterType) + '|';
    return text;
}

Codes4p2Table ObjCond_Codes4p2FromText(const QString& text)
{
    Codes4p2Table table;
    for (const QStringList& fields : ReadEntries(text, kFilterType + 1)) {
        s_Obj4p2Item item;
        if (!ReadHandling(fields, item))
            break;
        item.code = quint8(HexTextToInt(fields[kKey]));
        item.filterType = quint8(TextToInt64(fields.value(kFilterType)));
        ObjCond_Codes4p2Insert(table, item, true);
    }
    return table;
}

QString ObjCond_ObxMessText(const ObxMessTable& table)
{
    QString text = QString::number(table.size()) + '|';
    for (const auto& [systemNumber, item] : table)
        text += QString::number(systemNumber) + HandlingText(item);
    return text;
}

ObxMessTable ObjCond_ObxMessFromText(const QString& text)
{
    ObxMessTable table;
    for (const QStringList& fields : ReadEntries(text, kText + 1)) {
        s_ObxMessItem item;
        const qint64 systemNumber = TextToInt64(fields[kKey]);
        if (systemNumber < 0 || systemNumber >= kMaxEntries || !ReadHandling(fields, item))
            break;
        item.systemNumber = quint8(systemNumber);
        ObjCond_ObxMessInsert(table, item, true);
    }
    return table;
}
