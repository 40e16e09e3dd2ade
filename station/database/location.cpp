#include "station/database/location.h"

#include "platform/storage/installation.h"

s_DBLocation s_DBLocation::Default()
{
    return LocalFile(platform::InstallationPath("BASE/Zorvan2.fdb"));
}

s_DBLocation s_DBLocation::LocalFile(const QString& path)
{
    return {{}, kDefaultDatabasePort, path};
}

s_DBLocation s_DBLocation::MakeClientLocation(const QString& serverHost, quint16 port, const QString& serverPath)
{
    return {serverHost, port, serverPath};
}

QString s_DBLocation::MakeDbName() const
{
    const QString file = path.trimmed();
    if (file.isEmpty() || IsLocal())
        return file;
    return host.trimmed() + '/' + QString::number(port) + ':' + file;
}
