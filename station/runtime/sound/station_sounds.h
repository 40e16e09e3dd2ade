#pragma once

#include "station/events/event_outputs.h"
#include "station/runtime/sound/sound_player.h"
#include "station/runtime/station_context.h"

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
    SoundPlayer m_player;
};
