#include "station/notify/notifier.h"

#include "station/database/station_state.h"
#include "station/devices/modems/sms_queues.h"
#include "station/notify/sendways/send_log.h"
#include "station/notify/sendways/sms_providers.h"

#include <QDebug>

namespace {

constexpr int kMaxTextLength = 1000;
constexpr auto kStatusQuestionPeriod = 5s;
// A backlog is worked off in slices, so that the console never freezes.
constexpr auto kSliceBudget = 1s;
// Enough for full queues. A row that is left out at the stop would read "sent" for good.
constexpr auto kStopBudget = 1min;

QString QueuedLogLine()
{
    return QString("--> в очередь сообщений (время %1 мс)\r\n").arg(platform::MonotonicNow().count());
}

/// A row that cannot be written is not worth a message box: the operator can do nothing about it.
bool WriteSendLog(const std::function<void()>& write)
{
    const Status written = TryDatabase(write);
    if (!written)
        qWarning().noquote() << "SMSHTTPSERV:" << written.Reason();
    return bool(written);
}

/// Hands the items that `take` yields to `store` until there are no more or the slice is over.
template <typename Take, typename Store>
void WorkOffSlice(std::chrono::milliseconds budget, Take take, Store store)
{
    for (const s_TickTimer slice(budget); !slice.IsExpired();) {
        const auto item = take();
        if (!item)
            return;
        WriteSendLog([&] { store(*item); });
    }
}

} // namespace

Notifier::Notifier(StationState& state, const s_SendWaysSetts& ways)
    : m_state(state), m_ways(ways), m_statusQuestions(s_TickTimer::Expired(kStatusQuestionPeriod))
{
}

void Notifier::AttachModem(ModemSmsQueues& queues, s_TimedLogLines& log)
{
    m_modemQueues = &queues;
    m_modemLog = &log;
}

bool Notifier::Send(const s_SendQueueItem& item)
{
    if (!KeepsSendLog())
        return false;
    const auto way = m_a_SendWays_ResolveWayForAddress(m_ways, item.wayGuid, item.recipient, WayUnderTest());
    const auto status = way ? InitialStatus(*way) : std::nullopt;
    if (!status)
        return false;

    s_SendQueueItem content = item;
    content.text = item.text.right(kMaxTextLength);
    s_SendingMessageContentAndStatus record;
    if (!WriteSendLog([&] { record = m_a_SmsHttpServ_InsertQueueRow(m_state.m_db, *way, content, *status); }))
        return false;

    PublishWays();
    const bool queued = HandOver(record);
    if (!queued)
        m_results.Push({record.uid, kSendQueueRefused});
    return queued;
}

void Notifier::SmsHttp_UpdateQueueRows()
{
    PublishWays();
    // The results wait for the connection to come back.
    if (m_state.m_db.IsLost())
        return;
    StoreResults(kSliceBudget);
    if (m_statusQuestions.RestartIfExpired() && KeepsSendLog() && m_state.m_edition == Edition::Plus)
        AskDeliveryStatuses();
}

void Notifier::Stop()
{
    m_smsService.StopThread();
    m_mail.Stop();
    while (m_modemQueues && m_modemQueues->Head())
        m_modemQueues->FinishHead(false);
    StoreResults(kStopBudget);
}

bool Notifier::KeepsSendLog() const
{
    return m_state.IsServer() && m_state.m_db.IsOpen();
}

void Notifier::PublishWays()
{
    m_shared.s_SendWaysSetts_Shared.Update([this](s_SendWaysSetts& published) {
        if (published != m_ways)
            published = m_ways;
    });
}

/// The status also names the sender. Nothing for a way that cannot send.
std::optional<SendStatus> Notifier::InitialStatus(const s_SendWay& way) const
{
    if (way.m_sendtype == SendType::Mail)
        return kSendHandedToMail;
    if (way.m_sendtype != SendType::Sms)
        return std::nullopt;
    if (way.m_sms_setts.m_provider == kSmsProviderModem)
        return kSendHandedToModem;
    if (IsHttpSmsProvider(way.m_sms_setts.m_provider) && m_state.m_edition == Edition::Plus)
        return kSendAwaitsService;
    return std::nullopt;
}

bool Notifier::HandOver(const s_SendingMessageContentAndStatus& record)
{
    if (record.status == kSendHandedToModem)
        return m_a_SmsByModem_Push(record);
    if (record.status == kSendAwaitsService)
        return m_smsService.Push(record);
    m_smtpLog.AppendText(QueuedLogLine());
    m_mail.Push(record);
    return true;
}

bool Notifier::m_a_SmsByModem_Push(const s_SendingMessageContentAndStatus& record)
{
    if (!m_modemQueues)
        return false;
    m_modemLog->Push(QueuedLogLine());
    if (m_modemQueues->WaitingCount() >= ModemSmsQueues::kMaxWaiting)
        return false;
    m_modemQueues->Push({record.address, record.text, s_sms_send_ids{record.uid, record.status, record.idInService}});
    return true;
}

/// Where no log is kept, the results are taken all the same and dropped.
void Notifier::StoreResults(std::chrono::milliseconds budget)
{
    WorkOffSlice(
        budget, [this] { return m_results.TakeOldest(); },
        [this](const s_smshttp_result& result) {
            if (KeepsSendLog())
                StoreSendResult(m_state.m_db, result);
        });
    WorkOffSlice(
        budget, [this] { return m_modemQueues ? m_modemQueues->TakeResult() : std::nullopt; },
        [this](const s_sms_send_result& answer) {
            if (KeepsSendLog())
                StoreModemAnswer(m_state.m_db, answer);
        });
}

void Notifier::AskDeliveryStatuses()
{
    const s_TickTimer slice(kSliceBudget);
    WriteSendLog([&] {
        ForEachDueStatusQuestion(m_state.m_db, [&](const s_SendingMessageContentAndStatus& question) {
            // A question that finds the queue full is asked again at the next step of the ladder.
            m_smsService.Push(question);
            return !slice.IsExpired();
        });
    });
}
