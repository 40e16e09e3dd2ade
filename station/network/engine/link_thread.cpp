#include "station/network/engine/link_thread.h"

CThread_link::CThread_link(const QString& threadName, const SocketEngineOptions& options)
    : m_options(options), m_thread(threadName)
{
}

void CThread_link::Start()
{
    Stop();
    m_thread.Post([this] { BuildEngine(); });
    m_running = true;
    m_thread.Start();
}

void CThread_link::Stop()
{
    if (!m_running.exchange(false))
        return;
    m_thread.Post([this] { DestroyEngine(); });
    m_thread.Stop();
}

void CThread_link::Post(std::function<void()> task)
{
    if (!m_running)
        return;
    m_thread.Post([this, task = std::move(task)] {
        if (m_engine)
            task();
    });
}

void CThread_link::BuildEngine()
{
    m_engine = new C_SOCKET_native_link(m_options, m_thread.Context());
    const auto publish = [this] { m_snapshot.Set(Engine().Snapshot()); };
    connect(m_engine, &C_SOCKET_native_link::Opened, m_engine, publish);
    connect(m_engine, &C_SOCKET_native_link::Closed, m_engine, publish);
    connect(m_engine, &C_SOCKET_native_link::Checked, m_engine, publish);
    m_portRefused = false;
    connect(m_engine, &C_SOCKET_native_link::Checked, m_engine, [this] { m_portRefused = Engine().IsPortRefused(); });
    Run();
}

void CThread_link::DestroyEngine()
{
    Finish();
    m_engine->Shutdown();
    delete std::exchange(m_engine, nullptr);
}

quint16 PortFromText(const QString& text)
{
    return text.toUShort();
}
