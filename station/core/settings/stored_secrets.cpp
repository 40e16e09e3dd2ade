#include "station/core/settings/stored_secrets.h"

#include "platform/storage/secret.h"
#include "station/core/settings/settings_documents.h"

#include <QStringList>

#include <algorithm>

namespace {

struct SecretMember {
    QString s_ProgramSettings::*value;
    const char* file;
    const char* key;
    const char* title;
};

constexpr SecretMember kSecrets[] = {
    {&s_ProgramSettings::m_linkKey, kCommonSettingsFile, "m_linkKey", "ключ связи с приёмником"},
    {&s_ProgramSettings::m_deviceKey, kCommonSettingsFile, "m_deviceKey", "ключ приборов"},
    {&s_ProgramSettings::m_databasePassword, kCommonSettingsFile, "m_databasePassword", "пароль базы данных"},
    {&s_ProgramSettings::m_chiefPassword, kCommonSettingsFile, "m_chiefPassword", "пароль аварийного начальника"},
    {&s_ProgramSettings::m_programmingPassword, kCommonSettingsFile, "m_programmingPassword", "пароль программатора"},
    {&s_ProgramSettings::m_netPassword, kNetworkSettingsFile, "_Pass_", "пароль рабочей станции"},
};

} // namespace

void OpenSecrets(s_ProgramSettings& settings)
{
    for (const SecretMember& secret : kSecrets) {
        QString& value = settings.*secret.value;
        SecretAsRead read{.stored = value, .value = value};
        if (platform::LooksSealed(value)) {
            if (const auto opened = platform::UnprotectSecret(value))
                value = read.value = *opened;
            else
                read.whyLocked = opened.Reason();
        }
        settings.m_secretsAsRead[secret.key] = read;
    }
}

Result<s_ProgramSettings> WithSealedSecrets(const s_ProgramSettings& settings)
{
    const bool anyLocked =
        std::ranges::any_of(kSecrets, [&](const auto& secret) { return settings.IsLocked(settings.*secret.value); });
    s_ProgramSettings stored = settings;
    for (const SecretMember& secret : kSecrets) {
        QString& value = stored.*secret.value;
        // Sealing it would make a new key file, which the one that is put back replaces.
        if (anyLocked && value.isEmpty())
            continue;
        if (anyLocked && value == settings.m_secretsAsRead.at(secret.key).value)
            value = settings.m_secretsAsRead.at(secret.key).stored;
        else if (const auto sealed = platform::ProtectSecret(value))
            value = *sealed;
        else
            return Failure{sealed.Reason()};
    }
    return stored;
}

QString DescribeLockedSecrets(const s_ProgramSettings& settings)
{
    QString reason;
    QStringList lines;
    for (const SecretMember& secret : kSecrets) {
        if (!settings.IsLocked(settings.*secret.value))
            continue;
        reason = settings.m_secretsAsRead.at(secret.key).whyLocked;
        lines << QString("- %1 (%2 в %3)").arg(secret.title, secret.key, secret.file);
    }
    if (lines.isEmpty())
        return {};
    return reason + "\n\nБез него не открываются:\n" + lines.join('\n') +
           "\n\nВерните прежний файл ключа и перезапустите программу: эти значения сохранены. Если он утерян, закройте "
           "программу и впишите их заново открытым текстом, а повреждённый файл ключа удалите.";
}
