#pragma once

#include "common/alarm_record.h"
#include "common/obj_addr.h"

#include <QByteArray>
#include <QDateTime>

#include <cstdint>
#include <optional>

/// The kind letters of a message.
enum MessKind : char {
    kMessKindDevice = 'N',
    kMessKindSystem = 'A',
    kMessKindOperator = 'U',
    kMessKindAcknowledgement = 'Q',
    kMessKindIdle = 'B', ///< Accepted, but there is nothing to do.
    kMessKindPause = 'P',
    kMessKindStop = 'S',
};

/// The bits of `s_MessBody::m_byFlags`.
enum MessFlag : std::uint8_t {
    kMessFlagFilteredOut = 0x04, ///< The client's filter excludes it: no journal row there.
    kMessFlagNoJournal = 0x08,
    kMessFlagRepeat = 0x10,
    kMessFlagQuitOnce = 0x20, ///< The object's alarms are being ignored (ИТС).
    kMessFlagIsNewMes = 0x40,
    kMessFlagHasAlarm = 0x80, ///< `m_Alarm` is filled.
};

/// What a message is, wherever it is processed: the part that travels between workstations.
struct s_MessBody {
    static constexpr int kMaxRawSize = 60;

    std::uint8_t m_byFlags = 0;
    char m_chKind = 0;
    s_ObjAddr m_Addr;
    std::uint8_t m_bySourceWs = 0; ///< 0 when the message arose at this workstation.
    std::uint16_t m_wValue8 = 0;   ///< The response team sent out; 0 for none.
    std::uint8_t m_byValue10 = 0;  ///< This and `m_wValue16` go into the journal row of an event.
    std::uint16_t m_wCode = 0;
    std::uint16_t m_wValue16 = 0;
    s_decoded_six_bytes m_Alarm;
    QByteArray m_abyRaw; ///< The control panel's own packet; one above `kMaxRawSize` cannot travel.

    /// False, leaving no bytes, when they do not fit.
    bool SetRawBytes(const QByteArray& bytes);
    /// Forgets what another workstation decided about the message.
    void ClearProcessingBits();

    bool operator==(const s_MessBody&) const = default;
};

/// A message on the workstation network.
struct s_NetMess {
    static constexpr int kImageSize = 196;

    s_MessBody body;
    std::uint8_t zone = 0; ///< 0 for none.
    std::uint16_t operatorNumber = 0;
    QDateTime received = {}; ///< By this workstation, which may be unable to process it until somebody has logged in.

    void Init(char kind, std::uint8_t sourceWorkstation)
    {
        *this = {{.m_chKind = kind, .m_bySourceWs = sourceWorkstation}};
    }

    QByteArray ToImage() const;
    /// Nothing unless the image has exactly `kImageSize` bytes. A raw length beyond the field is cut to it.
    static std::optional<s_NetMess> FromImage(const QByteArray& image);

    bool operator==(const s_NetMess&) const = default;
};
