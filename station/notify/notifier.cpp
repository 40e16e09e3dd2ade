#include "station/notify/notifier.h"

#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/devices/modems/sms_queues.h"
#include "station/notify/sendways/send_log.h"
#include "station/notify/sendways/sms_providers.h"

#include <QDebug>

#include <algorithm>

namespace {

constexpr int kMaxTextLength = 1000;
constexpr auto kStatusQuestionPeriod = 5s;
// A backlog is worked off in slices, so that the console never freezes.
constexpr auto kSliceBudget = 1s;
// Enough for full queues. A row that is left out at the stop would read "waiting" although the message has gone.
constexpr auto kStopBudget = 1min;
/// The operator hears of a sender that sends nothing for this long.
constexpr auto kLongestWait = 5min;
constexpr auto kNoticePeriod = 10min;
/// A service may try for days to deliver an SMS, and nobody should call the fire brigade to yesterday's fire.
constexpr auto kLongestUrgency = 1h;

QString NameOf(s_ObjAddr object)
{
    return ObjAddrFormat(object, false, ObjAddrStyle::Usual());
}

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
    : m_state(state), m_ways(ways), m_operator(ui), m_statusQuestions(s_TickTimer::Expired(kStatusQuestionPeriod)),
      m_notices(s_TickTimer::Expired(kNoticePeriod)), m_waitNotices(s_TickTimer::Expired(kNoticePeriod))
{
}

void Notifier::AttachModem(ModemSmsQueues& queues, s_TimedLogLines& log)
{
    m_modemQueues = &queues;
    m_modemLog = &log;
}

void Notifier::Start()
{
    if (KeepsSendLog())
        WriteSendLog([this] { m_hasLosses |= GiveUpWaitingRows(m_state.m_db) > 0; });
}

bool Notifier::Send(const s_SendQueueItem& item)
{
    if (!KeepsSendLog())
        return false;
    const auto way = m_a_SendWays_FindWayForAddress(m_ways, item.wayGuid, item.recipient, WayUnderTest());
    const bool reachesNobody = !way || !way->m_ison || (item.isEmergency && item.recipient.isEmpty());
    if (!way || (item.isEmergency && reachesNobody))
        NoteMissingWay(item);
    if (reachesNobody)
        return false;
    const auto channel = ChannelOf(*way);
    if (!channel) {
        m_uselessWay = way->GetDisplayName();
        if (item.isEmergency)
            NoteMissingWay(item);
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
        m_emergencies[record.uid] = item.object;
    PublishWays();
    HandOver(*channel, record);
    return true;
}

void Notifier::SmsHttp_UpdateQueueRows()
{
    PublishWays();
    TellOperator();
    // The last box lies on top.
    TellOfUnsentEmergencies();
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
    m_emergencies.clear();
    m_acceptedEmergencies.clear();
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

void Notifier::NoteMissingWay(const s_SendQueueItem& item)
{
    const QString object = NameOf(item.object);
    if (item.isEmergency)
        return m_unsentEmergencies.Note(object);
    const bool isTechnician = item.wayGuid == m_a_SendWays_GetGuidOfDefaultWay(m_ways, e_defaultness_ForTechnic);
    if (isTechnician && item.recipient.isEmpty())
        return; // The station has none.
    m_wrongAddresses.Note(QString("%1 (\"%2\")").arg(isTechnician ? "техник" : object, item.recipient));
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
            NoteReport(result);
            if (KeepsSendLog())
                StoreSendResult(m_state.m_db, result);
        });
    WorkOffSlice(
        budget, [this] { return m_modemQueues ? m_modemQueues->TakeResult() : std::nullopt; },
        [this](const s_sms_send_result& answer) {
            NoteOutcome(answer.rowId, answer.answer != "OK");
            if (KeepsSendLog())
                StoreModemAnswer(m_state.m_db, answer);
        });
}

void Notifier::NoteReport(const s_smshttp_result& report)
{
    const bool isLost = report.status == kSendNotDelivered;
    if (report.status == kSendAccepted) {
        if (const auto emergency = m_emergencies.extract(report.uid))
            m_acceptedEmergencies[report.uid] = {emergency.mapped(), s_TickTimer(kLongestUrgency)};
    } else if (report.idInService == kNoIdInService) {
        NoteOutcome(report.uid, isLost);
    } else if (const auto emergency = m_acceptedEmergencies.extract(report.uid); emergency && isLost) {
        // An owner's phone may be off, but not this one.
        if (const auto& [object, urgency] = emergency.mapped(); !urgency.IsExpired())
            m_unsentEmergencies.Note(NameOf(object));
    }
}

void Notifier::NoteOutcome(qint64 uid, bool isLost)
{
    const auto emergency = m_emergencies.extract(uid);
    if (isLost && emergency)
        m_unsentEmergencies.Note(NameOf(emergency.mapped()));
    else
        m_hasLosses |= isLost;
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

/// Rarely, and always in the same words: an outage fails hundreds, and one box is enough for them.
void Notifier::TellOperator()
{
    const auto longestWait = std::max({m_mail.StandsStillFor(), m_smsService.StandsStillFor(),
                                       m_modemQueues ? m_modemQueues->Waiting().StandsStillFor() : 0ms});
    if (longestWait > kLongestWait && m_waitNotices.RestartIfExpired())
        Tell({"СМС или письма не уходят. Станция повторяет попытки в течение часа.\n"
              "Проверьте модем, связь и настройки способов отправки."},
             !m_emergencies.empty());
    if (const QString addresses = m_wrongAddresses.TakeNew(); !addresses.isEmpty())
        m_operator.Notify(
            {"Сообщения об объектах не отправлены, так как для адреса получателя нет способа отправки:\n" + addresses +
             "\n\nПроверьте адреса получателей (телефон — без пробелов и дефисов) и настройки «Почта и SMS»."});
    if ((!m_hasLosses && m_uselessWay.isEmpty()) || !m_notices.RestartIfExpired())
        return;
    if (const QString way = std::exchange(m_uselessWay, {}); !way.isEmpty())
        m_operator.Notify({QString("Способ отправки \"%1\" не отправил сообщение.\n"
                                   "Выберите для него другого провайдера СМС.")
                               .arg(way)});
    if (std::exchange(m_hasLosses, false))
        m_operator.Notify({"Некоторые СМС или письма не отправлены.\n"
                           "Какие именно, показывает отчёт по отправленным СМС."});
}

void Notifier::TellOfUnsentEmergencies()
{
    const QString objects = m_unsentEmergencies.TakeNew();
    if (objects.isEmpty())
        return;
    m_unsentEmergencies.Forget();
    Tell({.text = "СМС в МЧС не отправлены. Объекты: " + objects +
                  "\n\nПозвоните в МЧС! Затем проверьте на сервере модем, номер на странице «Сервисы» (без пробелов и "
                  "дефисов) и настройки «Почта и SMS».",
          .severity = Severity::Error},
         true);
}

void Notifier::Tell(const Notice& notice, bool isEmergency)
{
    m_operator.Notify(notice);
    if (isEmergency && m_tellClients)
        m_tellClients(notice.text);
}
