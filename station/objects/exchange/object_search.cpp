#include "station/objects/exchange/object_search.h"

#include "station/core/text/text_helpers.h"
#include "station/objects/objects_list.h"

#include <QRegularExpression>

namespace {

QStringList SearchWords(const QString& text)
{
    static const QRegularExpression separators(R"(["#:,*.\- \t\r\n])");
    return AsTyped(text).split(separators, Qt::SkipEmptyParts);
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
        if (!object || (!anyNumber && key.NOMER != number) || !HasEveryWord(AsTyped(object->ADDRESS), addressWords))
            continue;
        if (!anyWords.isEmpty() && !HasEveryWord(AsTyped(ObjCond_DescriptionText(*object)), anyWords))
            continue;
        if (key == selected)
            table.selectedRow = int(table.rows.size());
        table.rows.push_back({key,
                              {QString::number(key.NOMER), QString::number(key.RAZDEL), object->NAME, object->ADDRESS,
                               QString::number(object->WORKSTATION)}});
    }
    return table;
}
