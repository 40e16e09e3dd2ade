#include "station/notify/http/http_client.h"

#include <curl/curl.h>

#include <memory>

namespace {

constexpr long kConnectTimeoutSeconds = 3;
constexpr long kTotalTimeoutSeconds = 30;
constexpr int kLongestPollMs = 1000;
// The services answer in a few bytes; an endless reply must not eat the station's memory.
constexpr std::size_t kMaxReplyBytes = 16 << 20;

using EasyHandle = std::unique_ptr<CURL, decltype(&curl_easy_cleanup)>;
using MultiHandle = std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)>;

std::size_t AppendToBody(char* data, std::size_t size, std::size_t count, void* target)
{
    auto& body = *static_cast<QByteArray*>(target);
    if (std::size_t(body.size()) + size * count > kMaxReplyBytes)
        return 0;
    body.append(data, int(size * count));
    return size * count;
}

EasyHandle NewRequest(const QString& url)
{
    static const bool libraryReady = curl_global_init(CURL_GLOBAL_ALL) == CURLE_OK;
    EasyHandle request(libraryReady ? curl_easy_init() : nullptr, curl_easy_cleanup);
    if (CURL* curl = request.get()) {
        curl_easy_setopt(curl, CURLOPT_URL, url.toUtf8().constData());
        curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, kConnectTimeoutSeconds);
        curl_easy_setopt(curl, CURLOPT_TIMEOUT, kTotalTimeoutSeconds);
        curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(curl, CURLOPT_TCP_KEEPALIVE, 1L);
        // An abandoned request does not wait for a name server that is silent.
        curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);
    }
    return request;
}

/// `curl_easy_perform` would notice a stop request only once a second.
void PerformUntilStop(CURL* request, const std::stop_token& stop)
{
    const MultiHandle multi(curl_multi_init(), curl_multi_cleanup);
    if (!multi || curl_multi_add_handle(multi.get(), request) != CURLM_OK)
        return;
    const std::stop_callback wakeOnStop(stop, [&] { curl_multi_wakeup(multi.get()); });
    int running = 0;
    while (!stop.stop_requested() && curl_multi_perform(multi.get(), &running) == CURLM_OK && running > 0)
        curl_multi_poll(multi.get(), nullptr, 0, kLongestPollMs, nullptr);
    curl_multi_remove_handle(multi.get(), request);
}

HttpReply Exchange(CURL* request, const std::stop_token& stop)
{
    constexpr long kFirstFinalStatus = 200;
    HttpReply reply;
    curl_easy_setopt(request, CURLOPT_WRITEFUNCTION, AppendToBody);
    curl_easy_setopt(request, CURLOPT_WRITEDATA, &reply.body);
    PerformUntilStop(request, stop);
    long status = 0;
    curl_easy_getinfo(request, CURLINFO_RESPONSE_CODE, &status);
    long bytesSent = 0;
    curl_easy_getinfo(request, CURLINFO_REQUEST_SIZE, &bytesSent);
    reply.requestSent = bytesSent > 0;
    // A "100 Continue" with nothing after it is no reply.
    reply.status = status >= kFirstFinalStatus ? int(status) : 0;
    return reply;
}

} // namespace

QString ServiceUrl(const QString& host, quint16 port, const QString& path)
{
    return host + ':' + QString::number(port) + path;
}

HttpReply m_a_Http_Post(const QString& url, const QByteArray& body, const std::stop_token& stop)
{
    const EasyHandle request = NewRequest(url);
    if (!request)
        return {};
    curl_easy_setopt(request.get(), CURLOPT_POSTFIELDSIZE, long(qstrlen(body.constData())));
    curl_easy_setopt(request.get(), CURLOPT_POSTFIELDS, body.constData());
    return Exchange(request.get(), stop);
}

HttpReply m_a_Http_Get(const QString& url, const std::stop_token& stop)
{
    const EasyHandle request = NewRequest(url);
    return request ? Exchange(request.get(), stop) : HttpReply();
}
