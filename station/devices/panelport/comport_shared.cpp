#include "station/devices/panelport/comport_shared.h"

#include "common/text/format_text.h"
#include "station/devices/panelport/line_code.h"

namespace {

constexpr std::array kKindTexts = {"e_comport_none", "e_comport_com_", "e_comport_usb_", "e_comport_libusbwin32_",
                                   "e_comport_PKP_libusb"};

bool IsUsbLine(e_comport kind)
{
    return kind == e_comport_usb_ || kind == e_comport_libusbwin32_;
}

} // namespace

QString PortKindText(e_comport kind)
{
    return kKindTexts.at(kind);
}

e_comport PortKindFromText(const QString& text)
{
    const auto found = std::find(kKindTexts.begin(), kKindTexts.end(), text);
    return found == kKindTexts.end() ? e_comport_none : e_comport(found - kKindTexts.begin());
}

void s_comport_shared::Configure(const PanelPortSettings& settings)
{
    if (m_settings.Exchange(settings) != settings)
        WakeWorkers();
}

void s_comport_shared::RequestReopen()
{
    reopenRequest = true;
    WakeWorkers();
}

void s_comport_shared::RequestProbe()
{
    probeRequest = true;
    WakeWorkers();
}

void s_comport_shared::SendPacket(const QByteArray& packet)
{
    output.Push(EncodeLineFrame(packet));
}

void s_comport_shared::NoteFrame(const QByteArray& message)
{
    activity = true;
    if (!message.isEmpty())
        NoteActivity();
}

void s_comport_shared::NoteBytes(const QByteArray& bytes)
{
    if (bytes.contains(kFrameAccepted))
        activity = true;
}

s_comport_stat s_comport_shared::Statistics() const
{
    switch (Kind()) {
    case e_comport_com_:
        return serialStatistics.Get();
    case e_comport_libusbwin32_:
        return usbStatistics.Get();
    default:
        return {};
    }
}

QString s_comport_shared::PortStatusShort() const
{
    const PanelPortSettings settings = Settings();
    if (settings.kind == e_comport_com_)
        return FormatText("%s / %s: %s", settings.name, settings.speed, openResult ? "открыт" : "НЕ УДАЛОСЬ ОТКРЫТЬ");
    return IsUsbLine(settings.kind) ? Statistics().counters.ShortText() : QString();
}

QString s_comport_shared::PortStatusLong() const
{
    const e_comport kind = Kind();
    const s_comport_stat statistics = Statistics();
    QString text = PortKindText(kind) + "\r\n";
    if (kind == e_comport_com_)
        text += statistics.RateText() + statistics.counters.Text();
    else if (IsUsbLine(kind))
        text += statistics.ByteRateText() + statistics.counters.Text();
    return text;
}

void s_comport_shared::WakeWorkers()
{
    serialChanges.Notify();
    usbWakeup.Wake();
}
