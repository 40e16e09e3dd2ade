#include "station/devices/modems/at_exchange.h"

#include "common/text/cp1251.h"
#include "common/text/format_text.h"
#include "common/threads/tick_timer.h"
#include "station/devices/modems/modem_link_state.h"

#include <QRegularExpression>

namespace {

using Outcome = ModemAnswer::Outcome;

constexpr auto kShortestTimeout = 30ms;
constexpr std::size_t kMaxLineLength = 1024 * 1024;
constexpr int kMaxErrorLength = 255;

/// Cuts what the modem sends into lines that are not empty.
class LineCutter {
public:
    explicit LineCutter(QByteArray prompt) : m_prompt(std::move(prompt)) {}

    QByteArrayList Cut(QByteArray bytes)
    {
        QByteArrayList lines;
        const QByteArrayList pieces = bytes.replace('\n', '\r').split('\r');
        for (int i = 0; i < pieces.size(); ++i) {
            m_unfinished.Append(pieces[i]);
            const bool ended = i + 1 < pieces.size() || IsAtPrompt();
            if (ended && !m_unfinished.IsEmpty())
                lines << m_unfinished.Take();
        }
        return lines;
    }

private:
    bool IsAtPrompt() const { return !m_prompt.isEmpty() && m_unfinished.Peek(m_prompt.size()) == m_prompt; }

    QByteArray m_prompt;
    s_bounded_bytes m_unfinished{kMaxLineLength};
};

/// Not a regular expression: a flood of plus signs would keep one busy for minutes.
bool IsErrorLine(const QByteArray& line)
{
    const int plus = line.indexOf('+');
    return plus >= 0 && line.indexOf("ERROR:", plus) >= 0;
}

std::optional<QByteArrayList> Captures(const char* pattern, const QByteArray& line)
{
    const auto match = QRegularExpression(pattern).match(FromCp1251(line));
    if (!match.hasMatch())
        return std::nullopt;
    QByteArrayList groups;
    for (int group = 1; group <= match.lastCapturedIndex(); ++group)
        groups << ToCp1251(match.captured(group));
    return groups;
}

class Exchange {
public:
    Exchange(s_ModemLinkState& link, const std::atomic<bool>& quit, const s_modem_command& command)
        : m_link(link), m_quit(quit), m_command(command), m_cutter(command.prompt)
    {
    }

    ModemAnswer Run()
    {
        if (IsInterrupted())
            return {Outcome::Interrupted};
        m_link.fromModem.Clear();
        m_link.toModem.Push(QByteArray(m_command.text).replace('\0', "") + (m_command.sendAsIs ? "" : "\r"));
        const Outcome outcome = AwaitAnswer();
        return {outcome, m_groups, m_errorLine};
    }

private:
    bool IsComplete() const { return m_groups.size() == m_command.patterns.size(); }

    Outcome AwaitAnswer()
    {
        const auto start = platform::MonotonicNow();
        const s_TickTimer timer(std::max(m_command.timeout, kShortestTimeout));
        while (!IsComplete()) {
            // Asked before reading: an answer that came in time counts even if this thread was held up.
            const bool late = timer.IsExpired();
            for (const QByteArray& line : m_cutter.Cut(m_link.fromModem.Take())) {
                if (const auto outcome = Offer(line))
                    return *outcome;
            }
            if (IsInterrupted())
                return Outcome::Interrupted;
            if (late)
                return TimedOut(platform::MonotonicNow() - start);
            m_link.exchangeWakeup.WaitFor(timer.TimeToExpiry());
        }
        return Outcome::Complete;
    }

    /// Gives the line to the first pattern that still waits. An outcome ends the exchange.
    std::optional<Outcome> Offer(const QByteArray& line)
    {
        if (IsErrorLine(line)) {
            m_errorLine = line.left(kMaxErrorLength);
            m_link.SetError(FromCp1251(m_errorLine));
            return Outcome::ErrorLine;
        }
        if (m_command.endsOnError && line.trimmed() == "ERROR")
            return Outcome::Refused;
        if (auto groups = Captures(m_command.patterns[m_groups.size()], line))
            m_groups.push_back(std::move(*groups));
        return IsComplete() ? std::optional(Outcome::Complete) : std::nullopt;
    }

    bool IsInterrupted() const
    {
        if (!m_quit && !m_link.closeportonce && m_link.allow)
            return false;
        if (m_quit)
            m_link.Log("isInterruptionRequested()");
        m_link.Log("if(!bResult)");
        return true;
    }

    Outcome TimedOut(std::chrono::milliseconds passed) const
    {
        m_link.Log(FormatText("timeout, val=%u ms, passed=%u ms", m_command.timeout.count(), passed.count()));
        if (m_command.reportsTimeout)
            m_link.SetError(FormatText("timeout==%u ms", m_command.timeout.count()));
        return Outcome::Timeout;
    }

    s_ModemLinkState& m_link;
    const std::atomic<bool>& m_quit;
    const s_modem_command& m_command;
    LineCutter m_cutter;
    std::vector<QByteArrayList> m_groups;
    QByteArray m_errorLine;
};

} // namespace

QByteArray ModemAnswer::Group(std::size_t pattern, int group) const
{
    return pattern < groups.size() ? groups[pattern].value(group) : QByteArray();
}

ModemAnswer ExchangeCommands(s_ModemLinkState& link, const std::atomic<bool>& quit, const s_modem_command& command)
{
    return Exchange(link, quit, command).Run();
}
