#include "station/objects/storage/mess_sound_file.h"

#include "common/bytes/crc16.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/connection.h"

#include <QFileInfo>

namespace {

QString SoundPath(const s_MessTypeItem& type, const QString& stem)
{
    if (!type.sound || !s_mess_sound_file::IsSafeExtension(type.sound->extension))
        return {};
    return platform::InstallationPath("MESS_SOUNDS/" + stem + '.' + type.sound->extension);
}

bool HoldsStoredSound(const QString& path, Database& db, quint16 code)
{
    const auto stored = db.QueryRow("select MESS_ORIG_SOUND_BODY_SIZE, MESS_ORIG_SOUND_BODY_CRC16, MESS_ORIG_SOUND_EXT "
                                    "from MESS_TYPES where MESS_TYPE = ?",
                                    {code});
    const auto file = platform::ReadFile(path);
    return stored && file && file->size() == stored->Int64(0, -1) && !stored->IsNull(1) &&
           Crc16Ccitt(*file) == quint16(stored->Int64(1)) && path.endsWith('.' + stored->Text(2));
}

} // namespace

bool s_mess_sound_file::IsSafeExtension(const QString& extension)
{
    return !extension.isEmpty() &&
           std::ranges::all_of(extension, [](QChar c) { return c.unicode() < 0x80 && c.isLetterOrNumber(); });
}

QString s_mess_sound_file::MakeName(const s_MessTypeItem& type)
{
    return SoundPath(type, QString::asprintf("sound_%08u_00000000", unsigned{type.code}));
}

QString s_mess_sound_file::MakeDemoName(const s_MessTypeItem& type)
{
    return SoundPath(type, "DEMO/file");
}

bool s_mess_sound_file::ExtractFromBase(const s_MessTypeItem& type, Database& db, const QString& path, bool check)
{
    if (path.isEmpty())
        return false;
    try {
        if (check && HoldsStoredSound(path, db, type.code))
            return false;
        const auto row = db.QueryRow("select MESS_SOUND_BODY from MESS_TYPES where MESS_TYPE = ?", {type.code});
        return row && platform::MakeFolders(QFileInfo(path).path()) && platform::ReplaceFile(path, row->Bytes(0));
    } catch (const DatabaseError&) {
        return false;
    }
}

bool s_mess_sound_file::ExtractTypeFile(const s_MessTypeItem& type, Database& db, bool check)
{
    return ExtractFromBase(type, db, MakeName(type), check);
}

bool s_mess_sound_file::ExtractDemoFile(const s_MessTypeItem& type, Database& db, bool check)
{
    return ExtractFromBase(type, db, MakeDemoName(type), check);
}
