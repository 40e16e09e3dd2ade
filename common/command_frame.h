#pragma once

#include <QByteArray>

#include <cstdint>
#include <optional>

/// The entry mask of '$' packets, which also scrambles commands to devices. The index wraps at 256.
constexpr std::uint8_t EntryMask(unsigned index)
{
    return std::uint8_t(167 * index + 13);
}

constexpr int kCommandRecordSize = 7;
constexpr int kCommandFrameSize = 34;

/// What fills the cipher block after the command; the two programs differ and devices take both.
constexpr std::uint8_t kStationCommandPad = 0x00;
constexpr std::uint8_t kReceiverCommandPad = 0xFF;

struct CommandFrameFields {
    QByteArray command; ///< `kCommandRecordSize` bytes.
    std::uint16_t district = 0;
    std::uint16_t objectNumber = 0;
    std::uint32_t group = 0;
    std::uint16_t counter = 0;   ///< The sender numbers its frames from 0.
    std::uint32_t adminCode = 0; ///< Mixed into both CRCs, never sent.
    std::uint8_t pad = kStationCommandPad;
};

/// The '&' frame that carries one command to a device. Nothing when the key or the command has the wrong length.
std::optional<QByteArray> MakeCommandFrame26(const CommandFrameFields& fields, const QByteArray& deviceKey);
