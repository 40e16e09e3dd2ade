#pragma once

#include "common/device_identity.h"
#include "common/device_time.h"

#include <QByteArray>

#include <cstdint>
#include <optional>

struct AlarmContactId {
    std::uint8_t qualifier = 0; ///< 1 for the digit "3" (restore, closing), 0 for "1".
    std::uint16_t code = 0;
    std::uint8_t group = 0;
    std::uint8_t userOrZone = 0; ///< "CID_user_or_zone".

    auto operator<=>(const AlarmContactId&) const = default;
};

struct AlarmDeviceInfo {
    static constexpr std::uint8_t kUnknownType = 63;

    std::uint8_t type = kUnknownType;
    std::uint8_t versionMajor = 0;
    std::uint8_t versionMinor = 0;

    auto operator<=>(const AlarmDeviceInfo&) const = default;
};

/// The two numbers that a repeater adds to a message it passes on.
struct AlarmRelaySource {
    std::uint8_t first = 0;
    std::uint8_t second = 0;

    bool operator==(const AlarmRelaySource&) const = default;
};

/// Who reported what.
struct AlarmAttributes {
    s_MessSourceId uniqnum;
    std::uint32_t kyrMesCod = 0; ///< The devices' own message code.
    std::uint32_t dataWord = 0;  ///< "DtBt_"[0]: a zone, user, mask or parameter.
    std::uint8_t dataBits = 0;   ///< "DtBt_"[1]: 0 (no data), 8 or 16.
    std::optional<std::uint16_t> ZoneNum;
    std::optional<std::uint32_t> ZoneMask;
    std::optional<AlarmContactId> CID_;
    std::optional<std::uint16_t> UserNum;
    std::optional<AlarmDeviceInfo> devinfo_;

    auto operator<=>(const AlarmAttributes&) const = default;
};

struct AlarmContent {
    AlarmAttributes atr;
    std::optional<std::uint8_t> pk_rnd;
    std::optional<std::uint8_t> pk_counter;
    bool time_dev_was_null = false; ///< The device sent no time and the receiver put in its own.
    bool time_dev_was_old = false;  ///< The message reached the receiver late.
    s_bcd_datetime time_dev_utc;

    bool operator==(const AlarmContent&) const = default;
};

/// Values of `AlarmChannel::CanPER`. Those between the first two are GSM modems.
constexpr std::uint8_t kEthernetChannel = 0;
constexpr std::uint8_t kWifiChannel = 15;
constexpr std::uint8_t kControlPanelChannel = 126;
constexpr std::uint8_t kRadioChannel = 127;

/// How the message travelled.
struct AlarmChannel {
    static constexpr std::uint8_t kNoChannel = 255;

    std::uint8_t CanPRI = kNoChannel;
    std::uint8_t CanPER = kEthernetChannel;
    std::uint8_t SigLvlRsv = 0;
    std::uint8_t SigLvlGSM = 0;
    std::uint8_t Low4BitsForPID = 0;
    std::uint16_t PackID = 0;
    std::uint32_t UDP_IP__ = 0;
    std::uint16_t UDP_PORT = 0;
    std::optional<AlarmRelaySource> srcRetr_;
    std::optional<AlarmRelaySource> srcOrpu_;
    std::optional<std::uint8_t> levelForRD;

    bool operator==(const AlarmChannel&) const = default;
};

/// One decoded device message: the alarm record of the whole system. Members bear the names of their JSON keys.
/// Its JSON form is in alarm_json.h.
struct s_decoded_six_bytes {
    static constexpr int kImageSize = 92;
    static constexpr std::uint8_t kNoPackVariant = 31;

    bool bIsCorrect = false; ///< The bytes decoded into a known message.
    bool CF_Shser = false;   ///< They were in the device-series format.
    bool MODEM_REG = false;
    bool IsNewMes = false;
    bool noFeedBack = false;
    std::uint32_t m_AdminPassw_fromIPReceiver = 0;
    std::uint8_t HDR = 0; ///< The protocol byte of the packet.
    AlarmContent CONT;
    AlarmChannel CHAN;
    std::uint8_t PackMesIndex = 0;             ///< Position in the packet; not in the JSON form.
    std::uint8_t PackVariant = kNoPackVariant; ///< Type of the packet; not in the JSON form.

    /// The `kImageSize` bytes that workstations exchange.
    QByteArray ToImage() const;
    /// Nothing unless the image has exactly that size.
    static std::optional<s_decoded_six_bytes> FromImage(const QByteArray& image);

    bool operator==(const s_decoded_six_bytes&) const = default;
};
