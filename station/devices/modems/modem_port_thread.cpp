#include "station/devices/modems/modem_port_thread.h"

#include "common/text/format_text.h"
#include "platform/serial_ports.h"
#include "station/devices/modems/modem_link_state.h"
#include "station/devices/serial_port.h"

namespace {

constexpr int kBaudRate = 57600;
constexpr int kWriteBlock = 64;
constexpr int kReadBlock = 4096;

} // namespace

void CModemRawWork_Thread::Start()
{
    if (m_thread.IsRunning())
        return;
    m_thread.Post([this] { CreatePort(); });
    m_thread.Start();
    m_link.toModem.SetOnPush([this] { m_thread.Post([this] { Send(); }); });
    m_link.portChanges.SetListener([this] { m_thread.Post([this] { Tend(); }); });
    m_thread.Post([this] { Tend(); });
}

void CModemRawWork_Thread::Stop()
{
    if (!m_thread.IsRunning())
        return;
    m_link.toModem.SetOnPush({});
    m_link.portChanges.SetListener({});
    m_thread.Stop();
    m_link.portOpened = false;
    m_link.Log("CModemRawWork_Thread::run()  done\r\n");
}

void CModemRawWork_Thread::SwitchMode(e_thr_mode mode)
{
    const auto start = platform::MonotonicNow();
    m_thread.Call([&] {
        m_mode = mode;
        ClosePort();
        m_link.currentPort.Set({});
        Tend();
    });
    m_link.Log(FormatText(" ***  %u мс - время перехода в '%s'", (platform::MonotonicNow() - start).count(),
                          mode == e_thr_mode_usual ? "обычный режим" : "режим поиска модемов"));
}

bool CModemRawWork_Thread::SwitchPort(const QString& name)
{
    const auto start = platform::MonotonicNow();
    bool opened = false;
    m_thread.Call([&] {
        ClosePort();
        opened = OpenPort(name);
    });
    m_link.Log(FormatText(" ***  %u мс - время смены/открытия порта на '%s'",
                          (platform::MonotonicNow() - start).count(), name));
    return opened;
}

void CModemRawWork_Thread::CreatePort()
{
    m_mode = e_thr_mode_usual;
    m_port = new CSerialPort(m_thread.Context());
    QObject::connect(m_port, &CSerialPort::Readable, m_port, [this] { ReadStep(); });
    QObject::connect(m_port, &CSerialPort::Lost, m_port, [this] {
        m_link.portOpened = false;
        m_link.Log("port lost: " + m_port->GetPortName());
    });
    m_retryTimer = new platform::Timer([this] { Tend(); }, m_port);
}

void CModemRawWork_Thread::Tend()
{
    // The flag goes last: an exchange that starts after it must find the fresh port, not have its command cleared.
    const bool reopen = m_link.closeportonce;
    if (m_port->IsOpen() && (reopen || !m_link.allow)) {
        m_link.Log((reopen ? "port closed (closeportonce==0):" : "port closed (allow==0):") + m_port->GetPortName());
        ClosePort();
    }
    if (!m_link.allow)
        m_link.currentPort.Set({});
    else if (m_mode == e_thr_mode_usual)
        FollowConfiguredPort();
    else if (!m_port->IsOpen())
        OpenPort(m_link.currentPort.Get());
    if (reopen)
        m_link.closeportonce = false;
    // A station without a modem has nothing to try again; naming a port wakes the thread.
    if (m_mode == e_thr_mode_usual && m_link.ConfiguredPort().isEmpty())
        m_retryTimer->Stop();
    else if (!m_retryTimer->IsActive())
        m_retryTimer->StartOnBeat(kPortRetryPeriod);
}

void CModemRawWork_Thread::FollowConfiguredPort()
{
    const QString configured = m_link.ConfiguredPort();
    if (configured != m_link.currentPort.Get()) {
        ClosePort();
        m_link.currentPort.Set({});
    }
    if (m_port->IsOpen() || configured.isEmpty() || !LookForPort(configured))
        return;
    if (m_attemptLogTimer.RestartIfExpired())
        m_link.Log("com_A==" + configured);
    OpenPort(configured);
}

bool CModemRawWork_Thread::LookForPort(const QString& name)
{
    const auto start = platform::MonotonicNow();
    const bool exists = platform::SerialPortExists(NormalizedPortName(name));
    if (m_lookLogTimer.RestartIfExpired()) {
        m_link.Log(FormatText(" ***  %u мс *** == EnumModemsCOMPorts_inThisThread",
                              (platform::MonotonicNow() - start).count()));
    }
    return exists;
}

bool CModemRawWork_Thread::OpenPort(const QString& name)
{
    m_link.currentPort.Set(name);
    // What was meant for another port, or for this one before it went away, must not be sent now.
    m_link.toModem.Clear();
    m_link.fromModem.Clear();
    if (!m_port->Open({.name = name, .baudRate = kBaudRate, .borrowed = m_mode == e_thr_mode_search}))
        return false;
    m_link.portOpened = true;
    m_link.Log("port opened: " + name);
    return true;
}

void CModemRawWork_Thread::ClosePort()
{
    m_port->Close();
    m_link.portOpened = false;
}

void CModemRawWork_Thread::Send()
{
    while (m_port->IsOpen() && !m_link.toModem.IsEmpty()) {
        const QByteArray bytes = m_link.toModem.Take(kWriteBlock);
        m_link.Log(m_port->GetPortName() + " send ", bytes);
        m_port->Write(bytes);
    }
}

void CModemRawWork_Thread::ReadStep()
{
    for (QByteArray bytes; !(bytes = m_port->Read(kReadBlock)).isEmpty();) {
        m_link.Log(m_port->GetPortName() + " read ", bytes);
        m_link.fromModem.Push(bytes);
        m_link.exchangeWakeup.Wake();
    }
}
