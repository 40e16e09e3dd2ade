#include "station/core/text_log.h"

#include "common/text/cp1251.h"
#include "platform/time/clock.h"
#include "station/core/text/hex_text.h"

#include <QIODevice>

#include <atomic>

namespace {

QString Escaped(const QByteArray& bytes)
{
    constexpr quint8 kFirstCyrillicLetter = 0xC0;
    QByteArray text;
    for (const char byte : bytes) {
        const auto code = static_cast<quint8>(byte);
        if ((code >= ' ' && code <= '~') || code >= kFirstCyrillicLetter)
            text += byte;
        else if (code >= '\a' && code <= '\r')
            text.append('\\').append("abtnvfr"[code - '\a']);
        else
            text += "\\x" + TwoDigitCodeText(code).toLatin1();
    }
    return FromCp1251(text);
}

/// One series for all traces, so that the entries of two windows can be put in order.
quint32 NextEntryNumber()
{
    static std::atomic<quint32> next = 0;
    return next++;
}

} // namespace

void s_TimedLogLines::AddFormatted(const QString& text, const QByteArray& bytes, const QString& producer)
{
    Push(platform::LocalNow().time().toString("HH:mm:ss.zzz ") + producer + Escaped(ToCp1251(text) + bytes));
}

void s_SafeWindowText::Append(const QByteArray& bytes)
{
    AppendText(FromCp1251(bytes));
}

void s_SafeWindowText::AppendText(const QString& text)
{
    if (text.isEmpty() || text.front().isNull())
        return;
    const std::scoped_lock lock(m_mutex);
    m_text += QString("\r\n<#%1>\r\n").arg(NextEntryNumber()) + text.left(kMaxLength);
    m_text = m_text.right(kMaxLength);
}

void s_SafeWindowText::Clear()
{
    const std::scoped_lock lock(m_mutex);
    m_text.clear();
}

QString s_SafeWindowText::Text() const
{
    const std::scoped_lock lock(m_mutex);
    return m_text;
}

void s_TextLog::Write(const QByteArray& bytes, bool direct, QIODevice* file) const
{
    if (direct && file)
        file->write(bytes);
    else if (!direct && m_sink)
        m_sink->Append(bytes);
}
