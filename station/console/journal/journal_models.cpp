#include "station/console/journal/journal_models.h"

#include "station/console/journal/journal_cells.h"
#include "station/database/station_state.h"
#include "station/events/commands/journal_commands.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"

#include <QCursor>

namespace {

using ColumnInfo = NewestFirstModel::ColumnInfo;

constexpr ColumnInfo kFullColumns[] = {
    {40, "Дата", "28.08.28"},
    {40, "Время", "20:00:00"},
    {30, "Объект", "4000 / 15"},
    {30, "Район (смещение)", "00000"},
    {250, "Сообщение", "Тревога в зоне 16 (вх), пользователь 10"},
    {20, "Оператор"},
    {30, "Уровень"},
    {40, "Время квитирования", "20:00:00 (прин)"},
    {20, "Пр.канал"},
    {20, "Пер.канал"},
    {30, "Физ.номер"},
    {30, "ID группы района"},
    {40, "ID сообщения", "10000000"},
};

constexpr ColumnInfo kBriefColumns[] = {
    {40, "Дата"},
    {40, "Время"},
    {30, "Объект"},
    {30, "Район (смещение)"},
    {250, "Тревоги по объекту"},
    {20, ""},
    {30, ""},
    {40, ""},
    {20, ""},
    {20, ""},
    {30, "Физ.номер"},
    {30, "ID группы района"},
    {40, ""},
};

static_assert(std::size(kFullColumns) == kJournalId + 1 && std::size(kBriefColumns) == std::size(kFullColumns));

} // namespace

JournalGridModel::JournalGridModel(JournalRowSource& rows, const StationState& state, const ReferenceData& data,
                                   Detail detail, QObject* parent)
    : NewestFirstModel(detail == Detail::Full ? kFullColumns : kBriefColumns, rows.Count(), parent), m_rows(rows),
      m_state(state), m_data(data), m_detail(detail)
{
    connect(&rows, &JournalRowSource::RowsAdded, this, [this](int added, int dropped) {
        AddRowsAtTop(added);
        SetRowCount(rowCount() - dropped);
    });
    connect(&rows, &JournalRowSource::RowsChanged, this, [this] { RepaintRows(); });
    connect(&rows, &JournalRowSource::RowsReset, this, [this] { ResetRows(m_rows.Count()); });
    connect(&rows, &JournalRowSource::ObjectFilterSwitched, this, [this](bool on) { FollowObjectFilter(on); });
}

QVariant JournalGridModel::data(const QModelIndex& index, int role) const
{
    const bool isCellRole = role == Qt::DisplayRole || role == Qt::BackgroundRole || role == Qt::ForegroundRole;
    const auto row = isCellRole && m_state.m_bDataLoaded ? itemAtRow(index) : std::nullopt;
    if (!row)
        return {};

    const auto column = static_cast<JournalColumn>(index.column());
    const JournalCell cell = m_detail == Detail::Full
                                 ? MakeJournalCell(m_data, m_state.m_settings, *row, column, m_rows.Filter().objectOn)
                                 : MakeBottomCell(m_data, m_state.m_settings, *row, column);
    if (role == Qt::DisplayRole)
        return cell.text;
    const QColor& color = role == Qt::BackgroundRole ? cell.background : cell.foreground;
    return color.isValid() ? QVariant(color) : QVariant();
}

std::optional<CJournalElement> JournalGridModel::itemAtRow(const QModelIndex& index) const
{
    return index.isValid() ? m_rows.ElementAtRow(index.row()) : std::nullopt;
}

void JournalGridModel::SwitchObjectFilter(const QModelIndex& index)
{
    const auto row = itemAtRow(index);
    const s_GridObjectFilter filter = m_rows.Filter();
    if (row && index.column() != kJournalObject)
        return;
    if (row && !filter.objectOn) {
        emit ObjectSelected(row->address);
        m_rows.SetFilterObject(row->address, true);
    } else {
        m_rows.SetFilterObject(filter.address, false);
    }
}

QPoint JournalGridModel::MenuPoint(const QModelIndex& index) const
{
    const QRect cell = view()->cellScreenRect(index.siblingAtColumn(kJournalObject));
    return cell.isEmpty() ? QCursor::pos() : cell.bottomRight();
}

CWatcherGridModel::CWatcherGridModel(MessageProcessor& processor, QObject* parent)
    : JournalGridModel(processor.Context().journal.Rows(), processor.Context().state, processor.Context().data,
                       Detail::Full, parent),
      m_processor(processor)
{
    connect(&processor.Context().journal, &Journal::CursorWanted, this, &CWatcherGridModel::ShowRow);
}

void CWatcherGridModel::setupColumns()
{
    JournalGridModel::setupColumns();
    connect(&view()->Stillness(), &StillRows::Released, this, [this] {
        if (const auto id = std::exchange(m_wantedId, std::nullopt))
            ShowRow(*id);
    });
}

void CWatcherGridModel::itemActivated(const QModelIndex& index, ActivationReason reason)
{
    if (reason == ActivationReason::LeftDoubleClick)
        return SwitchObjectFilter(index);
    // A copy, because whoever hears the signals may load or drop rows.
    const auto pressed = itemAtRow(index);
    if (!pressed) {
        // Beside the rows a double click ends the filter, and its second press must not hit a lamp.
        if (reason == ActivationReason::LeftPress && rowCount() == 0)
            emit PressedWithoutAcknowledging();
        return;
    }

    const CJournalElement& row = *pressed;
    const bool onObject = index.column() == kJournalObject;
    const QPoint menuPoint = MenuPoint(index);
    switch (reason) {
    case ActivationReason::LeftPress:
        emit ObjectSelected(row.address);
        if (!onObject || !AcknowledgeRow(m_processor, row))
            emit PressedWithoutAcknowledging();
        break;
    case ActivationReason::RightPress:
        emit ObjectSelected(row.address);
        if (onObject)
            emit ObjectMenuRequested(row.address, menuPoint);
        break;
    case ActivationReason::RightDoubleClick:
        emit ObjectSelected(row.address);
        if (m_data.m_Objects.m_a_ConditionsNP_contains(row.address))
            emit SchemeRequested(row.address);
        break;
    case ActivationReason::MiddlePress:
        if (onObject)
            emit SearchRequested(row.address);
        break;
    case ActivationReason::BothButtons:
        if (onObject)
            emit LoaderRequested(row.address);
        break;
    default:
        break;
    }
}

void CWatcherGridModel::ShowRow(qint64 id)
{
    const auto row = m_processor.Context().journal.Rows().FindRowById(id);
    if (!row || !view())
        return;
    if (view()->Stillness().AreHeld()) {
        m_wantedId = id;
        return;
    }
    // The new alarm must be on the screen, and with it as much as possible of what followed it.
    view()->Stillness().ScrollTo(std::max(0, *row - std::max(0, view()->visibleRowCount() - 2)));
    view()->setCurrentCell(*row, kJournalMessage);
}

CWatcherBottomModel::CWatcherBottomModel(MessageProcessor& processor, QObject* parent)
    : JournalGridModel(processor.Context().journal.BottomRows(), processor.Context().state, processor.Context().data,
                       Detail::Brief, parent),
      m_processor(processor)
{
}

void CWatcherBottomModel::itemActivated(const QModelIndex& index, ActivationReason reason)
{
    const auto row = itemAtRow(index);
    const auto address = row ? std::optional(row->address) : std::nullopt;
    if (reason == ActivationReason::LeftDoubleClick)
        return SwitchMainFilter(address);
    if (!address || (reason != ActivationReason::LeftPress && reason != ActivationReason::RightPress))
        return;

    const QPoint menuPoint = MenuPoint(index);
    emit ObjectSelected(*address);
    if (reason == ActivationReason::RightPress)
        emit ObjectMenuRequested(*address, menuPoint);
}

void CWatcherBottomModel::SwitchMainFilter(std::optional<s_ObjAddr> address)
{
    if (!m_state.m_db.IsOpen())
        return;
    Journal& journal = m_processor.Context().journal;
    const s_GridObjectFilter filter = journal.Rows().Filter();
    const bool on = address && !(filter.objectOn && filter.address == *address);
    journal.Rows().SetFilterObject(address.value_or(filter.address), on);
    if (address)
        emit ObjectSelected(*address);
    journal.safe_LoadNewWatcherMessagesFromBase();
}

CSavedLogGridModel::CSavedLogGridModel(JournalRowSource& rows, const StationState& state, const ReferenceData& data,
                                       QObject* parent)
    : JournalGridModel(rows, state, data, Detail::Full, parent)
{
}

void CSavedLogGridModel::itemActivated(const QModelIndex& index, ActivationReason reason)
{
    if (reason == ActivationReason::LeftDoubleClick)
        SwitchObjectFilter(index);
}
