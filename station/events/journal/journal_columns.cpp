#include "station/events/journal/journal_columns.h"

#include "station/database/connection.h"
#include "station/database/schema/tables.h"
#include "station/events/journal/insert_record.h"
#include "station/objects/storage/object_rows.h"

#include <map>
#include <span>

namespace {

using Element = CJournalElement;

struct Column {
    std::string_view name;
    /// The value in a new row. Without it the column stays empty.
    SqlValue (*write)(const Element&) = nullptr;
    void (*read)(Element&, const Row&, int column) = nullptr;
};

/// `Stored` is signed where the column is as narrow as the member: it holds the large values as negative ones.
template <auto member, typename Stored = qint64>
SqlValue Write(const Element& element)
{
    return static_cast<Stored>(element.*member);
}

/// NULL leaves the member as it is.
template <auto member>
void Read(Element& element, const Row& row, int column)
{
    auto& value = element.*member;
    value = static_cast<std::remove_reference_t<decltype(value)>>(row.Int64(column, value));
}

template <auto member, typename Stored = qint64>
constexpr Column Number(std::string_view name)
{
    return {name, Write<member, Stored>, Read<member>};
}

constexpr Column kColumns[] = {
    // Those of an acknowledgement come first.
    {"MESSAGE_ID", nullptr, Read<&Element::id>},
    {"MESS_LOG_EDITING_UTC"},
    {"QUIT_DATE", nullptr, [](Element& element, const Row& row, int at) { element.quitTime = row.DateTime(at); }},
    {"NOMER", [](const Element& element) -> SqlValue { return element.address.NOMER; },
     [](Element& element, const Row& row, int) { element.address = ValidAddressOfRow(row); }},
    {"RAZDEL", [](const Element& element) -> SqlValue { return element.address.RAZDEL; }},
    Number<&Element::quitReason>("QUIT_REASON"),
    Number<&Element::operatorNumber>("OPERID"),

    // The database dates a new row itself.
    {"DMESSAGE", nullptr, [](Element& element, const Row& row, int at) { element.time = row.DateTime(at); }},
    {"DMESSAGE_UTC", Write<&Element::timeUtc>,
     [](Element& element, const Row& row, int at) {
         element.timeUtc = row.IsNull(at) ? SystemTimeToTimeKey(element.LocalMessageDateTimeToUtc()) : row.Int64(at);
     }},
    {"M_TIME_DEV_UTC", Write<&Element::deviceTimeUtc>,
     [](Element& element, const Row& row, int at) { element.deviceTimeUtc = row.Int64(at, element.timeUtc); }},
    Number<&Element::deviceTimeWasNull>("M_TIME_DEV_WAS_NULL"),
    Number<&Element::deviceTimeWasOld>("M_TIME_DEV_WAS_OLD"),
    Number<&Element::fromReceiver>("CREATED_BY_IP_RECEIVER"),

    Number<&Element::code, qint16>("MESS_TYPE"),
    Number<&Element::kind>("NUA_TYPE"),
    Number<&Element::colorIndex>("COLOR"),
    {"MESS_COMMENT",
     [](const Element& element) {
         return element.comment.isEmpty() ? SqlValue() : SqlCut(element.comment, kMessCommentLength);
     },
     [](Element& element, const Row& row, int at) { element.comment = row.Text(at); }},
    Number<&Element::user>("USERID"),
    Number<&Element::dataWord>("DATAWORD"),
    Number<&Element::contactId, qint32>("TAGPOINTID32"),
    {"BISLEVEL_FORRD", [](const Element& element) -> SqlValue { return element.busSubAddress.has_value(); },
     [](Element& element, const Row& row, int at) {
         if (row.Bool(at))
             element.busSubAddress = 0;
     }},
    {"BYLEVEL__FORRD", [](const Element& element) -> SqlValue { return element.busSubAddress.value_or(0); },
     [](Element& element, const Row& row, int at) {
         if (element.busSubAddress)
             element.busSubAddress = static_cast<quint8>(row.Int64(at));
     }},
    Number<&Element::teamNumber, qint16>("GBR_NUM_ZN"),
    Number<&Element::wasArmed>("F_18_ZORVANEDNOW"),

    Number<&Element::channelPri>("CANAL_NUMBER"),
    Number<&Element::channelPer>("CANALNUMBER_PER"),
    Number<&Element::gsmLevel>("GSM_SIG_LVL"),
    {"POWER_LEVEL", [](const Element& element) -> SqlValue { return element.LevelText(); },
     [](Element& element, const Row& row, int at) { element.SetLevel(row.Text(at)); }},
    Number<&Element::realNumber, qint32>("GR_ID__REAL_NOMER"),
    Number<&Element::region, qint32>("GR_ID__REGION____"),
    Number<&Element::regionGroup, qint32>("GR_ID__REGGROUPID"),
    {"NEW_COD_X77_MESS", [](const Element& element) -> SqlValue { return element.newCoding ? kNewCodingMark : 0; },
     Read<&Element::newCoding>},
};

QString ListOf(std::span<const Column> columns)
{
    QStringList names;
    for (const Column& column : columns)
        names << QString::fromLatin1(column.name.data(), static_cast<int>(column.name.size()));
    return names.join(',');
}

/// The position of a column, found by the compiler.
consteval int operator""_column(const char* name, std::size_t length)
{
    int position = 0;
    while (kColumns[position].name != std::string_view(name, length))
        ++position;
    return position;
}

} // namespace

QString JournalColumnList()
{
    return ListOf(kColumns);
}

QString QuitColumnList()
{
    return ListOf(std::span(kColumns).first("OPERID"_column + 1));
}

CJournalElement ReadJournalElement(const Row& row)
{
    CJournalElement element;
    int position = 0;
    for (const Column& column : kColumns) {
        if (column.read)
            column.read(element, row, position);
        ++position;
    }
    return element;
}

Acknowledgement ReadQuitFieldsFromRecordset(const Row& row)
{
    return {.id = row.Int64("MESSAGE_ID"_column),
            .address = ValidAddressOfRow(row),
            .time = row.DateTime("QUIT_DATE"_column),
            .reason = static_cast<quint8>(row.Int64("QUIT_REASON"_column)),
            .operatorNumber = static_cast<quint8>(row.Int64("OPERID"_column))};
}

TimeKey AcknowledgementStampOf(const Row& row)
{
    return row.Int64("MESS_LOG_EDITING_UTC"_column);
}

qint64 JournalInsert::InsertIntoMessLog(Database& db) const
{
    std::map<std::string_view, SqlValue> values = {{"FIREMON_IS_FOR", fireMark.bIsFor},
                                                   {"FIREMON_IS_SENT", false},
                                                   {"FIREMON_STATUS", fireMark.Status},
                                                   {"FIREMON_ALARM", fireMark.Alarm},
                                                   {"TYPEFOR_CLIENTFILTER", filterKind}};
    for (const Column& column : kColumns) {
        if (column.write)
            values[column.name] = column.write(*this);
    }
    SqlParams inputs;
    for (const ColumnDefinition& input : JournalWrittenColumns())
        inputs.push_back(std::move(values[input.name]));
    static const QString sql =
        QString("select MESSAGE_ID_RETURNNEW from pr_INS_INTO_MESSLOG_GET_ID (%1)").arg(SqlPlaceholders(inputs.size()));
    return db.QueryInt(sql, inputs);
}
