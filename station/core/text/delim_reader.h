#pragma once

#include <QString>

/// Reads a table text: its column count, then the cells, every field ended by the delimiter ("3|a|b|c|").
class s_DelimReader {
public:
    explicit s_DelimReader(QString text, QChar delimiter = '|');

    /// Reads the column count, capped at `maxColumns`, and moves to the first cell.
    /// False unless the count is positive and the cells fill whole rows.
    bool ReadInt(int maxColumns);
    /// The current field; the position does not move.
    QString ReadText(int maxLength) const;
    /// False when no field follows.
    bool NextField();

    int Columns() const { return m_columns; }
    int Rows() const { return m_rows; }

private:
    QString m_text;
    QChar m_delimiter;
    int m_position = 0;
    int m_columns = 0;
    int m_rows = 0;
};
