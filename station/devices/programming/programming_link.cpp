#include "station/devices/programming/programming_link.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"
#include "common/threads/event_wait.h"
#include "platform/time/clock.h"
#include "station/core/operator_interface.h"
#include "station/core/text/text_helpers.h"
#include "station/devices/panelport/usb_port.h"

namespace {

enum Command : quint8 {
    kStatus = 0x01,
    kPassword = 0x03,
    kReadMap = 0x04,
    kWriteWhole = 0x06,
    kWritePage = 0x07,
    kConfirmPage = 0x08,
    kFinishWrite = 0x09,
    kReset = 0x0A,
};

constexpr char kYes = 'Y';
constexpr char kDamaged = 'N';
constexpr char kNoHeader = 'O';

constexpr auto kSpeedTestPause = 50ms;
constexpr auto kSpeedTestTimeout = 300ms;
constexpr auto kPasswordTimeout = 1s;
constexpr auto kAnswerTimeout = 2s;
constexpr auto kReplyPause = 100ms;
constexpr auto kImagePause = 200ms;
constexpr auto kPageCommandPause = 10ms;
constexpr auto kPagePause = 3010ms;
/// A panel that asks for no time at all still needs a USB transfer to confirm.
constexpr auto kShortestConfirmation = 100ms;

constexpr int kCrcSize = 2;
constexpr int kPasswordRecordSize = 8;
constexpr int kTrailerSize = kPasswordRecordSize + kCrcSize;
constexpr int kPasswordDigits = 6;
constexpr int kResetRequestSize = 6;
/// The command and the device type; the password follows them.
constexpr int kBytesBeforePassword = 3;

QByteArray Byte(quint8 value)
{
    return QByteArray(1, char(value));
}

QByteArray U24(quint32 value)
{
    return ByteWriter().U32(value).Data().left(3);
}

QByteArray WithLittleCrc(const QByteArray& bytes)
{
    return ByteWriter().Bytes(bytes).U16(Crc16Ccitt(bytes)).Data();
}

bool EndsWithLittleCrc(const QByteArray& bytes)
{
    return WithLittleCrc(bytes.chopped(kCrcSize)) == bytes;
}

bool IsSameModel(const s_PackedDevId& first, const s_PackedDevId& second)
{
    return first.GetId() == second.GetId() && first.GetDataLength() == second.GetDataLength();
}

} // namespace

bool s_fx2_link::DetectSpeed()
{
    const QByteArray pattern = QByteArray::fromHex("007890ED");
    Pause(kSpeedTestPause);
    Request({pattern});
    return Receive(pattern.size(), kSpeedTestTimeout) == pattern;
}

bool s_fx2_link::GetStatus()
{
    Request({Byte(kStatus)});
    QByteArray record = Receive(s_PackedDevId::kHeaderSize, kAnswerTimeout);
    const auto size = s_PackedDevId::SizeOf(record);
    if (!size) {
        Reply(kNoHeader);
        return false;
    }
    record += Receive(*size - record.size(), kAnswerTimeout);
    const bool intact = record.size() == *size && EndsWithLittleCrc(record);
    Reply(intact ? kYes : kDamaged);
    if (!intact)
        return false;
    m_status = s_PackedDevId(record);
    return m_status.IsUsable() && (!m_heldDevice || IsSameModel(*m_heldDevice, m_status));
}

bool s_fx2_link::CheckPassword(const QString& text, bool force)
{
    if (!force && m_password != 0 && m_status.IsPasswordAccepted())
        return true;
    if (text.isEmpty())
        return false;
    m_password = quint32(std::clamp<qint64>(TextToInt64(text.left(kPasswordDigits)), 100000, 999999));
    Request({.bytes = Byte(kPassword) + PasswordRecord(), .shownBytes = kBytesBeforePassword});
    const QByteArray answer = Receive(1, kPasswordTimeout);
    if (answer == Byte(kDamaged) || answer == Byte(kNoHeader))
        m_password = 0;
    if (answer != Byte(kYes))
        return false;
    m_status.MarkPasswordAccepted();
    return true;
}

std::optional<QByteArray> s_fx2_link::ReadMap()
{
    if (m_status.GetDataLength() == 0 || m_status.GetDataLength() > kMaxMapSize || !MayAccessMap())
        return std::nullopt;
    const int mapSize = int(m_status.GetDataLength());
    const int imageSize = mapSize + kTrailerSize;
    const auto progress = m_console.StartProgress({.caption = "Чтение из прибора...", .stopEnabled = false});
    Request({.bytes = Byte(kReadMap), .hiddenAnswerBytes = imageSize});
    const QByteArray image = Receive(imageSize, kAnswerTimeout, progress.get());

    const bool intact = image.size() == imageSize && EndsWithLittleCrc(image);
    Reply(intact ? kYes : kDamaged);
    if (!intact || ByteReader(image, mapSize).U16() != m_status.GetId())
        return std::nullopt;
    return image.left(mapSize);
}

bool s_fx2_link::WriteMap(const QByteArray& map, const QString& passwordText)
{
    if (!GetStatus() || !m_status.AllowsMapAccess() || !CheckPassword(passwordText))
        return false;
    if (quint32(map.size()) != m_status.GetDataLength())
        return false;
    const QByteArray image = WithLittleCrc(map + PasswordRecord());
    return (m_status.PageSize() == 0 ? WriteWhole(image) : WritePages(image)) && FinishWrite();
}

bool s_fx2_link::ResetDevice()
{
    Request({.bytes = (Byte(kReset) + PasswordRecord()).left(kResetRequestSize), .shownBytes = kBytesBeforePassword});
    return ReceiveYes(kAnswerTimeout);
}

bool s_fx2_link::IsOpen() const
{
    return m_usb.rawDeviceOpen && !m_usb.IsQuitting();
}

QByteArray s_fx2_link::PasswordRecord() const
{
    return ByteWriter().U16(m_status.GetId()).Bytes(U24(m_password)).PadTo(kPasswordRecordSize).Data();
}

bool s_fx2_link::WriteWhole(const QByteArray& image)
{
    Request({Byte(kWriteWhole)});
    Send({.bytes = image, .shownBytes = 0});
    Pause(kImagePause);
    return ReceiveDelayedYes();
}

bool s_fx2_link::WritePages(QByteArray image)
{
    const int pageSize = m_status.PageSize();
    const int pages = (image.size() + pageSize - 1) / pageSize;
    image = image.leftJustified(pages * pageSize, '\0');

    const auto progress = m_console.StartProgress({.caption = "Запись в прибор...", .stopEnabled = false});
    for (int page = 0; page < pages; ++page) {
        if (!WritePage(image.mid(page * pageSize, pageSize)) || !ConfirmPage(page * pageSize))
            return false;
        progress->SetPercent((page + 1) * 100 / pages);
    }
    Pause(kImagePause);
    return true;
}

bool s_fx2_link::WritePage(const QByteArray& page)
{
    Request({Byte(kWritePage)});
    Pause(kPageCommandPause);
    Send({.bytes = page, .shownBytes = 0});
    Pause(kPagePause);
    return ReceiveYes(kAnswerTimeout);
}

bool s_fx2_link::ConfirmPage(int offset)
{
    Request({Byte(kConfirmPage) + U24(offset)});
    return ReceiveDelayedYes();
}

bool s_fx2_link::FinishWrite()
{
    Request({Byte(kFinishWrite)});
    return ReceiveDelayedYes();
}

void s_fx2_link::Request(const RawRequest& request)
{
    m_usb.rawInput.Clear();
    Send(request);
}

void s_fx2_link::Send(const RawRequest& request)
{
    if (IsOpen())
        m_usb.rawOutput.Push(request);
}

void s_fx2_link::Reply(char verdict)
{
    Pause(kReplyPause);
    Send({Byte(verdict)});
    Pause(kReplyPause);
}

QByteArray s_fx2_link::Receive(int count, std::chrono::milliseconds timeout, Progress* progress)
{
    const auto arrived = [&] {
        const int size = int(m_usb.rawInput.Size());
        if (progress)
            progress->SetPercent(size * 100 / count);
        return size >= count || !IsOpen();
    };
    WaitInEventLoop(arrived, timeout);
    return m_usb.rawInput.Take(count);
}

bool s_fx2_link::ReceiveYes(std::chrono::milliseconds timeout)
{
    return Receive(1, timeout) == Byte(kYes);
}

bool s_fx2_link::ReceiveDelayedYes()
{
    const QByteArray seconds = Receive(1, kAnswerTimeout);
    if (seconds.isEmpty())
        return false;
    return ReceiveYes(std::max<std::chrono::milliseconds>(quint8(seconds.front()) * 1s, kShortestConfirmation));
}

void s_fx2_link::Pause(std::chrono::milliseconds time) const
{
    WaitInEventLoop([this] { return !IsOpen(); }, time);
}
