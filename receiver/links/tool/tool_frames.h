#pragma once

// The programming tool's link: each message is a JSON object between two NUL bytes, with its type in the member "_".

#include <QVariantMap>

struct s_tool_frame {
    /// How many bytes to drop: the garbage, and the frame behind it if that is complete.
    qsizetype consumed = 0;
    /// Empty unless there was a complete frame with valid JSON.
    QVariantMap message;
};

/// `searched` is how many bytes an earlier call has looked through without finding the end of this frame.
s_tool_frame ExtractToolFrame(const QByteArray& input, int searched = 0);
QByteArray MakeToolFrame(const QVariantMap& message);
