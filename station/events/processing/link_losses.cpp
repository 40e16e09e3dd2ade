#include "station/events/processing/link_losses.h"

#include "common/link_reports.h"

bool IsLinkLoss(const DecodedMessage& message)
{
    return IsLinkLoss(LinkReport{message.code, message.DataValue()});
}

bool IsLinkBack(const DecodedMessage& message)
{
    return LinkReport{message.code, message.DataValue()} == kLinkBack;
}

bool PendingLinkLosses::Absorbs(const s_MessForProcessing& message)
{
    const DecodedMessage& decoded = *message.m_pDevState;
    if (!IsLinkLoss(decoded))
        return IsLinkBack(decoded) && Cancel(decoded.address);

    // The first deadline stays, or a device that kept reporting its loss would never be heard.
    Pending pending{message, platform::MonotonicNow() + kWait};
    pending.message.m_pDevState = nullptr;
    m_pending.try_emplace({decoded.address, decoded.DataValue()}, std::move(pending));
    return true;
}

bool PendingLinkLosses::Cancel(s_ObjAddr address)
{
    for (const LinkReport loss : kLinkLosses) {
        const auto pending = m_pending.find({address, loss.data});
        if (pending != m_pending.end() && platform::MonotonicNow() < pending->second.deadline) {
            m_pending.erase(pending);
            return true;
        }
    }
    return false;
}

std::vector<s_MessForProcessing> PendingLinkLosses::TakeDueOf(s_ObjAddr address)
{
    std::vector<s_MessForProcessing> due;
    for (const LinkReport loss : kLinkLosses) {
        const auto pending = m_pending.find({address, loss.data});
        if (pending != m_pending.end() && platform::MonotonicNow() >= pending->second.deadline)
            due.push_back(m_pending.extract(pending).mapped().message);
    }
    return due;
}

void PendingLinkLosses::Renumber(s_ObjAddr from, s_ObjAddr to)
{
    for (const LinkReport loss : kLinkLosses) {
        if (auto pending = m_pending.extract({from, loss.data})) {
            pending.key().first = pending.mapped().message.m_Addr = to;
            m_pending.insert(std::move(pending));
        }
    }
}

std::vector<s_MessForProcessing> PendingLinkLosses::TakeDueBy(std::chrono::milliseconds moment)
{
    std::vector<s_MessForProcessing> due;
    std::erase_if(m_pending, [&due, moment](const auto& entry) {
        const bool isDue = moment >= entry.second.deadline;
        if (isDue)
            due.push_back(entry.second.message);
        return isDue;
    });
    return due;
}
