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

/// How every text begins that Windows has protected.
constexpr auto kProtectedByWindows = "AQAAANCMnd8B";

} // namespace

void OpenSecrets(s_ProgramSettings& settings, const std::map<QString, QString>& unreadDocuments)
{
    for (const SecretMember& secret : kSecrets) {
        QString& value = settings.*secret.value;
        SecretAsRead read{.stored = value, .value = value};
        if (const auto unread = unreadDocuments.find(secret.file); unread != unreadDocuments.end()) {
            read = {.stored = {}, .value = value, .whyLocked = unread->second};
        } else if (value.startsWith(kProtectedByWindows)) {
            value = read.value = QString();
        } else if (platform::LooksSealed(value)) {
            if (const auto opened = platform::UnprotectSecret(value))
                value = read.value = *opened;
            else
                read.whyLocked = opened.Reason();
        }
        settings.m_secretsAsRead[secret.key] = read;
    }
}

bool IsUnread(const s_ProgramSettings& settings, const QString& document)
{
    return std::ranges::any_of(kSecrets, [&](const SecretMember& secret) {
        const auto read = settings.m_secretsAsRead.find(secret.key);
        return secret.file == document && read != settings.m_secretsAsRead.end() && !read->second.whyLocked.isEmpty() &&
               read->second.stored.isEmpty();
    });
}

bool IsPasswordLeftBehind(const s_ProgramSettings& settings)
{
    const auto read = settings.m_secretsAsRead.find("_Pass_");
    return !WsNum_IsServer(settings.GetWorkStation()) && settings.m_netPassword.isEmpty() &&
           read != settings.m_secretsAsRead.end() && read->second.stored.startsWith(kProtectedByWindows);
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
    // The next start knows by the old text that it must ask again.
    if (IsPasswordLeftBehind(settings))
        stored.m_netPassword = settings.m_secretsAsRead.at("_Pass_").stored;
    return stored;
}

QString DescribeLockedSecrets(const s_ProgramSettings& settings)
{
    if (IsUnread(settings, kCommonSettingsFile))
        return settings.m_secretsAsRead.at("m_linkKey").whyLocked;
    QString reason;
    QStringList lines;
    for (const SecretMember& secret : kSecrets) {
        if (!settings.IsLocked(settings.*secret.value) || IsUnread(settings, secret.file))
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
