#include "station/notify/http/sms_http_client.h"

#include "common/text/cp1251.h"
#include "station/core/codec/md5.h"
#include "station/core/json.h"
#include "station/notify/http/http_client.h"
#include "station/notify/sendways/sms_providers.h"

#include <QByteArrayList>

namespace {

QString LoginFor(const s_SmsProviderSetts& setts)
{
    return setts.m_provider == kSmsProviderMts ? setts.m_user : QString();
}

QString PasswordFor(const s_SmsProviderSetts& setts)
{
    if (setts.m_provider == kSmsProviderMts && !setts.m_userpass.isEmpty())
        return MD5::Of(ToCp1251(setts.m_userpass)).hex_digest();
    return setts.m_provider == kSmsProviderGateway ? setts.m_userpass : QString();
}

QByteArray Member(const QByteArray& name, const QString& value)
{
    return '"' + name + "\":" + WriteJson(JsonString(value), JsonLayout::Compact, JsonEncoding::Utf8).trimmed();
}

/// Null unless the reply is a JSON object that has the member. The HTTP status does not matter.
Json::Value MemberOf(const HttpReply& reply, const char* name)
{
    const auto document = ReadJson(reply.body, JsonEncoding::Utf8);
    return document && document->isObject() ? document->get(name, {}) : Json::Value();
}

/// What the service answers instead of taking an SMS. A reply that says nothing clear may stand for one that has gone.
SendOutcome RefusalBy(const HttpReply& reply)
{
    constexpr int kFirstRefusal = 400;
    constexpr int kTooManyRequests = 429;
    constexpr int kFirstFailure = 500;
    constexpr int kUnavailable = 503;
    if (reply.status == kTooManyRequests || reply.status == kUnavailable)
        return SendOutcome::PutOff;
    const bool isRefused = (reply.status >= kFirstRefusal && reply.status < kFirstFailure) || !reply.requestSent;
    return isRefused ? SendOutcome::Refused : SendOutcome::Doubtful;
}

} // namespace

QByteArray m_a_SmsHttp_MakeJsonBody(const s_SmsProviderSetts& setts, const QString& address, const QString& text)
{
    // Joined by hand: the JSON writer would sort the members.
    const QByteArrayList members = {
        Member("phoneNumber", address),
        Member("login", LoginFor(setts)),
        Member("password", PasswordFor(setts)),
        Member("txtMessage", text),
        Member("opsos", QString::number(quint32(setts.m_provider))),
        Member("naming", setts.m_Naming),
    };
    return "{ " + members.join(',') + '}';
}

CThread_SMSHTTPSERV_client::CThread_SMSHTTPSERV_client(const SharedSendWays& ways, SendResultQueue& results)
    : m_ways(ways), m_results(results)
{
}

void CThread_SMSHTTPSERV_client::Push(const s_SendingMessageContentAndStatus& sms)
{
    m_waiting.Push(sms);
    Wake();
}

void CThread_SMSHTTPSERV_client::Ask(const s_SendingMessageContentAndStatus& question)
{
    m_questions.Push(question);
    Wake();
}

void CThread_SMSHTTPSERV_client::StopThread()
{
    m_thread.StopThread();
    m_waiting.Clear();
    m_questions.Clear();
}

void CThread_SMSHTTPSERV_client::Wake()
{
    if (!m_thread.IsRunning())
        m_thread.StartThread([this](const std::stop_token& stop) { Run(stop); });
    m_thread.Wakeup().Wake();
}

void CThread_SMSHTTPSERV_client::Run(const std::stop_token& stop)
{
    while (!stop.stop_requested()) {
        if (auto sms = m_waiting.TakeDue()) {
            const SendOutcome outcome = PostSms(sms->message, stop);
            m_waiting.Settle(std::move(*sms), outcome);
        } else if (const auto question = m_questions.TakeOldest()) {
            AskStatus(*question, stop);
        } else {
            m_thread.Wakeup().WaitFor(m_waiting.TimeToNextDue());
        }
    }
}

SendOutcome CThread_SMSHTTPSERV_client::PostSms(const s_SendingMessageContentAndStatus& sms,
                                                const std::stop_token& stop)
{
    const auto way = m_ways.Find(sms.wayGuid);
    if (!way)
        return SendOutcome::Unsendable;
    const s_SmsProviderSetts& setts = way->m_sms_setts;
    const HttpReply reply = m_a_Http_Post(ServiceUrl(setts.m_host_addr, setts.m_host_port, "/api/Sms/"),
                                          m_a_SmsHttp_MakeJsonBody(setts, sms.address, sms.text), stop);
    const Json::Value id = MemberOf(reply, "id");
    if (!id.isInt64())
        return RefusalBy(reply);
    m_results.Push({sms.uid, kSendAccepted, id.asInt64()});
    return SendOutcome::Sent;
}

void CThread_SMSHTTPSERV_client::AskStatus(const s_SendingMessageContentAndStatus& question,
                                           const std::stop_token& stop)
{
    const s_SmsProviderSetts setts = m_ways.Find(question.wayGuid).value_or(s_SendWay()).m_sms_setts;
    const QString path = "/api/Sms/GetSmsStatus/" + QString::number(question.idInService);
    const Json::Value status =
        MemberOf(m_a_Http_Get(ServiceUrl(setts.m_host_addr, setts.m_host_port, path), stop), "status");
    if (status.isInt())
        m_results.Push({question.uid, status.asInt(), question.idInService});
}
