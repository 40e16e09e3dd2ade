#include "station/notify/http/fire_mon_client.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/json.h"
#include "station/events/actions/notices/fire_monitoring.h"
#include "station/notify/http/http_client.h"

#include <QDebug>
#include <QFile>

namespace {

constexpr auto kCyclePeriod = 1s;
constexpr auto kPingPeriod = 20s;
/// A batch that keeps failing is followed by a ping this often.
constexpr auto kFailingPingPeriod = 4s;
constexpr int kMostRetriesPerCycle = 10;
constexpr auto kObjectsPath = "/api/Objs";
constexpr auto kEventsPath = "/api/Events";

constexpr auto kStateFile = "CThread_FIREMONITORING_client.json";
constexpr auto kObjectsMarkKey = "m_ObjectsDescribes_FIREMON_LASTSENT_SERV_UTC";
constexpr auto kEventsMarkKey = "m_ObjectsEvents_FIREMON_LASTSENT_DMESSAGE_UTC";

/// Exists only while records are set aside.
constexpr auto kRefusedFile = "fire_monitoring_refused.json";
constexpr auto kRefusedObjectsKey = "objects";
constexpr auto kRefusedEventsKey = "events";

constexpr int kNoReply = 0;
constexpr int kFirstRedirection = 300;
constexpr int kConflict = 409;

bool IsTaken(int httpStatus)
{
    return httpStatus != kNoReply && httpStatus < kFirstRedirection;
}

/// Only these judge the records themselves. Any other refusal, such as 401 or 404, ends once somebody mends its cause.
bool JudgesRecords(int httpStatus)
{
    constexpr int kBadRequest = 400;
    constexpr int kUnprocessable = 422;
    return httpStatus == kBadRequest || httpStatus == kConflict || httpStatus == kUnprocessable;
}

bool IsWorthRepeating(int httpStatus)
{
    return !IsTaken(httpStatus) && !JudgesRecords(httpStatus);
}

/// A refusal of several records does not say which of them is at fault.
bool IsFinal(int httpStatus, std::size_t records)
{
    return IsTaken(httpStatus) || (JudgesRecords(httpStatus) && records == 1);
}

/// For records that got a final answer.
template <typename Item>
void Settle(FireMonStream<Item>& stream, std::vector<Item> records, const QString& path, int status)
{
    if (status == kHttpOk)
        stream.sent.PushAll(std::move(records));
    else
        qWarning() << "Fire monitoring:" << path << "refused" << records.size() << "records with status" << status;
}

/// After a restart the service is asked again, and nobody should call the fire brigade to yesterday's fire.
bool IsNews(const s_FireMonObjectEvent& event)
{
    return event.alarm == kFireMarkFire.Alarm && event.time > ShiftTimeKey(GetUtcNowTimeKey(), -1h);
}

bool IsNews(const s_FireMonObjectDescribe& card)
{
    return card.on;
}

template <typename Item>
void NoteRefusal(s_LockedQueue<FireMonRefusal>& refusals, const std::vector<Item>& records, int status)
{
    // A conflict may only mean that the service has the record already.
    const bool isRefused = !IsTaken(status) && status != kConflict;
    if (isRefused && records.size() == 1 && IsNews(records.front()))
        refusals.Push({records.front().object, std::is_same_v<Item, s_FireMonObjectEvent>});
}

template <typename Item>
void DropBatch(FireMonStream<Item>& stream)
{
    stream.failing = false;
    stream.pingAnswered = false;
    stream.queue.Clear();
}

template <typename Item>
Json::Value ToStoredArray(const RefusedRecords<Item>& refused)
{
    Json::Value array(Json::arrayValue);
    for (const Item& item : refused.All())
        array.append(ToStoredJson(item));
    return array;
}

template <typename Item>
void FromStoredArray(const Json::Value& array, RefusedRecords<Item>& refused)
{
    std::vector<Item> items;
    for (const Json::Value& json : array)
        FromStoredJson(json, items.emplace_back());
    // As one part: there may be sound records among them, which must not wait for a turn behind the faulty ones.
    if (!items.empty())
        refused.AddFailed(std::move(items));
}

std::optional<Json::Value> ReadObjectFile(const char* name)
{
    const auto text = platform::ReadFile(platform::InstallationPath(name));
    const auto json = text ? ReadJson(*text) : std::nullopt;
    return json && json->isObject() ? json : std::nullopt;
}

void WriteObjectFile(const char* name, const Json::Value& json)
{
    if (const Status saved = platform::ReplaceFile(platform::InstallationPath(name), WriteJson(json)); !saved)
        qWarning().noquote() << "Fire monitoring:" << saved.Reason();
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
    LoadRefused();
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
        FollowRenumberings();
    }
    SaveState();
}

void CThread_FIREMONITORING_client::RunCycle(const std::stop_token& stop)
{
    const s_FireMonConnSetts previous = std::exchange(m_settings, m_sharedSettings.Get());
    const bool isOurs = m_settings.on && m_settings.workstation == m_thisWorkstation;
    const bool runsHere = isOurs && m_settings.port != 0 && !m_settings.host.isEmpty();
    if (isOurs && !runsHere)
        m_exchangeOk.Set(false);
    m_FireMonActive = runsHere && m_settings == previous;
    if (!runsHere) {
        DropBatch(m_objects);
        DropBatch(m_events);
    }
    if (!m_FireMonActive)
        return;

    PostBatch(m_objects, kObjectsPath, stop);
    PostBatch(m_events, kEventsPath, stop);
    if (m_ping.IsExpired())
        Report(Ping(stop), stop);
    RetryRefused(m_objects, kObjectsPath, stop);
    RetryRefused(m_events, kEventsPath, stop);
}

/// The service forgets the old number, so a fire that reached it under that would belong to no object.
void CThread_FIREMONITORING_client::FollowRenumberings()
{
    while (const auto renumbering = m_renumberings.Peek()) {
        const auto follow = [&](s_FireMonObjectEvent& event) {
            if (event.object == renumbering->from)
                event.object = renumbering->to;
        };
        std::vector<s_FireMonObjectEvent> batch = m_events.queue.Take();
        std::ranges::for_each(batch, follow);
        m_events.queue.PushAll(std::move(batch));
        m_events.refused.ForEach(follow);
        SaveRefused();
        m_renumberings.Pop();
    }
}

template <typename Item>
void CThread_FIREMONITORING_client::PostBatch(FireMonStream<Item>& stream, const QString& path,
                                              const std::stop_token& stop)
{
    std::vector<Item> batch = stream.queue.Copy();
    if (batch.empty())
        return;
    m_ping.Restart();
    if (!stream.failing)
        stream.nextPing.Start(kFailingPingPeriod);
    const int status = Post(path, FireMonRequestBody(batch, m_settings), stop);
    if (IsWorthRepeating(status) && !IsBatchAtFault(stream, stop)) {
        Report(status, stop);
        return;
    }

    NoteRefusal(m_refusals, batch, status);
    const bool failed = !IsFinal(status, batch.size());
    const TimeKey latest = std::ranges::max_element(batch, {}, &Item::time)->time;
    const bool touchesRefused = failed || !stream.refused.IsEmpty();
    stream.refused.ForgetReplacedBy(batch);
    if (failed) {
        qWarning() << "Fire monitoring:" << path << "fails with status" << status << "on a batch of" << batch.size()
                   << "records; it is set aside and tried in parts";
        stream.refused.AddFailed(std::move(batch));
    } else {
        Settle(stream, std::move(batch), path, status);
    }
    // Before the mark, or a crash between the two would lose what was set aside.
    if (touchesRefused)
        SaveRefused();
    stream.mark = std::max(stream.mark.load(), latest);
    DropBatch(stream);
    SaveState();
    // Only a ping tells a service that refuses these records from one that refuses everything.
    if (JudgesRecords(status))
        m_ping.ForceExpired();
    else
        Report(status, stop);
}

/// Notes one more failure of the stream's batch.
template <typename Item>
bool CThread_FIREMONITORING_client::IsBatchAtFault(FireMonStream<Item>& stream, const std::stop_token& stop)
{
    stream.failing = true;
    if (stream.pingAnswered)
        return true;
    if (stream.nextPing.IsExpired()) {
        stream.pingAnswered = !IsWorthRepeating(Ping(stop));
        stream.nextPing.Restart();
    }
    return false;
}

/// These requests do not put the ping off: it is the ping that notices a loss of the service meanwhile.
template <typename Item>
void CThread_FIREMONITORING_client::RetryRefused(FireMonStream<Item>& stream, const QString& path,
                                                 const std::stop_token& stop)
{
    if (stream.failing)
        return;
    const s_TickTimer budget(kCyclePeriod);
    bool anySettled = false;
    for (int retry = 0; retry < kMostRetriesPerCycle && !stream.refused.IsEmpty() && !budget.IsExpired(); ++retry) {
        const bool isUntried = stream.refused.HasUntried();
        std::vector<Item> part = stream.refused.TakeNext();
        const int status = Post(path, FireMonRequestBody(part, m_settings), stop);
        if (isUntried)
            NoteRefusal(m_refusals, part, status);
        if (!IsFinal(status, part.size())) {
            stream.refused.AddFailed(std::move(part));
            if (status == kNoReply || !stream.refused.HasUntried())
                break;
        } else {
            Settle(stream, std::move(part), path, status);
            if (!JudgesRecords(status))
                Report(status, stop);
            anySettled = true;
        }
    }
    if (anySettled)
        SaveRefused();
}

int CThread_FIREMONITORING_client::Post(const QString& path, const QByteArray& body, const std::stop_token& stop) const
{
    return m_a_Http_Post(ServiceUrl(m_settings.host, m_settings.port, path), body, stop).status;
}

int CThread_FIREMONITORING_client::Ping(const std::stop_token& stop)
{
    m_ping.Restart();
    return Post(kEventsPath, FireMonPingBody(m_settings), stop);
}

void CThread_FIREMONITORING_client::Report(int status, const std::stop_token& stop)
{
    // A request that we broke off ourselves says nothing about the service.
    if (!stop.stop_requested())
        m_exchangeOk.Set(status == kHttpOk && !m_objects.failing && !m_events.failing);
}

void CThread_FIREMONITORING_client::LoadState()
{
    const auto state = ReadObjectFile(kStateFile);
    if (!state)
        return;
    m_objects.mark = StoredMark(*state, kObjectsMarkKey);
    m_events.mark = StoredMark(*state, kEventsMarkKey);
}

void CThread_FIREMONITORING_client::SaveState() const
{
    Json::Value state;
    state[kObjectsMarkKey] = Json::Int64{m_objects.mark};
    state[kEventsMarkKey] = Json::Int64{m_events.mark};
    WriteObjectFile(kStateFile, state);
}

void CThread_FIREMONITORING_client::LoadRefused()
{
    m_objects.refused = {};
    m_events.refused = {};
    const Json::Value stored = ReadObjectFile(kRefusedFile).value_or(Json::Value());
    try {
        FromStoredArray(stored[kRefusedEventsKey], m_events.refused);
        FromStoredArray(stored[kRefusedObjectsKey], m_objects.refused);
    } catch (const Json::Exception& error) {
        qWarning() << "Fire monitoring:" << kRefusedFile << "cannot be read to its end:" << error.what();
    }
}

void CThread_FIREMONITORING_client::SaveRefused() const
{
    if (m_objects.refused.IsEmpty() && m_events.refused.IsEmpty()) {
        QFile::remove(platform::InstallationPath(kRefusedFile));
        return;
    }
    Json::Value stored;
    stored[kRefusedObjectsKey] = ToStoredArray(m_objects.refused);
    stored[kRefusedEventsKey] = ToStoredArray(m_events.refused);
    WriteObjectFile(kRefusedFile, stored);
}
