#include "receiver/shell/long_table.h"

#include <QApplication>

namespace {

constexpr auto kTimePerTurn = 10ms;

} // namespace

LongTable::LongTable()
{
    m_nextTurn.setSingleShot(true);
    m_nextTurn.callOnTimeout(this, [this] { SearchOn(); });
}

void LongTable::keyboardSearch(const QString& typed)
{
    const QModelIndex current = currentIndex();
    if (!current.isValid())
        return;
    const bool isContinued = !m_keyPause.IsExpired();
    m_keyPause.Start(std::chrono::milliseconds(QApplication::keyboardInputInterval()));
    m_text = isContinued ? m_text + typed : typed;
    m_column = current.column();
    m_row = current.row() + (isContinued ? 0 : 1);
    m_rowsLeft = model()->rowCount();
    m_nextTurn.start(0);
}

void LongTable::reset()
{
    m_nextTurn.stop();
    QTableView::reset();
}

void LongTable::SearchOn()
{
    const s_TickTimer turn(kTimePerTurn);
    for (; m_rowsLeft > 0 && !turn.IsExpired(); --m_rowsLeft) {
        const QModelIndex cell = model()->index(m_row++ % model()->rowCount(), m_column);
        if (cell.data().toString().startsWith(m_text, Qt::CaseInsensitive))
            return setCurrentIndex(cell);
    }
    if (m_rowsLeft > 0)
        m_nextTurn.start(0);
}
