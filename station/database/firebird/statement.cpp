#include "station/database/firebird/statement.h"

#include "common/text/cp1251.h"
#include "station/database/database_error.h"
#include "station/database/firebird/status_vector.h"

#include <QScopeGuard>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

constexpr ISC_STATUS kNoMoreRows = 100;
constexpr ISC_SHORT kNullableBit = 1;
constexpr ISC_SHORT kCharsetWin1251 = 52;
constexpr int kMaxTextLength = 32765;
constexpr int kBlobSegment = 32000;
constexpr unsigned kTimeUnitsPerMs = ISC_TIME_SECONDS_PRECISION / 1000;
/// Firebird counts days from 17 November 1858.
constexpr qint64 kJulianDayOfEpoch = 2400001;

int TypeOf(const XSQLVAR& field)
{
    return field.sqltype & ~kNullableBit;
}

template <typename T>
T Load(const XSQLVAR& field)
{
    T value;
    std::memcpy(&value, field.sqldata, sizeof value);
    return value;
}

char* Retype(FieldSet& fields, int index, int type, int length)
{
    XSQLVAR& field = fields[index];
    field.sqltype = static_cast<ISC_SHORT>(type | kNullableBit);
    field.sqlsubtype = type == SQL_VARYING ? kCharsetWin1251 : 0;
    field.sqlscale = 0;
    field.sqllen = static_cast<ISC_SHORT>(length);
    return fields.Reserve(index, static_cast<std::size_t>(length) + sizeof(ISC_SHORT));
}

template <typename T>
void Store(FieldSet& fields, int index, int type, const T& value)
{
    std::memcpy(Retype(fields, index, type, sizeof value), &value, sizeof value);
}

void StoreText(FieldSet& fields, int index, const QByteArray& text)
{
    if (text.size() > kMaxTextLength)
        throw DatabaseError(QString("Текст длиной %1 не помещается в поле базы данных").arg(text.size()));
    const auto length = static_cast<ISC_SHORT>(text.size());
    char* data = Retype(fields, index, SQL_VARYING, std::max<qsizetype>(text.size(), 1));
    std::memcpy(data, &length, sizeof length);
    std::ranges::copy(text, data + sizeof length);
}

ISC_TIMESTAMP ToTimestamp(const QDateTime& time)
{
    return {static_cast<ISC_DATE>(time.date().toJulianDay() - kJulianDayOfEpoch),
            static_cast<ISC_TIME>(time.time().msecsSinceStartOfDay()) * kTimeUnitsPerMs};
}

/// The column knows no zone; UTC is the one in which every clock reading exists.
QDateTime FromTimestamp(ISC_TIMESTAMP stamp)
{
    return QDateTime(QDate::fromJulianDay(stamp.timestamp_date + kJulianDayOfEpoch),
                     QTime::fromMSecsSinceStartOfDay(static_cast<int>(stamp.timestamp_time / kTimeUnitsPerMs)),
                     Qt::UTC);
}

void DropBlob(isc_blob_handle& blob)
{
    if (blob)
        isc_cancel_blob(StatusVector(), &blob);
}

ISC_QUAD WriteBlob(isc_db_handle& db, isc_tr_handle& transaction, const QByteArray& bytes)
{
    StatusVector status;
    isc_blob_handle blob = 0;
    const auto guard = qScopeGuard([&] { DropBlob(blob); });
    ISC_QUAD id{};
    isc_create_blob2(status, &db, &transaction, &blob, &id, 0, nullptr);
    status.Check();
    for (int done = 0; done < bytes.size(); done += kBlobSegment) {
        const int length = std::min(kBlobSegment, int(bytes.size()) - done);
        isc_put_segment(status, &blob, static_cast<unsigned short>(length), bytes.constData() + done);
        status.Check();
    }
    isc_close_blob(status, &blob);
    status.Check();
    return id;
}

QByteArray ReadBlob(isc_db_handle& db, isc_tr_handle& transaction, ISC_QUAD id)
{
    StatusVector status;
    isc_blob_handle blob = 0;
    const auto guard = qScopeGuard([&] { DropBlob(blob); });
    isc_open_blob2(status, &db, &transaction, &blob, &id, 0, nullptr);
    status.Check();
    QByteArray bytes;
    char segment[kBlobSegment];
    for (;;) {
        unsigned short length = 0;
        const ISC_STATUS result = isc_get_segment(status, &blob, &length, sizeof segment, segment);
        if (result == isc_segstr_eof)
            return bytes;
        if (result != isc_segment)
            status.Check();
        bytes.append(segment, length);
    }
}

SqlValue Scaled(qint64 number, const XSQLVAR& field)
{
    return field.sqlscale == 0 ? SqlValue(number)
                               : SqlValue(static_cast<double>(number) / std::pow(10, -field.sqlscale));
}

QString PaddedText(const XSQLVAR& field)
{
    int length = field.sqllen;
    while (length > 0 && field.sqldata[length - 1] == ' ')
        --length;
    return FromCp1251(QByteArray::fromRawData(field.sqldata, length));
}

SqlValue ReadField(isc_db_handle& db, isc_tr_handle& transaction, const XSQLVAR& field)
{
    if (*field.sqlind < 0)
        return {};
    switch (TypeOf(field)) {
    case SQL_BOOLEAN:
        return Load<FB_BOOLEAN>(field) != 0;
    case SQL_SHORT:
        return Scaled(Load<qint16>(field), field);
    case SQL_LONG:
        return Scaled(Load<qint32>(field), field);
    case SQL_INT64:
        return Scaled(Load<qint64>(field), field);
    case SQL_FLOAT:
        return static_cast<double>(Load<float>(field));
    case SQL_DOUBLE:
        return Load<double>(field);
    case SQL_TEXT:
        return PaddedText(field);
    case SQL_VARYING:
        return FromCp1251(QByteArray::fromRawData(field.sqldata + sizeof(ISC_SHORT), Load<ISC_SHORT>(field)));
    case SQL_TIMESTAMP:
        return FromTimestamp(Load<ISC_TIMESTAMP>(field));
    case SQL_TYPE_DATE:
        return FromTimestamp({Load<ISC_DATE>(field), 0});
    case SQL_TYPE_TIME:
        return FromTimestamp({0, Load<ISC_TIME>(field)});
    case SQL_BLOB:
        return ReadBlob(db, transaction, Load<ISC_QUAD>(field));
    default:
        throw DatabaseError(QString("Столбец %1 имеет неизвестный тип").arg(field.aliasname));
    }
}

/// An answer of isc_dsql_sql_info is a list of items: a tag, two bytes of length, the value.
constexpr int kInfoHeader = 3;

short InfoLength(const char* item)
{
    return static_cast<short>(isc_vax_integer(item + 1, 2));
}

int InfoNumber(const char* item)
{
    return isc_vax_integer(item + kInfoHeader, InfoLength(item));
}

QByteArray AskInfo(isc_stmt_handle& statement, char tag)
{
    StatusVector status;
    QByteArray answer(64, isc_info_end);
    isc_dsql_sql_info(status, &statement, 1, &tag, static_cast<short>(answer.size()), answer.data());
    status.Check();
    return answer;
}

/// Asks again with more room when the first guess was too small.
FieldSet Describe(isc_stmt_handle& statement, decltype(isc_dsql_describe) describe)
{
    for (int capacity = 16;;) {
        StatusVector status;
        FieldSet fields(capacity);
        describe(status, &statement, SQLDA_VERSION1, fields.Descriptor());
        status.Check();
        if (fields.Count() <= capacity)
            return fields;
        capacity = fields.Count();
    }
}

} // namespace

FieldSet::FieldSet(int capacity)
    : m_descriptor(XSQLDA_LENGTH(capacity)), m_values(static_cast<std::size_t>(capacity)), m_nulls(m_values.size())
{
    Descriptor()->version = SQLDA_VERSION1;
    Descriptor()->sqln = static_cast<ISC_SHORT>(capacity);
}

char* FieldSet::Reserve(int index, std::size_t size)
{
    const auto slot = static_cast<std::size_t>(index);
    m_values[slot].resize(size);
    m_nulls[slot] = 0;
    XSQLVAR& field = (*this)[index];
    field.sqlind = &m_nulls[slot];
    return field.sqldata = m_values[slot].data();
}

Statement::Handle::~Handle()
{
    if (value)
        isc_dsql_free_statement(StatusVector(), &value, DSQL_drop);
}

Statement::Statement(isc_db_handle& db, isc_tr_handle& transaction, const QString& sql) : m_db(db)
{
    StatusVector status;
    isc_dsql_allocate_statement(status, &db, &m_handle.value);
    status.Check();
    isc_dsql_prepare(status, &transaction, &m_handle.value, 0, ToCp1251(sql).constData(), SQL_DIALECT_V6, nullptr);
    status.Check();
    m_kind = InfoNumber(AskInfo(m_handle.value, isc_info_sql_stmt_type).constData());
    DescribeParameters();
    DescribeColumns();
}

void Statement::DescribeParameters()
{
    m_parameters = Describe(m_handle.value, isc_dsql_describe_bind);
    for (int i = 0; i < m_parameters.Count(); ++i)
        m_takesBlob.push_back(TypeOf(m_parameters[i]) == SQL_BLOB);
}

void Statement::DescribeColumns()
{
    m_columns = Describe(m_handle.value, isc_dsql_describe);
    for (int i = 0; i < m_columns.Count(); ++i) {
        XSQLVAR& field = m_columns[i];
        field.sqltype |= kNullableBit;
        m_columns.Reserve(i, static_cast<std::size_t>(field.sqllen) + sizeof(ISC_SHORT));
        m_names->Add({field.aliasname, static_cast<std::size_t>(field.aliasname_length)});
    }
}

bool Statement::ChangesSchema() const
{
    return m_kind == isc_info_sql_stmt_ddl || m_kind == isc_info_sql_stmt_set_generator;
}

void Statement::Bind(int index, const SqlValue& value, isc_tr_handle& transaction)
{
    if (value.IsNull()) {
        StoreText(m_parameters, index, {});
        *m_parameters[index].sqlind = -1;
    } else if (m_takesBlob[static_cast<std::size_t>(index)]) {
        Store(m_parameters, index, SQL_BLOB, WriteBlob(m_db, transaction, value.ToBytes()));
    } else if (const auto* number = std::get_if<qint64>(&value.Get())) {
        Store(m_parameters, index, SQL_INT64, *number);
    } else if (const auto* real = std::get_if<double>(&value.Get())) {
        Store(m_parameters, index, SQL_DOUBLE, *real);
    } else if (const auto* time = std::get_if<QDateTime>(&value.Get())) {
        Store(m_parameters, index, SQL_TIMESTAMP, ToTimestamp(*time));
    } else {
        StoreText(m_parameters, index, value.ToBytes());
    }
}

void Statement::Execute(isc_tr_handle& transaction, const SqlParams& params)
{
    if (std::ssize(params) != m_parameters.Count())
        throw DatabaseError(
            QString("Запросу нужно параметров: %1, передано: %2").arg(m_parameters.Count()).arg(params.size()));
    for (int i = 0; i < m_parameters.Count(); ++i)
        Bind(i, params[static_cast<std::size_t>(i)], transaction);

    const bool opensCursor = m_kind == isc_info_sql_stmt_select || m_kind == isc_info_sql_stmt_select_for_upd;
    const bool returnsOneRow = !opensCursor && m_columns.Count() > 0;
    StatusVector status;
    isc_dsql_execute2(status, &transaction, &m_handle.value, SQLDA_VERSION1,
                      params.empty() ? nullptr : m_parameters.Descriptor(),
                      returnsOneRow ? m_columns.Descriptor() : nullptr);
    status.Check();
    m_cursorOpen = opensCursor;
    m_singleRowReady = returnsOneRow;
}

std::optional<Row> Statement::Fetch(isc_tr_handle& transaction)
{
    if (std::exchange(m_singleRowReady, false))
        return ReadRow(transaction);
    StatusVector status;
    if (!m_cursorOpen || isc_dsql_fetch(status, &m_handle.value, SQLDA_VERSION1, m_columns.Descriptor()) == kNoMoreRows)
        return std::nullopt;
    status.Check();
    return ReadRow(transaction);
}

Row Statement::ReadRow(isc_tr_handle& transaction)
{
    std::vector<SqlValue> values;
    values.reserve(static_cast<std::size_t>(m_columns.Count()));
    for (int i = 0; i < m_columns.Count(); ++i)
        values.push_back(ReadField(m_db, transaction, m_columns[i]));
    return Row(m_names, std::move(values));
}

int Statement::Finish()
{
    if (std::exchange(m_cursorOpen, false)) {
        StatusVector status;
        isc_dsql_free_statement(status, &m_handle.value, DSQL_close);
        status.Check();
    }
    // Nobody asks for the count of inserted rows, and it would take another way to the server.
    const bool changesRows = m_kind == isc_info_sql_stmt_update || m_kind == isc_info_sql_stmt_delete;
    return changesRows ? ChangedRows() : 0;
}

int Statement::ChangedRows()
{
    const QByteArray answer = AskInfo(m_handle.value, isc_info_sql_records);
    int changed = 0;
    for (const char* item = answer.constData() + kInfoHeader; *item != isc_info_end;
         item += kInfoHeader + InfoLength(item)) {
        if (*item != isc_info_req_select_count)
            changed += InfoNumber(item);
    }
    return changed;
}
