#include "station/runtime/sound/station_sounds.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/database/station_state.h"
#include "station/events/message_processor.h"
#include "station/objects/reference/reference_items.h"
#include "station/objects/storage/mess_sound_file.h"
#include "station/runtime/hub.h"
#include "station/runtime/sound/tones.h"

#include <QDebug>
#include <QFile>

namespace {

constexpr auto kSirenFile = "alarm.wav";
constexpr auto kReminderFile = "remind.wav";

void CreateIfMissing(const QString& name, QByteArray (*content)())
{
    const QString path = platform::InstallationPath(name);
    if (QFile::exists(path))
        return;
    if (const Status written = platform::ReplaceFile(path, content()); !written)
        qWarning().noquote() << "A sound file could not be made:" << written.Reason();
}

QString ReasonOfSilence(platform::SoundPath path)
{
    switch (path) {
    case platform::SoundPath::Stuck:
        return "Звуковая система компьютера не отвечает.";
    case platform::SoundPath::Muted:
        return "Звук компьютера выключен или убавлен почти до нуля, целиком или только для этой программы.";
    default:
        return "Компьютер не находит звукового устройства.";
    }
}

} // namespace

StationSounds::StationSounds(const StationContext& station, MakeSoundOutput makeOutput)
    : m_station(station), m_player(std::move(makeOutput))
{
    CreateIfMissing(kSirenFile, SirenWav);
    CreateIfMissing(kReminderFile, ReminderWav);
    station.processor.Outputs().sounds = this;
    station.hub.Every(1s, During::WorkOrLoader, [this] { TellOfSilence(); });
}

/// Once for each outage, and whoever takes the shift over meanwhile.
void StationSounds::TellOfSilence()
{
    const platform::SoundPath path = m_player.Path();
    const auto listener = m_station.state.m_curOperator.number;
    if (path == platform::SoundPath::Works || m_station.state.m_settings.m_bSoundOff) {
        m_silence.Restart();
        m_toldOfSilence.reset();
    } else if (m_silence.IsExpired() && std::exchange(m_toldOfSilence, listener) != listener) {
        m_station.ui.Notify({.text = "Тревог не слышно!\n\n" + ReasonOfSilence(path), .severity = Severity::Error});
    }
}

void StationSounds::PlaySiren()
{
    CreateIfMissing(kSirenFile, SirenWav);
    m_player.Play(platform::InstallationPath(kSirenFile));
}

void StationSounds::PlayOwnSound(const s_MessTypeItem& type)
{
    // An alarm must be heard even when its own file could not be written.
    if (const QString path = s_mess_sound_file::MakeName(type); QFile::exists(path))
        m_player.Play(path);
    else
        PlaySiren();
}

void StationSounds::PlayReminder()
{
    m_player.Play(platform::InstallationPath(kReminderFile));
}

void CallWithSiren(const StationContext& station)
{
    const s_ProgramSettings& settings = station.state.m_settings;
    AlarmSounds* sounds = station.processor.Outputs().sounds;
    if (sounds && !settings.m_bSoundOff && !settings.m_bSoundOff_Siren)
        sounds->PlaySiren();
}
