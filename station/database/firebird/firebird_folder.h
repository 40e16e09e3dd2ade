#pragma once

#include "platform/result.h"

/// Owns every database file. The embedded engine takes the name on trust: the file's permissions are the guard.
inline constexpr char kDatabaseOwner[] = "SYSDBA";
inline constexpr int kDatabasePageSize = 8192;

/// Lets this process and the tools it starts open database files as an ordinary user, through the folder FB of the
/// installation. This process can open only the station's own: whoever has the database password can have it run his
/// SQL. Does its work once. $ZORVAN_FIREBIRD_FOLDER names another folder, for a process that serves several
/// installations: all processes that open one file must share that folder's lock files.
Status PrepareFirebirdClient();

/// Fails once the system has replaced a library under this process. The engine's locks lie in memory that all processes
/// share, and one that is started now may wait for ever in them, and then the station for it.
Status CheckFirebirdIsOneVersion();

/// For a process that goes on as another program: its number stays, and the engine would take whatever locks it has
/// left for those of a living process.
void CloseFirebirdClient();

/// Where `path`, which need not exist yet, really lies. Firebird finds no WIN1251 in a root folder that is named
/// through a link, and no database in an allowed folder that is.
QString WithoutLinks(const QString& path);

/// Where the station's own database really lies.
QString DatabaseFolder();

/// Each a root folder of Firebird: of the server for the client workstations, which has settings of its own, and of the
/// tools, which open whatever the operator picks.
QString ServerRoot();
QString ToolsRoot();

/// The accounts of that server.
QString UsersFile();

/// The setting by which an engine opens nothing but what is in `DatabaseFolder`, and `UsersFile`. Empty where Firebird
/// could not read the path.
QString RestrictDatabaseAccess();

/// Makes `folder` a root folder of Firebird, with `extraConfig` added to the settings that all of ours have.
Status BuildFirebirdRoot(const QString& folder, const QString& extraConfig = {});
