#pragma once

#include <QString>

inline constexpr quint16 kDefaultDatabasePort = 3050;

/// Where a database is.
struct s_DBLocation {
    /// The computer that runs the Firebird server; empty for a file of this computer, opened by the embedded engine.
    QString host;
    quint16 port = kDefaultDatabasePort;
    /// The file as the server sees it.
    QString path;

    /// The server workstation's own database, BASE/Zorvan2.fdb in the installation folder.
    static s_DBLocation Default();
    static s_DBLocation LocalFile(const QString& path);
    /// The server's database as a client workstation reaches it.
    static s_DBLocation MakeClientLocation(const QString& serverHost, quint16 port, const QString& serverPath);

    bool IsLocal() const { return host.trimmed().isEmpty(); }
    /// "host/port:path", the path alone without a host, or empty without a path.
    QString MakeDbName() const;
};

/// What a client workstation shows to the server's Firebird. A local file is guarded by its permissions alone.
struct DatabaseAccount {
    QString user;
    QString password;

    bool operator==(const DatabaseAccount&) const = default;
};
