#include "station/runtime/build_date.h"

#include <QDateTime>
#include <QLocale>

#include <array>

namespace {

constexpr std::array kRussianMonths{"Январь", "Февраль", "Март",     "Апрель",  "Май",    "Июнь",
                                    "Июль",   "Август",  "Сентябрь", "Октябрь", "Ноябрь", "Декабрь"};

} // namespace

QString BuildDateText(bool russian)
{
    const QDateTime built = QDateTime::fromString(ZORVAN_SOURCE_DATE "Z", Qt::ISODate);
    const QDate date = built.date();
    const QString month =
        russian ? kRussianMonths.at(date.month() - 1) : QLocale::c().monthName(date.month(), QLocale::ShortFormat);
    return QString("%1 %2 %3  %4")
        .arg(month)
        .arg(date.day(), 2)
        .arg(date.year())
        .arg(built.time().toString(Qt::ISODate));
}
