#include "station/devices/modems/gsm_modem.h"

#include "common/threads/event_wait.h"

namespace {

constexpr auto kBalanceWait = 10s;
/// Every step of a search has a time-out of its own; this only bounds the operator's wait.
constexpr auto kSearchWait = 10min;

} // namespace

GsmModem::GsmModem(ModemOptions options) : m_exchange(m_link, m_port, std::move(options)) {}

void GsmModem::Start()
{
    m_link.allow = true;
    m_port.Start();
    m_exchange.Start();
}

void GsmModem::Stop()
{
    // In this order, because a search waits for the port thread.
    m_exchange.Stop();
    m_port.Stop();
}

std::vector<FoundModem> GsmModem::SearchModems()
{
    auto found = m_exchange.RequestSearch();
    const auto isOver = [&found] { return found.wait_for(0s) == std::future_status::ready; };
    return WaitInEventLoop(isOver, kSearchWait) ? found.get() : std::vector<FoundModem>();
}

std::optional<QString> GsmModem::AskBalance(const QString& ussdCode)
{
    m_link.ussdAnswer.Set({});
    m_exchange.PushUssd(ussdCode);
    QString answer;
    WaitInEventLoop([&] { return !(answer = m_link.ussdAnswer.Get()).isEmpty(); }, kBalanceWait);
    return answer.isEmpty() ? std::nullopt : std::optional(answer);
}
