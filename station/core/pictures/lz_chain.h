#pragma once

#include <QByteArray>

#include <optional>

/// The container in which earlier versions packed picture files.
struct s_LzChainUnpacker {
    /// Nothing for anything but a sound container that unpacks to at most `maxLength` bytes.
    static std::optional<QByteArray> Unpack(const QByteArray& bytes, qint64 maxLength);
};
