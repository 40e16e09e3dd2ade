#pragma once

#include "common/threads/tick_timer.h"
#include "station/events/event_outputs.h"
#include "station/runtime/sound/sound_player.h"
#include "station/runtime/station_context.h"

#include <optional>

/// The station's own sounds. alarm.wav and remind.wav of the installation folder are made when they are missing, so
/// they can be replaced by others.
class StationSounds : public AlarmSounds {
public:
    StationSounds(const StationContext& station, MakeSoundOutput makeOutput);

    SoundPlayer& Player() { return m_player; }

    void PlaySiren() override;
    void PlayOwnSound(const s_MessTypeItem& type) override;
    void PlayReminder();

private:
    /// A sound server that is started anew is away for a moment.
    static constexpr auto kSilenceToTell = 5s;

    void TellOfSilence();

    const StationContext m_station;
    SoundPlayer m_player;
    s_TickTimer m_silence{kSilenceToTell};  ///< Since the last moment at which an alarm would have been heard.
    std::optional<quint16> m_toldOfSilence; ///< The operator who has been told of it.
};

/// For what no message can tell: plays the siren unless the settings silence it.
void CallWithSiren(const StationContext& station);
