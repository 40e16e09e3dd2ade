#pragma once

#include "common/device_identity.h"

#include <chrono>
#include <cstdint>
#include <optional>

struct AlarmAttributes;
struct s_decoded_six_bytes;

/// Something that can change back: a zone, the mains, a link, the arming.
struct ReportSubject {
    s_object_address object;
    std::uint32_t topic = 0;
    std::uint32_t item = 0; ///< Such as the zone.

    auto operator<=>(const ReportSubject&) const = default;
};

/// Two reports on one subject that say different things take each other back.
struct ReportedState {
    enum Kind : std::uint8_t {
        Ordinary,
        Link,   ///< Each return and loss is news: the station itself gives a lost link some time to return.
        Arming, ///< Each change is news, and decides what an alarm means.
        Disarming,
        Periodic, ///< By these the station arms and disarms too.
    };
    static constexpr std::uint32_t kCalm = 0;

    ReportSubject subject;
    std::uint32_t says = kCalm; ///< `kCalm` when all is in order or disarmed.
    Kind kind = Ordinary;
    bool isVague = false;    ///< A "4+2" code: only the object's own table knows what it says, so it may be an arming.
    bool isBurglary = false; ///< An alarm that means nothing once somebody has come home.
    bool isDisarmed = false; ///< The object. Only the station knows: the receiver hears of no arming by hand.

    /// What was said of the object before must be told before.
    bool MayArm() const { return kind == Arming || kind == Disarming || kind == Periodic || isVague; }
};

/// An event that no other takes back has a subject of its own.
ReportedState ReportedStateOf(const AlarmAttributes& event);

/// Which way a report came: this tells its copies from the next report of the same.
struct ReportOrigin {
    std::optional<std::chrono::milliseconds> deviceTime; ///< Nothing when the device sent none.
    std::uint64_t device = 0;
    std::uint32_t channel = 0;
    std::uint32_t packet = 0; ///< Its number and, as far as is known, the report's place in it.
    bool isRadio = false;     ///< Sent several times, also after newer ones. The packet is the repeater's.
};

ReportOrigin OriginOf(const s_decoded_six_bytes& record);

enum class Kinship { Copy, Unclear, New };

/// Of a report to an `earlier` one that says the same and has been taken back `since`.
Kinship KinshipOf(const ReportOrigin& report, const ReportOrigin& earlier, const ReportOrigin& since);
