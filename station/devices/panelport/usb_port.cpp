#include "station/devices/panelport/usb_port.h"

#include "common/text/format_text.h"
#include "common/threads/tick_timer.h"
#include "station/core/device_programmer.h"
#include "station/core/text/hex_text.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/devices/panelport/libusb_binding.h"
#include "station/devices/panelport/line_code.h"
#include "station/devices/serial_port.h"

namespace {

using Reset = PanelUsbDevice::Reset;

constexpr quint16 kVendorId = 0x04D8;
constexpr std::array<quint16, 2> kProductIds = {0x00DF, 0x00DA};
constexpr int kDumpLineBytes = 16;
constexpr auto kRatePeriod = 1s;

QString Stamped(const QString& text)
{
    return platform::LocalNow().time().toString("HH:mm:ss.zzz : ") + text;
}

/// What both flavours share: finding the panel, and letting go of it after a failed transfer.
class UsbFlavour {
protected:
    UsbFlavour(CPKPUsbPort& port, s_comport_shared& shared, const s_libusb0& usb)
        : m_port(port), m_shared(shared), m_device(usb), m_usb(usb)
    {
    }

    bool Serves(e_comport kind) const { return !m_port.IsQuitting() && m_shared.Kind() == kind; }

    /// Without a panel, sleeps until the next attempt is due.
    bool EnsureOpen()
    {
        if (!m_device.IsOpen() && m_openTimer.RestartIfExpired())
            OpenPanel();
        if (!m_device.IsOpen())
            m_shared.usbWakeup.WaitFor(m_openTimer.TimeToExpiry());
        return m_device.IsOpen();
    }

    /// The number of bytes written. `failure` is the log text of an error, with a place for its code.
    int Write(const QByteArray& bytes, const char* failure)
    {
        return m_device.IsOpen() ? Checked(m_device.BulkWrite(bytes), failure).size() : 0;
    }

    /// Waits up to 10 ms for the panel, which is what paces the loops.
    QByteArray Read() { return m_device.IsOpen() ? Checked(m_device.BulkRead(), "read errorcode = %d") : QByteArray(); }

    CPKPUsbPort& m_port;
    s_comport_shared& m_shared;
    PanelUsbDevice m_device;

private:
    void OpenPanel()
    {
        if (!m_usb.IsComplete() || RunDeviceProgrammerOnce(false))
            return;
        m_usb.FindBussesAndDevices();
        for (std::size_t i = 0; i < kProductIds.size(); ++i) {
            if (m_device.Open(kVendorId, kProductIds[i])) {
                m_port.LogText(FormatText("DEVICE.Open() %u", i + 1));
                return;
            }
        }
    }

    QByteArray Checked(const PanelUsbDevice::Transfer& transfer, const char* failure)
    {
        if (transfer.errorCode != 0) {
            m_port.LogText(FormatText(failure, transfer.errorCode));
            m_device.Close(Reset::Yes);
            m_port.LogText("Close(1)");
            m_openTimer.Restart();
        }
        return transfer.bytes;
    }

    const s_libusb0& m_usb;
    s_TickTimer m_openTimer = s_TickTimer::Expired(kPortRetryPeriod);
};

class RawFlavour : UsbFlavour {
public:
    RawFlavour(CPKPUsbPort& port, s_comport_shared& shared, const s_libusb0& usb) : UsbFlavour(port, shared, usb) {}

    void Run()
    {
        while (Serves(e_comport_PKP_libusb)) {
            if (EnsureOpen())
                Pass();
            if (!m_device.IsOpen())
                ForgetDevice();
        }
        ForgetDevice();
    }

private:
    void Pass()
    {
        m_port.rawDeviceOpen = true;
        if (const auto request = m_port.rawOutput.TakeOldest())
            Send(*request);
        const QByteArray bytes = Read();
        m_port.HexDumpLine("read: ", bytes, m_hiddenBytes);
        m_hiddenBytes = std::max(0, m_hiddenBytes - int(bytes.size()));
        m_port.rawInput.Push(bytes);
    }

    void Send(const RawRequest& request)
    {
        m_hiddenBytes += request.hiddenAnswerBytes;
        m_port.HexDumpLine("writ: ", request.bytes, 0, request.shownBytes);
        for (int at = 0; at < request.bytes.size() && !m_port.IsQuitting(); at += PanelUsbDevice::kMaxTransfer)
            Write(request.bytes.mid(at, PanelUsbDevice::kMaxTransfer), "writ errorcode = %d");
    }

    /// The rest of a broken-off write must not reach the panel that is plugged in next.
    void ForgetDevice()
    {
        m_port.rawDeviceOpen = false;
        m_port.rawOutput.Clear();
        m_hiddenBytes = 0;
    }

    int m_hiddenBytes = 0;
};

class LineCodeFlavour : UsbFlavour {
public:
    LineCodeFlavour(CPKPUsbPort& port, s_comport_shared& shared, const s_libusb0& usb) : UsbFlavour(port, shared, usb)
    {
    }

    void Run()
    {
        while (Serves(e_comport_libusbwin32_)) {
            ServeRequests();
            if (EnsureOpen())
                Pass();
            else
                m_shared.output.Clear();
            ReportOpen(m_device.IsOpen());
            if (m_rateTimer.RestartIfExpired())
                PublishCounters();
        }
        // The serial worker may already have opened its own port.
        if (m_shared.Kind() != e_comport_com_)
            m_shared.openResult = m_shared.reachesPanel = false;
    }

private:
    void ReportOpen(bool open)
    {
        if (m_shared.Kind() == e_comport_libusbwin32_)
            m_shared.openResult = m_shared.reachesPanel = open;
    }

    void ServeRequests()
    {
        if (m_port.resetRequest.exchange(false))
            m_device.Close(Reset::Yes);
        if (m_shared.probeRequest.exchange(false) && m_device.IsOpen())
            m_shared.SendPacket({});
        if (m_shared.reopenRequest.exchange(false))
            m_device.Close(Reset::Yes);
    }

    void Pass()
    {
        if (const QByteArray output = m_shared.output.Take(); !output.isEmpty()) {
            m_port.HexDumpLine("writ: ", output);
            m_counters.bytesSent += Write(output, "Write errorcode = %d");
        }
        const QByteArray bytes = Read();
        m_counters.bytesReceived += bytes.size();
        m_shared.NoteBytes(bytes);
        m_port.HexDumpLine("read ", bytes);
        for (const QByteArray& frame : m_finder.FindFrames(bytes, m_counters)) {
            const DecodedFrame decoded = DecodeTetradFrame(frame, m_counters);
            if (decoded.verdict == DecodedFrame::Verdict::Accepted)
                Accept(decoded.message);
            else
                Reject(decoded.error);
        }
    }

    void Accept(const QByteArray& message)
    {
        m_shared.NoteFrame(message);
        if (!message.isEmpty())
            m_port.messages.Push(message);
        m_port.LogTraffic(FormatText("<------ answer %02X", int(kFrameAccepted)));
        ++m_counters.framesAccepted;
        m_counters.bytesSent += Write(QByteArray(1, kFrameAccepted), "Write errorcode = %d");
    }

    void Reject(const QString& cause)
    {
        m_port.LogTraffic(FormatText("<------ answer %02X , cause: %s", int(kFrameRejected), cause));
        ++m_counters.framesRefused;
        m_counters.bytesSent += Write(QByteArray(1, kFrameRejected), "errorcode = %d");
    }

    void PublishCounters()
    {
        m_counters.bytesPerSecond = m_counters.bytesReceived - m_counters.bytesAtLastSecond;
        m_counters.maxBytesPerSecond = std::max(m_counters.maxBytesPerSecond, m_counters.bytesPerSecond);
        m_counters.bytesAtLastSecond = m_counters.bytesReceived;
        m_shared.usbStatistics.Update([this](s_comport_stat& statistics) { statistics.counters = m_counters; });
    }

    FrameFinder m_finder{FrameFinder::Line::Usb};
    s_comport_counters m_counters;
    s_TickTimer m_rateTimer{kRatePeriod};
};

} // namespace

CPKPUsbPort::CPKPUsbPort(s_comport_shared& shared, QString libraryName)
    : m_shared(shared), m_libraryName(std::move(libraryName))
{
}

void CPKPUsbPort::Start()
{
    Stop();
    m_quit = false;
    m_thread = std::thread([this] { WorkerLoop(); });
}

void CPKPUsbPort::SetQuit()
{
    m_quit = true;
    m_shared.usbWakeup.Wake();
}

void CPKPUsbPort::Stop()
{
    SetQuit();
    if (m_thread.joinable())
        m_thread.join();
}

void CPKPUsbPort::HexDumpLine(const QString& prefix, const QByteArray& bytes, int shownFrom, int shownTo)
{
    for (int start = 0; start < bytes.size(); start += kDumpLineBytes) {
        QString line = prefix;
        for (int i = start; i < std::min(start + kDumpLineBytes, int(bytes.size())); ++i)
            line += ' ' + (i >= shownFrom && i < shownTo ? TwoDigitCodeText(quint8(bytes[i])) : QString("**"));
        LogTraffic(line);
    }
}

void CPKPUsbPort::LogTraffic(const QString& text)
{
    trafficLog.Push(Stamped(text));
}

void CPKPUsbPort::LogText(const QString& text)
{
    LogTraffic(text);
    eventLog.Push(Stamped(text));
}

void CPKPUsbPort::WorkerLoop()
{
    const s_libusb0 usb(m_libraryName);
    while (!m_quit) {
        const e_comport kind = m_shared.Kind();
        if (kind == e_comport_libusbwin32_)
            LineCodeFlavour(*this, m_shared, usb).Run();
        else if (kind == e_comport_PKP_libusb)
            RawFlavour(*this, m_shared, usb).Run();
        else
            m_shared.usbWakeup.Wait();
    }
}
