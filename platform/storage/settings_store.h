#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>

#include <optional>

namespace platform {

/// One key of the installation's settings store: small values such as window placements and the last operator.
/// Keys are paths such as "SOFTWARE\_Zorvan2_Settings\VARS\"; keys and value names ignore case.
/// A read gives nothing when the value is absent or of another kind. A write is on the disk when it returns true.
class s_RegistryKey {
public:
    explicit s_RegistryKey(const QString& path);

    bool Exists() const;

    std::optional<QString> ReadString(const QString& name) const;
    std::optional<quint32> ReadDword(const QString& name) const;
    std::optional<QByteArray> ReadBinary(const QString& name) const;
    /// The low byte of a number, or a binary value of one or four bytes.
    std::optional<quint8> ReadByte(const QString& name) const;
    std::optional<bool> ReadBool(const QString& name) const;

    bool WriteString(const QString& name, const QString& text) const;
    bool WriteDword(const QString& name, quint32 number) const;
    bool WriteBinary(const QString& name, const QByteArray& bytes) const;

private:
    std::optional<QString> Read(const QString& name, const QString& kind) const;
    bool Write(const QString& name, const QString& kind, const QString& text) const;

    QString m_group;
};

} // namespace platform
