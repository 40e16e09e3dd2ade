#include "station/devices/panelport/device_port.h"

#include "platform/time/timer.h"
#include "station/core/device_programmer.h"
#include "station/core/rights/workstation_number.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/line_code.h"
#include "station/devices/panelport/port_variant.h"

namespace {

constexpr auto kRatePeriod = 1s;

/// Lives and dies on the port's thread.
class PortWorker : public QObject {
public:
    PortWorker(s_comport_shared& shared, QObject* parent) : QObject(parent), m_shared(shared)
    {
        connect(&m_port, &CPortz_port::Received, this, &PortWorker::ReadPass);
        connect(&m_port, &CPortz_port::Lost, this, [this] { m_shared.openResult = false; });
        connect(&m_port, &CPortz_port::ReachesPanel, this, [this](bool does) { m_shared.reachesPanel = does; });
        m_shared.serialChanges.SetListener([this] { Post(&PortWorker::Tend); });
        m_shared.output.SetOnPush([this] { Post(&PortWorker::WriteOutput); });
        m_rateTimer.StartOnBeat(kRatePeriod);
        Tend();
    }

    ~PortWorker() override
    {
        m_shared.serialChanges.SetListener({});
        m_shared.output.SetOnPush({});
        Close();
    }

private:
    void Post(void (PortWorker::*step)()) { QMetaObject::invokeMethod(this, step, Qt::QueuedConnection); }

    /// Brings the port in line with the settings and serves the requests.
    void Tend()
    {
        const PanelPortSettings settings = m_shared.Settings();
        if (std::exchange(m_settings, settings) != settings)
            Close();
        if (settings.kind != e_comport_com_ || settings.name.isEmpty())
            m_retryTimer.Stop();
        else if (!m_retryTimer.IsActive())
            m_retryTimer.StartOnBeat(kPortRetryPeriod);
        if (settings.kind != e_comport_com_)
            return;
        if (m_shared.reopenRequest.exchange(false))
            Close();
        if (!m_port.IsOpen())
            Open();
        if (m_shared.probeRequest.exchange(false))
            m_shared.SendPacket({});
        // What is left from the last moment of a line must not go out whenever it returns.
        if (m_port.IsOpen())
            WriteOutput();
        else
            m_shared.output.Clear();
    }

    void Open()
    {
        // The outside programming tool owns the line while it runs.
        m_shared.openResult =
            !RunDeviceProgrammerOnce(false) && m_port.Open({m_settings.name, m_settings.speed.toInt()});
    }

    void Close()
    {
        if (m_port.IsOpen())
            m_shared.openResult = false;
        m_port.Close();
    }

    void WriteOutput()
    {
        if (!m_port.IsOpen() || m_shared.output.IsEmpty())
            return;
        s_comport_counters pass;
        pass.bytesSent = m_port.Write(m_shared.output.Take());
        Count(pass);
    }

    void ReadPass(const QByteArray& bytes)
    {
        s_comport_counters pass;
        pass.bytesReceived = bytes.size();
        m_shared.NoteBytes(bytes);
        for (const QByteArray& frame : m_finder.FindFrames(bytes, pass))
            Answer(DecodeFrame(frame, pass), pass);
        Count(pass);
    }

    void Answer(const DecodedFrame& frame, s_comport_counters& pass)
    {
        if (frame.verdict == DecodedFrame::Verdict::Unanswered)
            return;
        const bool accepted = frame.verdict == DecodedFrame::Verdict::Accepted;
        m_shared.NoteFrame(frame.message);
        if (!frame.message.isEmpty())
            m_shared.messages.Push(frame.message);
        ++(accepted ? pass.framesAccepted : pass.framesRefused);
        pass.bytesSent += m_port.Write(QByteArray(1, accepted ? kFrameAccepted : kFrameRejected));
    }

    void Count(const s_comport_counters& pass)
    {
        m_shared.serialStatistics.Update([&pass](s_comport_stat& statistics) { statistics.AddBatch(pass); });
    }

    void UpdateRate()
    {
        const auto now = platform::MonotonicNow();
        const auto elapsed = now - std::exchange(m_rateStart, now);
        m_shared.serialStatistics.Update(
            [elapsed](s_comport_stat& statistics) { statistics.messages.Update(elapsed); });
    }

    s_comport_shared& m_shared;
    PanelPortSettings m_settings;
    CPortz_port m_port;
    FrameFinder m_finder{FrameFinder::Line::Serial};
    platform::Timer m_retryTimer{[this] { Tend(); }};
    platform::Timer m_rateTimer{[this] { UpdateRate(); }};
    std::chrono::milliseconds m_rateStart = platform::MonotonicNow();
};

} // namespace

void CPKPDevicePort::Start()
{
    if (IsOn())
        return;
    m_thread.Post([this] { new PortWorker(m_shared, m_thread.Context()); });
    m_thread.Start();
}

void CPKPDevicePort::StopThreads()
{
    m_thread.Stop();
}

void CPKPDevicePort::CheckRole(quint8 workstationNumber)
{
    if (!WsNum_IsServer(workstationNumber))
        StopThreads();
}
