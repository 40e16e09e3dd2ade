#include "station/devices/panelport/line_code.h"

#include "common/bytes/crc16.h"
#include "common/text/format_text.h"
#include "station/core/comport_stat.h"

namespace {

using Verdict = DecodedFrame::Verdict;

enum Tag { kLowTetrad = 0, kFirst = 1, kHighTetrad = 2, kLast = 3 };

constexpr char kFrameStart = 0x01;
constexpr int kCrcSize = 2;

int TagOf(char byte)
{
    return byte & 0x0F;
}

int TetradOf(char byte)
{
    return quint8(byte) >> 4;
}

char LineByte(int tetrad, Tag tag)
{
    return char((tetrad & 0x0F) << 4 | tag);
}

bool IsFlag(char byte)
{
    return TagOf(byte) > kLast;
}

bool IsFramed(const QByteArray& frame)
{
    return frame.size() >= 2 && TagOf(frame.front()) == kFirst && TagOf(frame.back()) == kLast;
}

bool CarriesCrc(const QByteArray& message)
{
    return message.size() > kCrcSize && message.front() != 6 && message.front() != 7 && message.front() != 9;
}

DecodedFrame Rejected(const QString& error)
{
    return {Verdict::Rejected, {}, error};
}

DecodedFrame CheckSums(const QByteArray& frame, const QByteArray& message, s_comport_counters& counters)
{
    int sum = 0;
    for (const char byte : frame)
        sum = (sum + TetradOf(byte)) & 0x0F;
    if (sum != 0) {
        ++counters.badCrc1;
        return Rejected(FormatText("crc по тертадам неверная (0x%X)", sum));
    }
    if (CarriesCrc(message) && !EndsWithCrc16(message)) {
        ++counters.badCrc2;
        return Rejected("crc16 собранного сообщения неверная");
    }
    return {Verdict::Accepted, message};
}

/// Puts the tetrads of a frame together. `onHalfByte` is the verdict when the last high tetrad has no low one.
DecodedFrame Assemble(const QByteArray& frame, Verdict onHalfByte, s_comport_counters& counters)
{
    QByteArray message;
    bool awaitsLow = false;
    for (const char byte : frame.mid(1, frame.size() - 2)) {
        if (TagOf(byte) == kHighTetrad && awaitsLow)
            return Rejected(FormatText("повтор старшей тетрады на байте 0x%02X", quint8(byte)));
        if (TagOf(byte) == kLowTetrad && !awaitsLow)
            return Rejected(FormatText("нет предшествующей старшей тетрады для байта 0x%02X", quint8(byte)));

        if (TagOf(byte) == kHighTetrad)
            message += char(TetradOf(byte) << 4);
        else if (TagOf(byte) == kLowTetrad)
            message.back() = char(message.back() | TetradOf(byte));
        else
            return Rejected("need parse_NEW_getAnswersFlags_removeEmThan");
        awaitsLow = !awaitsLow;
    }
    if (awaitsLow)
        return {onHalfByte, {}, "нет завершающей младшей для байта"};
    return CheckSums(frame, message, counters);
}

} // namespace

QByteArray EncodeLineFrame(const QByteArray& message)
{
    QByteArray frame(1, kFrameStart);
    int sum = 0;
    for (const char byte : message) {
        const int high = quint8(byte) >> 4;
        const int low = byte & 0x0F;
        frame.append(LineByte(high, kHighTetrad)).append(LineByte(low, kLowTetrad));
        sum += high + low;
    }
    return frame + LineByte(-sum, kLast);
}

DecodedFrame DecodeFrame(const QByteArray& frame, s_comport_counters& counters)
{
    QByteArray withoutFlags;
    std::remove_copy_if(frame.begin(), frame.end(), std::back_inserter(withoutFlags), IsFlag);
    counters.flags += frame.size() - withoutFlags.size();
    if (!IsFramed(frame)) {
        counters.unformatted += frame.size();
        return {};
    }
    const DecodedFrame decoded = Assemble(withoutFlags, Verdict::Unanswered, counters);
    const bool tooShort = !decoded.message.isEmpty() && decoded.message.size() <= kCrcSize;
    return tooShort ? DecodedFrame() : decoded;
}

DecodedFrame DecodeTetradFrame(const QByteArray& frame, s_comport_counters& counters)
{
    return IsFramed(frame) ? Assemble(frame, Verdict::Rejected, counters) : DecodedFrame();
}

QByteArrayList FrameFinder::FindFrames(const QByteArray& bytes, s_comport_counters& counters)
{
    QByteArrayList frames;
    int strayBytes = 0;
    for (const char byte : bytes) {
        if (m_line == Line::Usb && IsFlag(byte)) {
            ++counters.flags;
            continue;
        }
        const bool restarts = TagOf(byte) == kFirst && !m_pending.isEmpty();
        if (restarts || m_pending.size() >= kMaxFrameSize)
            DropPending(counters);

        if (byte == kFrameStart || (restarts && m_line == Line::Serial)) {
            m_pending += byte;
            // On a serial line the panel's one-byte answers stand between its frames; they are not noise.
            if (m_line == Line::Serial)
                strayBytes = 0;
        } else if (m_pending.isEmpty()) {
            ++strayBytes;
            counters.flags += IsFlag(byte);
        } else {
            m_pending += byte;
            if (TagOf(byte) == kLast)
                frames << std::exchange(m_pending, {});
        }
    }
    counters.unformatted += strayBytes;
    return frames;
}

void FrameFinder::DropPending(s_comport_counters& counters)
{
    counters.flags += std::count_if(m_pending.cbegin(), m_pending.cend(), IsFlag);
    counters.unformatted += m_pending.size();
    m_pending.clear();
}
