#include "station/notify/http/fire_mon_client.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/json.h"
#include "station/notify/http/http_client.h"

#include <QDebug>

namespace {

constexpr auto kCyclePeriod = 1s;
constexpr auto kPingPeriod = 20s;
constexpr auto kObjectsPath = "/api/Objs";
constexpr auto kEventsPath = "/api/Events";

constexpr auto kStateFile = "CThread_FIREMONITORING_client.json";
constexpr auto kObjectsMarkKey = "m_ObjectsDescribes_FIREMON_LASTSENT_SERV_UTC";
constexpr auto kEventsMarkKey = "m_ObjectsEvents_FIREMON_LASTSENT_DMESSAGE_UTC";

/// The service is away or broken. Any other refusal is about the batch, which must not block the fires after it.
bool IsWorthRepeating(int httpStatus)
{
    constexpr int kFirstServerError = 500;
    return httpStatus == 0 || httpStatus >= kFirstServerError;
}

TimeKey StoredMark(const Json::Value& state, const char* key)
{
    return state[key].isInt64() ? state[key].asInt64() : 0;
}

} // namespace

CThread_FIREMONITORING_client::CThread_FIREMONITORING_client(const s_MutexedValue<s_FireMonConnSetts>& settings,
                                                             s_MutexedBool& exchangeOk)
    : m_sharedSettings(settings), m_exchangeOk(exchangeOk)
{
}

void CThread_FIREMONITORING_client::StartThread()
{
    StopThread();
    LoadState();
    m_thread.StartThread([this](const std::stop_token& stop) { Run(stop); });
}

void CThread_FIREMONITORING_client::StopThread()
{
    m_thread.StopThread();
    m_FireMonActive = false;
}

void CThread_FIREMONITORING_client::Run(const std::stop_token& stop)
{
    m_ping.Start(kPingPeriod);
    while (!stop.stop_requested()) {
        RunCycle(stop);
        m_thread.Wakeup().WaitFor(kCyclePeriod);
    }
    SaveState();
}

void CThread_FIREMONITORING_client::RunCycle(const std::stop_token& stop)
{
    const s_FireMonConnSetts previous = std::exchange(m_settings, m_sharedSettings.Get());
    const bool runsHere = m_settings.on && m_settings.workstation == m_thisWorkstation && m_settings.port != 0 &&
                          !m_settings.host.isEmpty();
    m_FireMonActive = runsHere && m_settings == previous;
    if (!runsHere) {
        m_objects.queue.Clear();
        m_events.queue.Clear();
    }
    if (!m_FireMonActive)
        return;

    PostBatch(m_objects, kObjectsPath, stop);
    PostBatch(m_events, kEventsPath, stop);
    if (m_ping.IsExpired())
        Post(kEventsPath, FireMonPingBody(m_settings), stop);
}

template <typename Item>
void CThread_FIREMONITORING_client::PostBatch(FireMonStream<Item>& stream, const QString& path,
                                              const std::stop_token& stop)
{
    std::vector<Item> batch = stream.queue.Copy();
    if (batch.empty())
        return;
    const int status = Post(path, FireMonRequestBody(batch, m_settings), stop);
    if (IsWorthRepeating(status))
        return;

    stream.mark = std::max(stream.mark.load(), std::ranges::max_element(batch, {}, &Item::time)->time);
    if (status == kHttpOk)
        stream.sent.PushAll(std::move(batch));
    else
        qWarning() << "Fire monitoring:" << path << "refused" << batch.size() << "records with status" << status;
    stream.queue.Clear();
    SaveState();
}

int CThread_FIREMONITORING_client::Post(const QString& path, const QByteArray& body, const std::stop_token& stop)
{
    m_ping.Restart();
    const int status = m_a_Http_Post(ServiceUrl(m_settings.host, m_settings.port, path), body, stop).status;
    // A request that we broke off ourselves says nothing about the service.
    if (!stop.stop_requested())
        m_exchangeOk.Set(status == kHttpOk);
    return status;
}

void CThread_FIREMONITORING_client::LoadState()
{
    const auto text = platform::ReadFile(platform::InstallationPath(kStateFile));
    const auto state = text ? ReadJson(*text) : std::nullopt;
    if (!state || !state->isObject())
        return;
    m_objects.mark = StoredMark(*state, kObjectsMarkKey);
    m_events.mark = StoredMark(*state, kEventsMarkKey);
}

void CThread_FIREMONITORING_client::SaveState() const
{
    Json::Value state;
    state[kObjectsMarkKey] = Json::Int64{m_objects.mark};
    state[kEventsMarkKey] = Json::Int64{m_events.mark};
    if (const Status saved = platform::ReplaceFile(platform::InstallationPath(kStateFile), WriteJson(state)); !saved)
        qWarning().noquote() << "Fire monitoring:" << saved.Reason();
}
