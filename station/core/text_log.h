#pragma once

#include "common/threads/locked_queue.h"

#include <QByteArray>
#include <QString>

#include <mutex>

class QIODevice;

/// The common log: the modem's threads and the notifier add lines, the log window shows them. The oldest line gives
/// way. A thread that has a finished line of its own pushes it directly.
class s_TimedLogLines : public s_LockedQueue<QString> {
public:
    static constexpr std::size_t kMaxLines = 2000;

    s_TimedLogLines() : s_LockedQueue(kMaxLines) {}

    /// One line of the local time, the producer's name, the text and the bytes, with what is unprintable escaped.
    void AddFormatted(const QString& text, const QByteArray& bytes, const QString& producer = {});
};

/// The last 4096 characters of a trace, which worker threads write and one window shows.
class s_SafeWindowText {
public:
    static constexpr int kMaxLength = 4096;

    /// Adds a numbered entry. A block that is empty or starts with a zero byte is ignored.
    void Append(const QByteArray& bytes);
    void AppendText(const QString& text);
    void Clear();
    QString Text() const;

private:
    mutable std::mutex m_mutex;
    QString m_text;
};

/// Passes what a serial port or a mail socket sends and receives to a trace file or a window text.
class s_TextLog {
public:
    /// Not owned; null for none.
    void SetSink(s_SafeWindowText* sink) { m_sink = sink; }
    /// With `direct` the bytes go to `file`, if there is one, and not to the window.
    void Write(const QByteArray& bytes, bool direct = false, QIODevice* file = nullptr) const;

private:
    s_SafeWindowText* m_sink = nullptr;
};
