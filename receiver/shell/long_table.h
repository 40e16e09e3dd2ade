#pragma once

#include "common/threads/tick_timer.h"

#include <QTableView>
#include <QTimer>

/// A table in which typing finds the next row whose cell in the current column begins with the typed text. Qt's own
/// search would read every row at once, a million of them in several seconds, on the thread that hands the alarms over.
class LongTable : public QTableView {
public:
    LongTable();

    void keyboardSearch(const QString& typed) override;
    /// Also gives up a search, since the rows are no longer where they were.
    void reset() override;

private:
    /// Reads some rows and leaves the rest for the next turn of the event loop.
    void SearchOn();

    QString m_text;
    s_TickTimer m_keyPause;
    QTimer m_nextTurn;
    int m_column = 0;
    int m_row = 0;      ///< The next to be read.
    int m_rowsLeft = 0; ///< The search goes once round the table.
};
