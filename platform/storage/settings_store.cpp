#include "platform/storage/settings_store.h"

#include "platform/storage/installation.h"

#include <QFileInfo>
#include <QSettings>
#include <QTemporaryFile>

namespace platform {
namespace {

// An INI file knows only texts, so each value starts with its kind.
constexpr auto kString = "text:";
constexpr auto kNumber = "number:";
constexpr auto kBinary = "hex:";

QString StorePath()
{
    return InstallationPath("registry.ini");
}

/// On a full disk QSettings replaces the store with an empty file and reports success, so the room is tried first.
bool HasRoomToAdd(const QString& entry)
{
    constexpr int kLongestEscape = 6;
    constexpr int kLockFileBlock = 4096; // QSettings locks the store with a file of its own.
    const auto size = static_cast<int>(QFileInfo(StorePath()).size());
    const QByteArray filler(kLockFileBlock + size + kLongestEscape * entry.size(), ' ');
    QTemporaryFile probe(StorePath());
    return probe.open() && probe.write(filler) == filler.size() && probe.flush();
}

QSettings OpenStore()
{
    return QSettings(StorePath(), QSettings::IniFormat);
}

} // namespace

s_RegistryKey::s_RegistryKey(const QString& path)
    : m_group(path.toLower().replace('\\', '/').split('/', Qt::SkipEmptyParts).join('/'))
{
}

bool s_RegistryKey::Exists() const
{
    auto store = OpenStore();
    store.beginGroup(m_group);
    return !store.allKeys().isEmpty();
}

std::optional<QString> s_RegistryKey::ReadString(const QString& name) const
{
    return Read(name, kString);
}

std::optional<quint32> s_RegistryKey::ReadDword(const QString& name) const
{
    bool valid = false;
    const quint32 number = Read(name, kNumber).value_or(QString()).toUInt(&valid);
    return valid ? std::optional(number) : std::nullopt;
}

std::optional<QByteArray> s_RegistryKey::ReadBinary(const QString& name) const
{
    const auto hex = Read(name, kBinary);
    return hex ? std::optional(QByteArray::fromHex(hex->toLatin1())) : std::nullopt;
}

std::optional<quint8> s_RegistryKey::ReadByte(const QString& name) const
{
    if (const auto number = ReadDword(name))
        return static_cast<quint8>(*number);
    if (const auto bytes = ReadBinary(name); bytes && (bytes->size() == 1 || bytes->size() == 4))
        return static_cast<quint8>(bytes->front());
    return std::nullopt;
}

std::optional<bool> s_RegistryKey::ReadBool(const QString& name) const
{
    const auto byte = ReadByte(name);
    return byte ? std::optional(*byte != 0) : std::nullopt;
}

bool s_RegistryKey::WriteString(const QString& name, const QString& text) const
{
    return Write(name, kString, text);
}

bool s_RegistryKey::WriteDword(const QString& name, quint32 number) const
{
    return Write(name, kNumber, QString::number(number));
}

bool s_RegistryKey::WriteBinary(const QString& name, const QByteArray& bytes) const
{
    return Write(name, kBinary, bytes.toHex());
}

std::optional<QString> s_RegistryKey::Read(const QString& name, const QString& kind) const
{
    const QString stored = OpenStore().value(m_group + '/' + name.toLower()).toString();
    return stored.startsWith(kind) ? std::optional(stored.mid(kind.size())) : std::nullopt;
}

bool s_RegistryKey::Write(const QString& name, const QString& kind, const QString& text) const
{
    if (!HasRoomToAdd(m_group + name + kind + text))
        return false;
    auto store = OpenStore();
    store.setValue(m_group + '/' + name.toLower(), kind + text);
    store.sync();
    return store.status() == QSettings::NoError;
}

} // namespace platform
