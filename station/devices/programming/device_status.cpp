#include "station/devices/programming/device_status.h"

#include "common/bytes/byte_io.h"

namespace {

constexpr quint8 kAccessBits = 0x03;
constexpr quint8 kAccessRefused = 0x02;
constexpr quint8 kUnusableBits = 0x64;
constexpr quint8 kPasswordAccepted = 0x80;

constexpr int VersionOf(int year, int month, int day)
{
    return year % 100 << 16 | month << 8 | day;
}

/// "Mar 18 2020": the revision of the protocol that the station speaks, not the day it was built.
constexpr int kProgrammerVersion = VersionOf(2020, 3, 18);

} // namespace

std::optional<int> s_PackedDevId::SizeOf(const QByteArray& header)
{
    if (header != "\x01\x10" && header != "\x02\x11")
        return std::nullopt;
    return kHeaderSize + header.back();
}

s_PackedDevId::s_PackedDevId(const QByteArray& record)
{
    ByteReader reader(record);
    const quint8 kind = reader.U8();
    m_known = kind == 1 || kind == 2;
    if (!m_known)
        return;
    reader.Skip(1);
    m_id = reader.U16();
    reader.Skip(1);
    const int year = reader.U8();
    const int month = reader.U8();
    m_oldestProgrammer = VersionOf(year, month, reader.U8());
    m_flags = reader.U8();
    m_mapSize = reader.U16();
    m_mapSize |= quint32(reader.U8()) << 16;
    m_pageSize = reader.U16();
}

bool s_PackedDevId::IsUsable() const
{
    return m_known && (m_flags & kUnusableBits) == 0 && m_oldestProgrammer <= kProgrammerVersion;
}

bool s_PackedDevId::AllowsMapAccess() const
{
    return m_known && (m_flags & kAccessBits) != kAccessRefused;
}

bool s_PackedDevId::IsPasswordAccepted() const
{
    return (m_flags & kPasswordAccepted) != 0;
}

void s_PackedDevId::MarkPasswordAccepted()
{
    m_flags |= kPasswordAccepted;
}
