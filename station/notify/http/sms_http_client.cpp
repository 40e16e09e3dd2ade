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

std::optional<s_smshttp_result> PostSms(const s_SmsProviderSetts& setts, const s_SendingMessageContentAndStatus& sms,
                                        const std::stop_token& stop)
{
    const QString url = ServiceUrl(setts.m_host_addr, setts.m_host_port, "/api/Sms/");
    const Json::Value id =
        MemberOf(m_a_Http_Post(url, m_a_SmsHttp_MakeJsonBody(setts, sms.address, sms.text), stop), "id");
    if (!id.isInt64())
        return std::nullopt;
    return s_smshttp_result{sms.uid, kSendAccepted, id.asInt64()};
}

std::optional<s_smshttp_result> AskStatus(const s_SmsProviderSetts& setts, const s_SendingMessageContentAndStatus& sms,
                                          const std::stop_token& stop)
{
    const QString url =
        ServiceUrl(setts.m_host_addr, setts.m_host_port, "/api/Sms/GetSmsStatus/" + QString::number(sms.idInService));
    const Json::Value status = MemberOf(m_a_Http_Get(url, stop), "status");
    if (!status.isInt())
        return std::nullopt;
    return s_smshttp_result{sms.uid, status.asInt(), sms.idInService};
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

bool CThread_SMSHTTPSERV_client::Push(const s_SendingMessageContentAndStatus& request)
{
    if (!m_requests.Push(request))
        return false;
    if (!m_thread.IsRunning())
        m_thread.StartThread([this](const std::stop_token& stop) { Run(stop); });
    m_thread.Wakeup().Wake();
    return true;
}

void CThread_SMSHTTPSERV_client::Run(const std::stop_token& stop)
{
    while (!stop.stop_requested()) {
        const auto request = m_requests.TakeOldest();
        if (!request)
            m_thread.Wakeup().Wait();
        else if (const auto result = Serve(*request, stop))
            m_results.Push(*result);
    }
}

std::optional<s_smshttp_result> CThread_SMSHTTPSERV_client::Serve(const s_SendingMessageContentAndStatus& request,
                                                                  const std::stop_token& stop) const
{
    const s_SmsProviderSetts setts = m_ways.Find(request.wayGuid).value_or(s_SendWay()).m_sms_setts;
    if (request.status == kSendAwaitsService)
        return PostSms(setts, request, stop);
    if (request.status == kSendAccepted)
        return AskStatus(setts, request, stop);
    return s_smshttp_result{request.uid, kSendNotDelivered, request.idInService};
}
