#include "station/events/reports/report_settings.h"

#include "platform/time/clock.h"
#include "station/core/text/number_lists.h"

#include <QRegularExpression>

namespace {

std::set<quint16> ParseObjectNumbers(const QString& text)
{
    static const QRegularExpression numberOrRange(R"(^\s*([0-9]+)(?:\s*-+\s*([0-9]+))?)");

    std::set<quint16> numbers;
    for (const QString& item : text.split(',')) {
        const QRegularExpressionMatch match = numberOrRange.match(item);
        // A number that is missing or too large converts to 0, which is no object number.
        const int from = match.captured(1).toInt();
        const int to = match.capturedLength(2) > 0 ? match.captured(2).toInt() : from;
        if (!s_ObjAddr::IsValidObjectNumber(from) || !s_ObjAddr::IsValidObjectNumber(to))
            continue;
        for (int number = std::min(from, to); number <= std::max(from, to); ++number)
            numbers.insert(static_cast<quint16>(number));
    }
    return numbers;
}

} // namespace

s_RepPeriod s_RepPeriod::Today()
{
    const QDateTime now = platform::LocalNow();
    s_RepPeriod period{false, now, now};
    period.BeginAtStartOfDay();
    period.EndAtEndOfDay();
    return period;
}

void s_RepObjNumbers::SetText(const QString& text)
{
    const std::set<quint16> numbers = ParseObjectNumbers(text);
    m_csList = IndexSetToRangesText(s_ObjAddr::kMaxObjectNumber, 1,
                                    [&](int slot) { return numbers.contains(static_cast<quint16>(slot + 1)); });
}

void s_RepObjNumbers::SetOneAddr(s_ObjAddr address)
{
    m_bUse = true;
    m_csList = QString::number(address.NOMER);
    SetPartition(address.RAZDEL);
}

std::set<quint16> s_RepObjNumbers::ParseToSet() const
{
    return m_bUse ? ParseObjectNumbers(m_csList) : std::set<quint16>();
}

s_ObjAddr s_RepObjNumbers::OnlyObject() const
{
    const std::set<quint16> numbers = ParseToSet();
    const bool isOne = numbers.size() == 1 && s_ObjAddr::IsValidPartition(m_byRazdel);
    return isOne ? s_ObjAddr{*numbers.begin(), m_byRazdel} : s_ObjAddr{};
}

s_RepColsList DefaultJournalColumns()
{
    return {{"дата"},         {"время"},       {"объект"},        {"статус", false},  {"текст сообщения"}, {"опер."},
            {"уров.", false}, {"время квит."}, {"пр.кан", false}, {"пер.кан", false}, {"ID", false}};
}

s_RepColsList DefaultSmsColumns()
{
    return {{"UID", false},      {"Дата"},   {"Время"},           {"Номер объекта"},
            {"Текст сообщения"}, {"Статус"}, {"Способ отправки"}, {"Ответ устройства"}};
}

s_RepColsList SmsCountColumns()
{
    return {{"Номер объекта"}, {"Дата"}, {"Количество"}};
}
