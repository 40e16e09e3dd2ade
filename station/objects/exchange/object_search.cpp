#include "station/objects/exchange/object_search.h"

#include "station/core/text/text_helpers.h"
#include "station/objects/objects_list.h"

#include <QRegularExpression>

namespace {

/// Many people type "е" for "ё".
QString Searchable(const QString& text)
{
    return AsTyped(text).replace(QChar(u'ё'), QChar(u'е'), Qt::CaseInsensitive);
}

/// A caller's number may be shown with "+7" and stand in the card with "8", or the other way round.
QStringList SearchWords(const QString& text)
{
    static const QRegularExpression separators(R"(\+7|\b[78](?=\d{10}\b)|["#:,*.()\- \t\r\n])");
    return Searchable(text).split(separators, Qt::SkipEmptyParts);
}

bool HasEveryWord(const QString& text, const QStringList& words)
{
    return std::ranges::all_of(words,
                               [&text](const QString& word) { return text.contains(word, Qt::CaseInsensitive); });
}

} // namespace

ObjectTableData m_a_ConditionsNP_CPConfDialog_PrintTableData(const CZV3ObjectsList& objects,
                                                             const std::vector<s_ObjAddr>& sortedKeys,
                                                             const ObjectSearch& search, s_ObjAddr selected)
{
    const QStringList addressWords = SearchWords(search.address);
    const QStringList anyWords = SearchWords(search.anyText);
    const bool anyNumber = search.number.trimmed().isEmpty();
    const qint64 number = TextToInt64(search.number);

    ObjectTableData table;
    for (const s_ObjAddr key : sortedKeys) {
        const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key);
        if (!object || (!anyNumber && key.NOMER != number) || !HasEveryWord(Searchable(object->ADDRESS), addressWords))
            continue;
        if (!anyWords.isEmpty() && !HasEveryWord(Searchable(ObjCond_DescriptionText(*object)), anyWords))
            continue;
        if (key == selected)
            table.selectedRow = int(table.rows.size());
        table.rows.push_back({key,
                              {QString::number(key.NOMER), QString::number(key.RAZDEL), object->NAME, object->ADDRESS,
                               QString::number(object->WORKSTATION)}});
    }
    return table;
}
