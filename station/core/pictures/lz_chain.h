#pragma once

#include <QByteArray>

#include <optional>

/// The container in which earlier versions packed picture files.
struct s_LzChainUnpacker {
    /// Whether the bytes begin with the container's header and have the length that it states.
    static bool HasHeader(const QByteArray& bytes);
    /// Nothing for anything but a sound container that unpacks to at most `maxLength` bytes.
    static std::optional<QByteArray> Unpack(const QByteArray& bytes, qint64 maxLength);
};
