#include "station/console/loader/loader_model.h"

namespace {

constexpr QRgb kRepeatColor = 0xE1FFF0;
constexpr QRgb kFilteredObjectColor = 0xFAE6A0;
constexpr int kRowNumberDigits = 6;

constexpr NewestFirstModel::ColumnInfo kColumns[] = {
    {50, "Время", "20:00:00 (28.08.2028)"},
    {50, "Объект", "16000 / 16"},
    {10, "(спутниковое время)", "onl 28.08.28 20:00:00"},
    {20, "Сообщение", "[000000] Восстановление зоны"},
    {20, "Пользователь"},
    {100, "Зоны (или данные)"},
    {10, "П", "П15"},
    {10, "Р", "Р15"},
    {20, "Пр.канал"},
    {20, "Пер.канал"},
};

constexpr QString LoaderLine::*kTexts[] = {
    &LoaderLine::arrivalTime,    &LoaderLine::object,          &LoaderLine::deviceTime, &LoaderLine::message,
    &LoaderLine::user,           &LoaderLine::zonesOrData,     &LoaderLine::routeCode,  &LoaderLine::routeAddress,
    &LoaderLine::primaryChannel, &LoaderLine::transmitChannel,
};

} // namespace

CLoaderGridModel::CLoaderGridModel(CLoaderGridArray& lines, DoubleClick onDoubleClick)
    : NewestFirstModel(kColumns, lines.Count(), nullptr), m_lines(lines), m_onDoubleClick(std::move(onDoubleClick))
{
}

QVariant CLoaderGridModel::data(const QModelIndex& index, int role) const
{
    const LoaderLine* line = itemAtRow(index);
    if (!line)
        return {};
    const int column = index.column();
    if (role == Qt::DisplayRole && column == kMessage)
        return QString(QString("[%1] ").arg(index.row(), kRowNumberDigits, 10, QChar('0')) + line->message);
    if (role == Qt::DisplayRole)
        return line->*kTexts[column];
    if (role == Qt::BackgroundRole && column == kTime && line->repeat)
        return QColor(kRepeatColor);
    if (role == Qt::BackgroundRole && column == kObject && m_lines.Filter().objectOn)
        return QColor(kFilteredObjectColor);
    if (role == Qt::ForegroundRole && column == kFirstLevel)
        return QColor(Qt::blue);
    return {};
}

void CLoaderGridModel::itemActivated(const QModelIndex& index, ActivationReason reason)
{
    if (reason == ActivationReason::LeftDoubleClick && itemAtRow(index))
        m_onDoubleClick(index);
}

void CLoaderGridModel::ShowNewLines()
{
    AddRowsAtTop(m_lines.TakeNewCount());
    SetRowCount(m_lines.Count());
    RepaintRows();
}

void CLoaderGridModel::SetFilter(const LoaderFilter& filter)
{
    if (filter == m_lines.Filter())
        return;
    const bool objectFilterSwitched =
        filter.objectOn != m_lines.Filter().objectOn || (filter.objectOn && filter.address != m_lines.Filter().address);
    m_lines.SetFilter(filter);
    ResetRows(m_lines.Count());
    if (objectFilterSwitched)
        FollowObjectFilter(filter.objectOn);
    view()->setCurrentRow(view()->topRow());
}
