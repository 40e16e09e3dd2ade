/*
 * Answers programming requests from the USB line and wraps messages into line bytes and TCP
 * blocks. ServeRequests gathers input in m_input, cuts it into requests by their first byte and
 * passes each answer through tamper before writing it. A write collects its data in image, either
 * whole with 0x06 or page by page with 0x07 and then 0x08; map changes only when 0x09 finds the
 * size and CRC right.
 */
#include "tests/support/devices/fake_panel.h"

#include "common/bytes/byte_io.h"
#include "common/bytes/crc16.h"

namespace {

// Two bytes of device type, four of password, two zero bytes and two of CRC, as the answer to 0x04
// appends them to the map.
constexpr int kTrailerSize = 10;
constexpr auto kYesAfterWait = "\x05Y";

QByteArray WithLowByteFirstCrc(const QByteArray& bytes)
{
    const quint16 crc = Crc16Ccitt(bytes);
    return bytes + char(crc & 0xFF) + char(crc >> 8);
}

quint32 U24At(const QByteArray& bytes, int offset)
{
    return ByteReader(bytes.mid(offset, 3) + '\0').U32();
}

} // namespace

QByteArray PanelFrame(const QByteArray& message)
{
    QByteArray digits = "01";
    int sum = 0;
    const QByteArray tetrads = message.toHex();
    for (int i = 0; i < tetrads.size(); ++i) {
        digits += tetrads.mid(i, 1) + (i % 2 == 0 ? '2' : '0');
        sum += tetrads.mid(i, 1).toInt(nullptr, 16);
    }
    // Example for the byte 0x41: the digits 4 and 1 give 42 and 10, their sum 5 needs 11 to reach
    // 16, and the result is 01 42 10 B3.
    return QByteArray::fromHex(digits + QByteArray::number((16 - sum % 16) % 16, 16) + '3');
}

QByteArray PanelFrameWithCrc(const QByteArray& message)
{
    return PanelFrame(WithCrc16(message));
}

QByteArray PanelTcpBlock(const QByteArray& lineBytes)
{
    return WithLowByteFirstCrc(ByteWriter().U16Be(0x24FF).U32(lineBytes.size()).Bytes(lineBytes).Data());
}

FakePanel::FakePanel(quint16 deviceType, QByteArray map, int pageSize)
    : deviceType(deviceType), map(std::move(map)), pageSize(pageSize)
{
    line.onReadable = [this] { ServeRequests(); };
}

void FakePanel::ServeRequests()
{
    m_input += line.ReadAvailable();
    // An incomplete request stays in m_input until a later call brings the rest.
    while (!m_input.isEmpty() && m_input.size() >= RequestSize(m_input.front())) {
        const QByteArray request = m_input.left(RequestSize(m_input.front()));
        m_input.remove(0, request.size());
        if (QByteArray("YNO").contains(request.front())) {
            replies += request;
            continue;
        }
        commands += request.front();
        QByteArray answer = Answer(request);
        tamper(request.front(), answer);
        line.Write(answer);
    }
}

int FakePanel::RequestSize(quint8 command) const
{
    const std::map<quint8, int> sizes = {
        {0x00, 4}, {0x03, 9}, {0x06, 1 + map.size() + kTrailerSize}, {0x07, 1 + pageSize}, {0x08, 4}, {0x0A, 6}};
    return sizes.contains(command) ? sizes.at(command) : 1;
}

QByteArray FakePanel::Answer(const QByteArray& request)
{
    switch (request.front()) {
    case 0x00:
        return request;
    case 0x01:
        return Status();
    case 0x03:
    case 0x0A:
        return KnowsPassword(request) ? "Y" : "N";
    case 0x04:
        return WithLowByteFirstCrc(ByteWriter().Bytes(map).U16(deviceType).U32(passwords.front()).U16(0).Data());
    case 0x06:
        image = request.mid(1);
        return kYesAfterWait;
    case 0x07:
        m_page = request.mid(1);
        return "Y";
    case 0x08:
        pageOffsets.push_back(int(U24At(request, 1)));
        // Keeps what lies before the offset and drops the rest, so pages must come in rising
        // order; offset 0 starts a new image.
        image = image.left(pageOffsets.back()) + m_page;
        return kYesAfterWait;
    case 0x09:
        return TakeImage() ? kYesAfterWait : "\x05N";
    default:
        return "O";
    }
}

QByteArray FakePanel::Status() const
{
    const bool longForm = pageSize != 0;
    ByteWriter status;
    // The second byte counts what follows it: 15 bytes and 2 of CRC in the long form, one byte
    // less in the short one.
    status.U8(longForm ? 2 : 1).U8(longForm ? 17 : 16).U16(deviceType).U8(0).Bytes(oldestProgrammer).U8(statusFlags);
    status.U16(quint16(map.size())).U8(quint8(map.size() >> 16)).U16(pageSize).Fill(longForm ? 3 : 2);
    return WithLowByteFirstCrc(status.Data());
}

bool FakePanel::KnowsPassword(const QByteArray& request) const
{
    return ByteReader(request, 1).U16() == deviceType && std::ranges::count(passwords, U24At(request, 3)) > 0;
}

bool FakePanel::TakeImage()
{
    // Cuts off the padding of the last page: for a 100-byte map and 64-byte pages, 128 bytes
    // arrive and 110 count.
    const QByteArray unpadded = image.left(map.size() + kTrailerSize);
    if (unpadded.size() != map.size() + kTrailerSize || WithLowByteFirstCrc(unpadded.chopped(2)) != unpadded)
        return false;
    map = image.left(map.size());
    return true;
}
