#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include <concepts>
#include <optional>
#include <type_traits>
#include <variant>
#include <vector>

/// One parameter of a statement or one field of a row. It converts implicitly from what callers hold:
/// `db.Execute("update T set A=?, B=? where C=?", {name, std::nullopt, 12})`.
///
/// Firebird converts between text and numbers as the column demands. Text or bytes bound to a BLOB column become a
/// blob of any size. A `char` is a one-letter text; a time is stored as its clock reads, and an invalid one is NULL.
class SqlValue {
public:
    using Variant = std::variant<std::monostate, qint64, double, QString, QByteArray, QDateTime>;

    SqlValue() = default;
    SqlValue(std::nullopt_t) {}
    template <typename T>
    requires std::integral<T> || std::is_enum_v<T> SqlValue(T number) : m_value(static_cast<qint64>(number)) {}
    SqlValue(double number) : m_value(number) {}
    SqlValue(char letter) : m_value(QString(QLatin1Char(letter))) {}
    SqlValue(const char* text) : m_value(QString::fromUtf8(text)) {}
    SqlValue(QString text) : m_value(std::move(text)) {}
    SqlValue(QByteArray bytes) : m_value(std::move(bytes)) {}
    SqlValue(const QDateTime& time) : m_value(time.isValid() ? Variant(time) : Variant()) {}
    template <typename T>
    SqlValue(const std::optional<T>& value) : SqlValue(value ? SqlValue(*value) : SqlValue())
    {
    }

    bool IsNull() const { return m_value.index() == 0; }
    /// The number, also when it is held as text; nothing for NULL and for anything else.
    std::optional<qint64> ToInt64() const;
    std::optional<double> ToDouble() const;
    /// Numbers in decimal, bytes read as Windows-1251, a time as "yyyy-MM-dd hh:mm:ss.zzz", NULL as "".
    QString ToText() const;
    /// A blob's bytes; any other value as its Windows-1251 text.
    QByteArray ToBytes() const;

    const Variant& Get() const { return m_value; }
    bool operator==(const SqlValue&) const = default;

private:
    Variant m_value;
};

using SqlParams = std::vector<SqlValue>;

/// A text cut to the width of its column, as an over-long one is an error.
inline QString SqlCut(const QString& text, int width)
{
    return text.left(width);
}

/// A 32-bit set as an INTEGER column takes it; `Row::Mask` reads it back.
constexpr qint32 SqlMask(quint32 bits)
{
    return static_cast<qint32>(bits);
}

/// "?,?,?" for `count` parameters.
QString SqlPlaceholders(std::size_t count);

/// For the statements that take no parameters (DDL): the text as it may stand between apostrophes.
QString SqlDoubleApostrophes(QString text);
