#include "station/database/sql_value.h"

#include "common/text/cp1251.h"

#include <cmath>

std::optional<qint64> SqlValue::ToInt64() const
{
    constexpr double kLimit = 9e18;
    if (const auto* number = std::get_if<qint64>(&m_value))
        return *number;
    if (const auto* real = std::get_if<double>(&m_value))
        return std::abs(*real) < kLimit ? std::optional<qint64>(std::llround(*real)) : std::nullopt;
    bool ok = false;
    const qint64 number = ToText().toLongLong(&ok);
    return ok ? std::optional(number) : std::nullopt;
}

std::optional<double> SqlValue::ToDouble() const
{
    if (const auto* real = std::get_if<double>(&m_value))
        return *real;
    bool ok = false;
    const double real = ToText().toDouble(&ok);
    return ok ? std::optional(real) : std::nullopt;
}

QString SqlValue::ToText() const
{
    struct Formatter {
        QString operator()(std::monostate) const { return {}; }
        QString operator()(qint64 number) const { return QString::number(number); }
        QString operator()(double number) const { return QString::number(number, 'g', 15); }
        QString operator()(const QString& text) const { return text; }
        QString operator()(const QByteArray& bytes) const { return FromCp1251(bytes); }
        QString operator()(const QDateTime& time) const { return time.toString("yyyy-MM-dd hh:mm:ss.zzz"); }
    };
    return std::visit(Formatter{}, m_value);
}

QByteArray SqlValue::ToBytes() const
{
    const auto* bytes = std::get_if<QByteArray>(&m_value);
    return bytes ? *bytes : ToCp1251(ToText());
}

QString SqlPlaceholders(std::size_t count)
{
    return QString(",?").repeated(static_cast<int>(count)).mid(1);
}

QString SqlDoubleApostrophes(QString text)
{
    return text.replace('\'', "''");
}
