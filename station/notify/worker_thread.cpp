#include "station/notify/worker_thread.h"

void CThread_xxxx::StartThread(Routine routine)
{
    StopThread();
    m_thread = std::jthread([this, routine = std::move(routine)](const std::stop_token& stop) {
        const std::stop_callback wakeOnQuit(stop, [this] { m_wakeup.Wake(); });
        routine(stop);
    });
}
