#include "station/objects/storage/mess_type_storage.h"

#include "common/bytes/crc16.h"
#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "station/database/connection.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/mess_sound_file.h"

#include <QFileInfo>

namespace {

constexpr quint16 kFirstEditableCode = 3;
constexpr quint16 kLastEditableCode = 128;
constexpr int kExtensionLength = 10;

TimeKey NextChangeTime(Database& db)
{
    return NextChangeTimeInBase(db, WatchedTable::MessageTypes);
}

s_MessTypeItem WithSettings(s_MessTypeItem type, const MessTypeSettings& settings)
{
    // Exactly what the column will give back.
    type.m_SetTextTrimmed(FromCp1251(ToCp1251(SqlCut(settings.text, kMessTextLength))));
    type.USER_COLOR_INDX = settings.color;
    type.USER_COLOR_USED = settings.colorUsed;
    type.IS_QUIT = settings.acknowledged;
    type.soundMode = settings.soundMode;
    return type;
}

void WriteSettings(Database& db, const s_MessTypeItem& type, TimeKey changeTime)
{
    db.Execute("update MESS_TYPES set DELETED_MARK = 0, LASTCHANGETIME_UTC = ?, USER_COLOR_USED = ?, "
               "USER_COLOR_INDX = ?, IS_QUIT = ?, MESS_SOUND_ISON = ?, MESS_TEXT = ? where MESS_TYPE = ?",
               {changeTime, type.USER_COLOR_USED, type.USER_COLOR_INDX, type.IS_QUIT, type.soundMode,
                SqlCut(type.m_GetText(), kMessTextLength), type.code});
}

void WriteSound(Database& db, const s_MessTypeItem& type, const QByteArray& bytes)
{
    constexpr auto kUpdate = "update MESS_TYPES set MESS_ORIG_SOUND_BODY_SIZE = ?, MESS_ORIG_SOUND_BODY_CRC16 = ?, "
                             "MESS_ORIG_SOUND_EXT = ?, MESS_SOUND_PACK = ?, MESS_SOUND_BODY = ? where MESS_TYPE = ?";
    if (type.sound)
        db.Execute(kUpdate, {type.sound->size, type.sound->crc16, type.sound->extension, 0, bytes, type.code});
    else
        db.Execute(kUpdate, {std::nullopt, std::nullopt, std::nullopt, std::nullopt, std::nullopt, type.code});
}

void PutInMemory(Database& db, ReferenceData& data, const s_MessTypeItem& type)
{
    data.m_a_MessTypes[type.code] = type;
    // An alarm that comes before the next reload must find its sound file.
    if (type.soundMode == MessSoundMode::Own)
        s_mess_sound_file::ExtractTypeFile(type, db, true);
}

} // namespace

std::optional<StoredMessSound> MessSoundFile::Description() const
{
    if (bytes.isEmpty())
        return std::nullopt;
    return StoredMessSound{quint32(bytes.size()), Crc16Ccitt(bytes), extension};
}

bool IsEditableMessType(const s_MessTypeItem& type)
{
    return type.exists && type.code >= kFirstEditableCode && type.code <= kLastEditableCode;
}

std::vector<s_MessTypeItem> EditableMessTypes(const ReferenceData& data)
{
    std::vector<s_MessTypeItem> types;
    for (const auto& [code, type] : data.m_a_MessTypes) {
        if (IsEditableMessType(type))
            types.push_back(type);
    }
    return types;
}

MessTypeSettings FactorySettings(const s_MessTypeItem& type)
{
    return {.code = type.code, .text = type.DEF_MESS_TEXT, .acknowledged = type.DEF_IS_QUIT};
}

Result<MessSoundFile> ReadMessSoundFile(const QString& path)
{
    const QFileInfo file(path);
    if (file.size() > kMaxMessSoundBytes)
        return Failure{QString("Файл превышает размер %1 кБ").arg(kMaxMessSoundBytes / 1024)};
    const QString extension = file.suffix().left(kExtensionLength);
    if (!s_mess_sound_file::IsSafeExtension(extension))
        return Failure{"Расширение файла должно состоять из латинских букв и цифр"};
    const auto bytes = platform::ReadFile(path, kMaxMessSoundBytes);
    if (!bytes || bytes->isEmpty())
        return Failure{bytes ? "Файл пуст" : bytes.Reason()};
    return MessSoundFile{*bytes, extension};
}

Status SaveMessType(Database& db, ReferenceData& data, const MessTypeSettings& settings,
                    const std::optional<MessSoundFile>& newSound)
{
    s_MessTypeItem type = WithSettings(data.MessType(settings.code), settings);
    if (newSound)
        type.sound = newSound->Description();
    if (!type.sound && type.soundMode == MessSoundMode::Own)
        type.soundMode = MessSoundMode::Default;

    const Status saved = TryTransaction(db, [&] {
        WriteSettings(db, type, NextChangeTime(db));
        if (newSound)
            WriteSound(db, type, newSound->bytes);
    });
    if (saved)
        PutInMemory(db, data, type);
    return saved;
}

Status SaveMessTypes(Database& db, ReferenceData& data, const std::vector<MessTypeSettings>& settings)
{
    std::vector<s_MessTypeItem> types;
    for (const MessTypeSettings& one : settings)
        types.push_back(WithSettings(data.MessType(one.code), one));

    const Status saved = TryTransaction(db, [&] {
        const TimeKey changeTime = NextChangeTime(db);
        for (const s_MessTypeItem& type : types)
            WriteSettings(db, type, changeTime);
    });
    if (!saved)
        return saved;
    for (const s_MessTypeItem& type : types)
        PutInMemory(db, data, type);
    return {};
}

Status ResetAllMessTypes(Database& db, ReferenceData& data)
{
    const Status saved = TryTransaction(db, [&] {
        db.Execute("update MESS_TYPES set DELETED_MARK = 0, LASTCHANGETIME_UTC = ?, USER_COLOR_USED = 0, "
                   "USER_COLOR_INDX = 0, IS_QUIT = DEF_IS_QUIT, MESS_SOUND_ISON = 0, MESS_TEXT = DEF_MESS_TEXT",
                   {NextChangeTime(db)});
    });
    if (!saved)
        return saved;
    for (auto& [code, type] : data.m_a_MessTypes)
        type = WithSettings(type, FactorySettings(type));
    return {};
}
