#include "station/core/told_once.h"

namespace {

constexpr int kMostKnown = 10000;
constexpr int kMostNamed = 10;

} // namespace

void ToldOnce::Note(const QString& name)
{
    if (m_known.size() >= kMostKnown || m_known.contains(name))
        return;
    m_known.insert(name);
    m_waiting << name;
}

QString ToldOnce::TakeNew()
{
    if (m_waiting.isEmpty() || !m_pause.IsExpired())
        return {};
    QString names = m_waiting.mid(0, kMostNamed).join(", ");
    if (const int others = m_waiting.size() - kMostNamed; others > 0)
        names += QString(" и ещё %1").arg(others);
    // Whoever had no place in the notice gets one when he comes again.
    for (const QString& name : m_waiting.mid(kMostNamed))
        m_known.remove(name);
    m_waiting.clear();
    m_pause.Start(std::min<std::chrono::milliseconds>(1min * m_known.size(), m_longestPause));
    if (m_known.size() >= kMostKnown)
        m_known.clear();
    return names;
}

void ToldOnce::Forget(const QString& name)
{
    if (!m_waiting.contains(name))
        m_known.remove(name);
}
