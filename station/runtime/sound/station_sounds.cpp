#include "station/runtime/sound/station_sounds.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/events/message_processor.h"
#include "station/objects/reference/reference_items.h"
#include "station/objects/storage/mess_sound_file.h"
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

} // namespace

StationSounds::StationSounds(const StationContext& station, MakeSoundOutput makeOutput)
    : m_player(std::move(makeOutput))
{
    CreateIfMissing(kSirenFile, SirenWav);
    CreateIfMissing(kReminderFile, ReminderWav);
    station.processor.Outputs().sounds = this;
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
