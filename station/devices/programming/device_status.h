#pragma once

#include <QByteArray>

#include <optional>

/// What a control panel answers to the programmer's status request.
class s_PackedDevId {
public:
    static constexpr int kHeaderSize = 2;

    /// The size of the record that begins with this header; nothing for an unknown one.
    static std::optional<int> SizeOf(const QByteArray& header);

    /// Every field of an empty record, or of one of an unknown kind, is 0.
    s_PackedDevId() = default;
    explicit s_PackedDevId(const QByteArray& record);

    /// The device type: 224 is the KYR2000, 232 its version 8.
    quint16 GetId() const { return m_id; }
    /// The size of the parameter map.
    quint32 GetDataLength() const { return m_mapSize; }
    /// 0 when the map is written in one piece.
    int PageSize() const { return m_pageSize; }

    /// The device is in a state to be programmed, and by a programmer as old as this one.
    bool IsUsable() const;
    bool AllowsMapAccess() const;
    bool IsPasswordAccepted() const;
    void MarkPasswordAccepted();

private:
    bool m_known = false;
    quint16 m_id = 0;
    int m_oldestProgrammer = 0;
    quint8 m_flags = 0;
    quint32 m_mapSize = 0;
    int m_pageSize = 0;
};
