#include "station/notify/send_failures.h"

#include "station/core/operator_interface.h"
#include "station/core/records/send_way.h"

namespace {

/// The operator hears of a sender that sends nothing for this long.
constexpr auto kLongestWait = 5min;
constexpr auto kNoticePeriod = 10min;
/// For the clients, after the server's start.
constexpr auto kTimeToConnect = 1min;

QString NameOf(s_ObjAddr object)
{
    return ObjAddrFormat(object, false, ObjAddrStyle::Usual());
}

} // namespace

SendFailures::SendFailures(const s_SendWaysSetts& ways, OperatorInterface& ui)
    : m_ways(ways), m_operator(ui), m_notices(s_TickTimer::Expired(kNoticePeriod)),
      m_waitNotices(s_TickTimer::Expired(kNoticePeriod))
{
}

void SendFailures::NoteEmergencyOfLastRun(s_ObjAddr object)
{
    NoteUnsentEmergency(object);
    m_clientsReturn.Start(kTimeToConnect);
}

void SendFailures::NoteUnsentEmergency(s_ObjAddr object)
{
    m_unsentEmergencies.Note(NameOf(object));
}

void SendFailures::NoteMissingWay(const s_SendQueueItem& item)
{
    if (item.isEmergency)
        return NoteUnsentEmergency(item.object);
    const bool isTechnician = item.wayGuid == m_a_SendWays_GetGuidOfDefaultWay(m_ways, e_defaultness_ForTechnic);
    if (isTechnician && item.recipient.isEmpty())
        return; // The station has none.
    m_wrongAddresses.Note(QString("%1 (\"%2\")").arg(isTechnician ? "техник" : NameOf(item.object), item.recipient));
}

void SendFailures::NoteReport(const s_smshttp_result& report)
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
            NoteUnsentEmergency(object);
    }
}

void SendFailures::NoteOutcome(qint64 uid, bool isLost)
{
    const auto emergency = m_emergencies.extract(uid);
    if (isLost && emergency)
        NoteUnsentEmergency(emergency.mapped());
    else
        m_hasLosses |= isLost;
}

void SendFailures::ForgetEmergencies()
{
    m_emergencies.clear();
    m_acceptedEmergencies.clear();
}

void SendFailures::TellOperator(std::initializer_list<std::chrono::milliseconds> waits, quint16 listener)
{
    const bool isEmergency = !m_emergencies.empty();
    quint32 stuck = 0;
    for (const auto wait : waits)
        stuck = stuck << 1 | (wait > kLongestWait);
    m_knownStuck = std::exchange(m_listener, listener) == listener ? m_knownStuck & stuck : 0;
    if (stuck != 0 && m_waitNotices.RestartIfExpired() && (std::exchange(m_knownStuck, stuck) != stuck || isEmergency))
        Tell(QString("СМС или письма не уходят%1. Станция повторяет попытки в течение часа.\n"
                     "Проверьте модем, связь и настройки способов отправки.")
                 .arg(isEmergency ? ", в том числе в МЧС: позвоните туда сами" : ""),
             isEmergency);
    if (const QString addresses = m_wrongAddresses.TakeNew(); !addresses.isEmpty())
        m_operator.Notify(
            {"Сообщения об объектах не отправлены, так как для адреса получателя нет способа отправки:\n" + addresses +
             "\n\nПроверьте адреса получателей (телефон — без пробелов и дефисов) и настройки «Почта и SMS»."});
    TellOfLosses();
    // The last box lies on top.
    TellOfUnsentEmergencies();
    if (!m_forReturningClients.isEmpty() && m_clientsReturn.IsExpired())
        m_tellClients(std::exchange(m_forReturningClients, {}));
}

void SendFailures::TellOfLosses()
{
    if ((!m_hasLosses && m_uselessWay.isEmpty()) || !m_notices.RestartIfExpired())
        return;
    if (const QString way = std::exchange(m_uselessWay, {}); !way.isEmpty())
        m_operator.Notify({QString("Способ отправки \"%1\" не отправил сообщение.\n"
                                   "Выберите для него другого провайдера СМС.")
                               .arg(way)});
    // The report's window opens with object 1 as its only one.
    if (std::exchange(m_hasLosses, false))
        m_operator.Notify({"Некоторые СМС или письма не отправлены.\n"
                           "Какие именно, показывает «Гибкий отчёт»: снимите в нём отметку «Учесть номер объекта» и "
                           "нажмите «ОТЧЁТ по отправленным СМС»."});
}

void SendFailures::TellOfUnsentEmergencies()
{
    const QString objects = m_unsentEmergencies.TakeNew();
    if (objects.isEmpty())
        return;
    m_unsentEmergencies.Forget();
    Tell("СМС в МЧС не отправлены. Объекты: " + objects +
             "\n\nПозвоните в МЧС! Затем проверьте на сервере модем, номер на странице «Сервисы» (без пробелов и "
             "дефисов) и настройки «Почта и SMS».",
         true);
}

void SendFailures::Tell(const QString& text, bool isEmergency)
{
    m_operator.Notify({.text = text, .severity = isEmergency ? Severity::Error : Severity::Warning});
    if (!isEmergency || !m_tellClients)
        return;
    m_tellClients(text);
    if (!m_clientsReturn.IsExpired())
        m_forReturningClients = text;
}
