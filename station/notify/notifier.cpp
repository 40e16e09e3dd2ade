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
// Enough for full queues. A row that is left out at the stop would read "waiting" although the message has gone.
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

Notifier::Notifier(StationState& state, const s_SendWaysSetts& ways, OperatorInterface& ui)
    : m_state(state), m_ways(ways), m_statusQuestions(s_TickTimer::Expired(kStatusQuestionPeriod)), m_failures(ways, ui)
{
}

void Notifier::AttachModem(ModemSmsQueues& queues, s_TimedLogLines& log)
{
    m_modemQueues = &queues;
    m_modemLog = &log;
}

void Notifier::Start()
{
    if (!KeepsSendLog())
        return;
    WriteSendLog([this] {
        for (const s_ObjAddr object : ObjectsWithWaitingEmergency(m_state.m_db, SendFailures::kLongestUrgency))
            m_failures.NoteEmergencyOfLastRun(object);
        if (GiveUpWaitingRows(m_state.m_db) > 0)
            m_failures.NoteLoss();
    });
}

bool Notifier::Send(const s_SendQueueItem& item)
{
    if (!KeepsSendLog())
        return false;
    const auto way = m_a_SendWays_FindWayForAddress(m_ways, item.wayGuid, item.recipient, WayUnderTest());
    const bool reachesSomebody = way && way->m_ison && !(item.isEmergency && item.recipient.isEmpty());
    const auto channel = reachesSomebody ? ChannelOf(*way) : std::nullopt;
    if (!channel) {
        // A way may be switched off on purpose, but not for an emergency.
        if (!way || item.isEmergency)
            m_failures.NoteMissingWay(item);
        if (reachesSomebody)
            m_failures.NoteUselessWay(way->GetDisplayName());
        return false;
    }

    s_SendQueueItem content = item;
    content.text = item.text.right(kMaxTextLength);
    s_SendingMessageContentAndStatus record{
        .address = content.recipient, .text = content.text, .wayGuid = way->m_GUID, .isEmergency = item.isEmergency};
    // A database that takes no rows must not hold an alarm back.
    WriteSendLog([&] { record.uid = m_a_SmsHttpServ_InsertQueueRow(m_state.m_db, *way, content); });

    if (record.uid == 0)
        record.uid = --m_withoutRow;
    if (item.isEmergency)
        m_failures.AwaitEmergency(record.uid, item.object);
    PublishWays();
    HandOver(*channel, record);
    return true;
}

void Notifier::SmsHttp_UpdateQueueRows()
{
    PublishWays();
    m_failures.TellOperator({m_mail.StandsStillFor(), m_smsService.StandsStillFor(),
                             m_modemQueues ? m_modemQueues->Waiting().StandsStillFor() : 0ms},
                            m_state.m_curOperator.number);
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
    if (m_modemQueues)
        m_modemQueues->Waiting().Clear();
    StoreResults(kStopBudget);
    m_failures.ForgetEmergencies();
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

/// Nothing for a way that cannot send.
std::optional<Notifier::Channel> Notifier::ChannelOf(const s_SendWay& way) const
{
    if (way.m_sendtype == SendType::Mail)
        return Channel::Mail;
    if (way.m_sendtype != SendType::Sms)
        return std::nullopt;
    if (way.m_sms_setts.m_provider == kSmsProviderModem && m_modemQueues)
        return Channel::Modem;
    if (IsHttpSmsProvider(way.m_sms_setts.m_provider) && m_state.m_edition == Edition::Plus)
        return Channel::SmsService;
    return std::nullopt;
}

void Notifier::HandOver(Channel channel, const s_SendingMessageContentAndStatus& record)
{
    switch (channel) {
    case Channel::Modem:
        m_modemLog->Push(QueuedLogLine());
        m_modemQueues->Push({record.address, record.text, s_sms_send_ids{record.uid, kSendWaiting, record.idInService},
                             record.isEmergency});
        break;
    case Channel::SmsService:
        m_smsService.Push(record);
        break;
    case Channel::Mail:
        m_smtpLog.AppendText(QueuedLogLine());
        m_mail.Push(record);
        break;
    }
}

/// Where no log is kept, the results are taken all the same and dropped.
void Notifier::StoreResults(std::chrono::milliseconds budget)
{
    WorkOffSlice(
        budget, [this] { return m_results.TakeOldest(); },
        [this](const s_smshttp_result& result) {
            m_failures.NoteReport(result);
            if (KeepsSendLog())
                StoreSendResult(m_state.m_db, result);
        });
    WorkOffSlice(
        budget, [this] { return m_modemQueues ? m_modemQueues->TakeResult() : std::nullopt; },
        [this](const s_sms_send_result& answer) {
            m_failures.NoteOutcome(answer.rowId, answer.answer != "OK");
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
            m_smsService.Ask(question);
            return !slice.IsExpired();
        });
    });
}
