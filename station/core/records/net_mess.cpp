#include "station/core/records/net_mess.h"

#include "common/bytes/byte_io.h"

#include <algorithm>

namespace {

// Fields that follow unused bytes.
constexpr int kSourceOffset = 6;
constexpr int kValue8Offset = 8;
constexpr int kCodeOffset = 12;
constexpr int kValue16Offset = 16;
constexpr int kAlarmOffset = 36;
constexpr int kOperatorOffset = 194;

} // namespace

bool s_MessBody::SetRawBytes(const QByteArray& bytes)
{
    const bool fits = bytes.size() <= kMaxRawSize;
    m_abyRaw = fits ? bytes : QByteArray();
    return fits;
}

void s_MessBody::ClearProcessingBits()
{
    m_byFlags &= ~(kMessFlagFilteredOut | kMessFlagNoJournal | kMessFlagRepeat | kMessFlagQuitOnce);
    m_byValue10 = 0;
}

QByteArray s_NetMess::ToImage() const
{
    ByteWriter out;
    out.U8(body.m_byFlags).U8(body.m_chKind).U16(body.m_Addr.NOMER).U8(body.m_Addr.RAZDEL);
    out.PadTo(kSourceOffset).U8(body.m_bySourceWs);
    out.PadTo(kValue8Offset).U16(body.m_wValue8).U8(body.m_byValue10);
    out.PadTo(kCodeOffset).U16(body.m_wCode);
    out.PadTo(kValue16Offset).U16(body.m_wValue16);
    out.PadTo(kAlarmOffset).Bytes(body.m_Alarm.ToImage());
    out.Field(body.m_abyRaw, s_MessBody::kMaxRawSize)
        .U32(std::min<qsizetype>(body.m_abyRaw.size(), s_MessBody::kMaxRawSize));
    return out.U8(zone).PadTo(kOperatorOffset).U16(operatorNumber).Data();
}

std::optional<s_NetMess> s_NetMess::FromImage(const QByteArray& image)
{
    if (image.size() != kImageSize)
        return std::nullopt;

    ByteReader in(image);
    s_NetMess message;
    s_MessBody& body = message.body;
    body.m_byFlags = in.U8();
    body.m_chKind = char(in.U8());
    body.m_Addr = {.NOMER = in.U16(), .RAZDEL = in.U8()};
    in.Seek(kSourceOffset);
    body.m_bySourceWs = in.U8();
    in.Seek(kValue8Offset);
    body.m_wValue8 = in.U16();
    body.m_byValue10 = in.U8();
    in.Seek(kCodeOffset);
    body.m_wCode = in.U16();
    in.Seek(kValue16Offset);
    body.m_wValue16 = in.U16();
    in.Seek(kAlarmOffset);
    body.m_Alarm = s_decoded_six_bytes::FromImage(in.Bytes(s_decoded_six_bytes::kImageSize)).value();
    body.m_abyRaw = in.Bytes(s_MessBody::kMaxRawSize);
    body.m_abyRaw.truncate(int(std::min<std::uint32_t>(in.U32(), s_MessBody::kMaxRawSize)));
    message.zone = in.U8();
    in.Seek(kOperatorOffset);
    message.operatorNumber = in.U16();
    return message;
}
