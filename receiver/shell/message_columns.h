#pragma once

#include <QColor>
#include <QVariant>

#include <vector>

struct s_received_message_item;

/// One column of the table of received messages.
struct s_message_column {
    /// Which of a message's marks this column shows in colour.
    enum class Shows { Nothing, Repeat, Lateness };

    QString title;
    QString toolTip;
    int width;
    QVariant (*content)(const s_received_message_item&);
    Shows shows = Shows::Nothing;
    bool extra = false; ///< For tracing faults; hidden until the operator asks.
};

const std::vector<s_message_column>& MessageTableColumns();

/// Invalid for a cell without a colour. A `pending` message has not been handed to anyone yet.
QColor MessageCellColour(const s_received_message_item& message, const s_message_column& column, bool pending);

/// The message's own entry in its packet; empty for the formats that have none.
QByteArray RawEntryOf(const s_received_message_item& message);
QString UpperHex(const QByteArray& bytes, char separator = '\0');
