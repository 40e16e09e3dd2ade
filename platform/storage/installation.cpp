#include "platform/storage/installation.h"

#include "platform/storage/files.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>
#include <QSysInfo>

namespace platform {

QString InstallationFolder()
{
    const QString chosen = qEnvironmentVariable("ZORVAN_HOME");
    return QDir::cleanPath(chosen.isEmpty() ? QDir::home().filePath(".local/share/zorvan2")
                                            : QDir(chosen).absolutePath());
}

QString InstallationPath(const QString& relativePath)
{
    return InstallationFolder() + '/' + relativePath;
}

Status CreateInstallationFolder()
{
    for (const char* folder : {"", "BASE", "PICT", "REPORTS", "MESS_SOUNDS", "LOG"}) {
        const QString path = InstallationPath(folder);
        if (QFileInfo(path).isDir())
            continue;
        if (auto made = MakeFolders(path); !made)
            return made;
        QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    return {};
}

QString MapStoredPath(const QString& storedPath)
{
    static const QRegularExpression separators(R"([\\/]+)");
    static const QRegularExpression home("^C:/ZORVAN2(?=/|$)", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression otherDrive(R"(^([A-Za-z]:|\\))");

    const QString path = QString(storedPath).replace(separators, "/");
    if (const auto match = home.match(path); match.hasMatch())
        return InstallationFolder() + path.mid(match.capturedLength());
    return otherDrive.match(storedPath).hasMatch() ? QString() : path;
}

QByteArray InstallationIdentity()
{
    const QByteArray machine = QSysInfo::machineUniqueId() + '\n' + QSysInfo::machineHostName().toUtf8();
    return QCryptographicHash::hash(machine + '\n' + InstallationFolder().toUtf8(), QCryptographicHash::Sha256)
        .left(16);
}

} // namespace platform
