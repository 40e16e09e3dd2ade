#include "receiver/shell/messages_model.h"

#include "receiver/engine/receiver_engine.h"
#include "receiver/shell/controls.h"
#include "receiver/shell/message_columns.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QTableView>

CLoaderDlgMessModel::CLoaderDlgMessModel(QTableView& view, const ReceiverEngine& engine)
    : QAbstractTableModel(&view), m_view(view), m_engine(engine)
{
    view.setModel(this);
    SetUpTable(view);
    for (int column = 0; const s_message_column& description : MessageTableColumns())
        SetColumnWidth(view, column++, description.width);
    ApplyExtraColumns();

    view.setContextMenuPolicy(Qt::CustomContextMenu);
    connect(&view, &QWidget::customContextMenuRequested, this, &CLoaderDlgMessModel::OfferToCopy);
    connect(&engine, &ReceiverEngine::MessagesChanged, this, [this] {
        if (!m_engine.Messages().IsPaused())
            ResetModel();
    });
}

int CLoaderDlgMessModel::rowCount(const QModelIndex&) const
{
    return std::max(1, m_engine.Messages().Shown().RowCount());
}

int CLoaderDlgMessModel::columnCount(const QModelIndex&) const
{
    return static_cast<int>(MessageTableColumns().size());
}

QVariant CLoaderDlgMessModel::data(const QModelIndex& index, int role) const
{
    const s_received_message_item* message = m_engine.Messages().Shown().ItemAtRow(index.row());
    if (!message)
        return {};

    const s_message_column& column = MessageTableColumns()[index.column()];
    if (role == Qt::DisplayRole)
        return column.content(*message);
    if (role == Qt::BackgroundRole) {
        const QColor colour = MessageCellColour(*message, column, m_engine.IsPending(message->m_messageNumber));
        return colour.isValid() ? colour : QVariant();
    }
    return {};
}

QVariant CLoaderDlgMessModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section < 0 || section >= columnCount())
        return {};
    const s_message_column& column = MessageTableColumns()[section];
    if (role == Qt::DisplayRole)
        return column.title;
    return role == Qt::ToolTipRole ? column.toolTip : QVariant();
}

void CLoaderDlgMessModel::ResetModel()
{
    beginResetModel();
    endResetModel();
}

void CLoaderDlgMessModel::ToggleExtraColumns()
{
    m_showExtraColumns = !m_showExtraColumns;
    ApplyExtraColumns();
}

bool CLoaderDlgMessModel::IsTopRowVisible() const
{
    return m_view.rowViewportPosition(0) >= 0;
}

void CLoaderDlgMessModel::ScrollToTop()
{
    m_view.scrollTo(index(0, 0), QAbstractItemView::PositionAtTop);
}

void CLoaderDlgMessModel::ApplyExtraColumns()
{
    for (int column = 0; const s_message_column& description : MessageTableColumns())
        m_view.setColumnHidden(column++, description.extra && !m_showExtraColumns);
}

void CLoaderDlgMessModel::OfferToCopy(const QPoint& position)
{
    const QModelIndex cell = m_view.indexAt(position);
    if (!cell.isValid())
        return;
    // The texts are taken now: while the menu is open, new messages move the rows.
    const s_received_message_item* shown = m_engine.Messages().Shown().ItemAtRow(cell.row());
    const s_received_message_item message = shown ? *shown : s_received_message_item();

    QMenu menu(&m_view);
    const auto offer = [&menu](const QString& title, const QString& text) {
        menu.addAction(title, [text] { QApplication::clipboard()->setText(text); });
    };
    menu.addSeparator();
    offer("Скопировать исходный пакет 11223344...", UpperHex(message.m_packet));
    offer("Скопировать исходный пакет 11 22 33 44 ...", UpperHex(message.m_packet, ' '));
    offer("Скопировать отладочную информацию", UpperHex(RawEntryOf(message)));
    menu.addSeparator();
    menu.addAction("Отмена");
    menu.exec(m_view.viewport()->mapToGlobal(position));
}
