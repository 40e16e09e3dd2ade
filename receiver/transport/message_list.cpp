#include "receiver/transport/message_list.h"

#include "common/device_codes.h"

#include <algorithm>

namespace {

bool Matches(std::optional<quint64> required, quint64 value)
{
    return !required || *required == value;
}

} // namespace

bool s_message_criteria::Passes(const s_received_message_item& message) const
{
    if (m_showAll)
        return true;
    const AlarmAttributes& atr = message.m_record.CONT.atr;
    if (!m_showRepeats && message.HasFlag(e_flag_repeat))
        return false;
    if (!m_showPeriodics && DeviceCodeOf(atr.kyrMesCod).Has(kPeriodic))
        return false;

    const s_object_address& address = atr.uniqnum.address;
    return Matches(m_number, address.n) && Matches(m_district, address.d) && Matches(m_group, address.gr) &&
           Matches(m_identity, atr.uniqnum.IMEIorMAC) && Matches(m_partition, address.p);
}

void s_loader_items_list::Append(s_received_message_item message, std::size_t maxCount)
{
    if (m_criteria.Passes(message))
        m_index.push_back(m_frontPosition + m_list.size());
    m_list.push_back(std::move(message));
    TrimTo(maxCount);
}

void s_loader_items_list::TrimTo(std::size_t maxCount)
{
    for (; m_list.size() > maxCount; ++m_frontPosition) {
        m_list.pop_front();
        if (!m_index.empty() && m_index.front() == m_frontPosition)
            m_index.pop_front();
    }
}

bool s_loader_items_list::SetCriteria(const s_message_criteria& criteria)
{
    if (criteria == m_criteria)
        return false;

    m_criteria = criteria;
    m_index.clear();
    quint64 position = m_frontPosition;
    for (const auto& message : m_list) {
        if (m_criteria.Passes(message))
            m_index.push_back(position);
        ++position;
    }
    return true;
}

const s_received_message_item* s_loader_items_list::ItemAtRow(int row) const
{
    if (row < 0 || row >= RowCount())
        return nullptr;
    return &m_list[m_index.rbegin()[row] - m_frontPosition];
}

void s_loader_items_store::AddMessage(s_received_message_item message)
{
    if (m_paused) {
        m_held.push_back(std::move(message));
        TrimHeld();
    } else {
        m_shown.Append(std::move(message), m_maxCount);
    }
}

void s_loader_items_store::SetPaused(bool paused)
{
    m_paused = paused;
    for (; !m_paused && !m_held.empty(); m_held.pop_front())
        m_shown.Append(std::move(m_held.front()), m_maxCount);
}

void s_loader_items_store::SetMaxCount(quint32 count)
{
    m_maxCount = std::clamp(count, kMinMessageCount, kMaxMessageCount);
    m_shown.TrimTo(m_maxCount);
    TrimHeld();
}

void s_loader_items_store::TrimHeld()
{
    while (m_held.size() > m_maxCount)
        m_held.pop_front();
}

QString s_loader_items_store::MessageListStatusText() const
{
    QString text = QString("Сообщений в таблице %1/%2").arg(m_shown.Size()).arg(m_maxCount);
    if (static_cast<std::size_t>(m_shown.RowCount()) != m_shown.Size())
        text += QString("  (отфильтровано: %1/%2)").arg(m_shown.RowCount()).arg(m_shown.Size());
    if (m_paused)
        text += QString("  (приостановлено сообщений: %1/%2)").arg(m_held.size()).arg(m_maxCount);
    return text;
}
