#include "common/alarm_record.h"

#include "common/bytes/byte_io.h"

namespace {

/// The first flag goes to bit 0.
std::uint8_t PackFlags(std::initializer_list<bool> flags)
{
    unsigned bits = 0;
    unsigned position = 0;
    for (const bool flag : flags)
        bits |= unsigned(flag) << position++;
    return std::uint8_t(bits);
}

/// Hands out the bits of a flag byte from bit 0 upwards.
class FlagReader {
public:
    explicit FlagReader(std::uint8_t bits) : m_bits(bits) {}

    bool Next() { return (std::exchange(m_bits, m_bits >> 1) & 1) != 0; }

    /// An absent value still has its bytes in the image; the next bit says whether they count.
    template <typename T>
    std::optional<T> IfNext(const T& value)
    {
        return Next() ? std::optional(value) : std::nullopt;
    }

private:
    unsigned m_bits;
};

void WriteAttributes(ByteWriter& out, const AlarmAttributes& atr)
{
    const s_object_address& address = atr.uniqnum.address;
    const AlarmContactId cid = atr.CID_.value_or(AlarmContactId{});
    const AlarmDeviceInfo info = atr.devinfo_.value_or(AlarmDeviceInfo{});

    out.U16(address.d).U32(address.n).U32(address.gr).U16(address.p).Fill(4).U64(atr.uniqnum.IMEIorMAC);
    out.U32(atr.kyrMesCod).U8(atr.dataBits).U32(atr.dataWord);
    out.U8(PackFlags({bool(atr.ZoneNum), bool(atr.ZoneMask), bool(atr.CID_), bool(atr.UserNum), bool(atr.devinfo_)}));
    out.U16(atr.ZoneNum.value_or(0)).U32(atr.ZoneMask.value_or(0));
    out.U8(cid.qualifier).U16(cid.code).U8(cid.group).U8(cid.userOrZone);
    out.U16(atr.UserNum.value_or(0));
    out.U8(info.type).U8(info.versionMajor).U8(info.versionMinor);
}

AlarmAttributes ReadAttributes(ByteReader& in)
{
    AlarmAttributes atr;
    atr.uniqnum.address = {.d = in.U16(), .n = in.U32(), .gr = in.U32(), .p = in.U16()};
    in.Skip(4);
    atr.uniqnum.IMEIorMAC = in.U64();
    atr.kyrMesCod = in.U32();
    atr.dataBits = in.U8();
    atr.dataWord = in.U32();

    FlagReader present(in.U8());
    atr.ZoneNum = present.IfNext(in.U16());
    atr.ZoneMask = present.IfNext(in.U32());
    atr.CID_ =
        present.IfNext(AlarmContactId{.qualifier = in.U8(), .code = in.U16(), .group = in.U8(), .userOrZone = in.U8()});
    atr.UserNum = present.IfNext(in.U16());
    atr.devinfo_ = present.IfNext(AlarmDeviceInfo{.type = in.U8(), .versionMajor = in.U8(), .versionMinor = in.U8()});
    return atr;
}

void WriteContent(ByteWriter& out, const AlarmContent& content)
{
    WriteAttributes(out, content.atr);
    out.U8(PackFlags(
        {bool(content.pk_rnd), bool(content.pk_counter), content.time_dev_was_null, content.time_dev_was_old}));
    out.U8(content.pk_rnd.value_or(0)).U8(content.pk_counter.value_or(0));
    for (const std::uint8_t byte : content.time_dev_utc.bytes)
        out.U8(byte);
}

AlarmContent ReadContent(ByteReader& in)
{
    AlarmContent content;
    content.atr = ReadAttributes(in);
    FlagReader flags(in.U8());
    content.pk_rnd = flags.IfNext(in.U8());
    content.pk_counter = flags.IfNext(in.U8());
    content.time_dev_was_null = flags.Next();
    content.time_dev_was_old = flags.Next();
    for (std::uint8_t& byte : content.time_dev_utc.bytes)
        byte = in.U8();
    return content;
}

void WriteChannel(ByteWriter& out, const AlarmChannel& channel)
{
    out.U8(channel.CanPRI)
        .U8(channel.CanPER)
        .U8(channel.SigLvlRsv)
        .U8(channel.SigLvlGSM)
        .U8(channel.Low4BitsForPID)
        .Fill(1);
    out.U16(channel.PackID).U32(channel.UDP_IP__).U16(channel.UDP_PORT);
    out.U8(PackFlags({bool(channel.srcRetr_), bool(channel.srcOrpu_), bool(channel.levelForRD)}));
    for (const auto& source : {channel.srcRetr_, channel.srcOrpu_})
        out.U8(source ? source->first : 0).U8(source ? source->second : 0);
    out.U8(channel.levelForRD.value_or(0));
}

AlarmChannel ReadChannel(ByteReader& in)
{
    AlarmChannel channel;
    channel.CanPRI = in.U8();
    channel.CanPER = in.U8();
    channel.SigLvlRsv = in.U8();
    channel.SigLvlGSM = in.U8();
    channel.Low4BitsForPID = in.U8();
    in.Skip(1);
    channel.PackID = in.U16();
    channel.UDP_IP__ = in.U32();
    channel.UDP_PORT = in.U16();

    FlagReader present(in.U8());
    channel.srcRetr_ = present.IfNext(AlarmRelaySource{.first = in.U8(), .second = in.U8()});
    channel.srcOrpu_ = present.IfNext(AlarmRelaySource{.first = in.U8(), .second = in.U8()});
    channel.levelForRD = present.IfNext(in.U8());
    return channel;
}

} // namespace

QByteArray s_decoded_six_bytes::ToImage() const
{
    ByteWriter out;
    out.U8(PackFlags({bIsCorrect, CF_Shser, MODEM_REG, IsNewMes, noFeedBack})).Fill(3);
    out.U32(m_AdminPassw_fromIPReceiver).U8(HDR);
    WriteContent(out, CONT);
    WriteChannel(out, CHAN);
    return out.U8(PackMesIndex).U8(PackVariant).PadTo(kImageSize).Data();
}

std::optional<s_decoded_six_bytes> s_decoded_six_bytes::FromImage(const QByteArray& image)
{
    if (image.size() != kImageSize)
        return std::nullopt;

    ByteReader in(image);
    s_decoded_six_bytes record;
    FlagReader flags(in.U8());
    for (bool* flag : {&record.bIsCorrect, &record.CF_Shser, &record.MODEM_REG, &record.IsNewMes, &record.noFeedBack})
        *flag = flags.Next();
    in.Skip(3);
    record.m_AdminPassw_fromIPReceiver = in.U32();
    record.HDR = in.U8();
    record.CONT = ReadContent(in);
    record.CHAN = ReadChannel(in);
    record.PackMesIndex = in.U8();
    record.PackVariant = in.U8();
    return record;
}
