#include "station/database/connect.h"

#include "common/threads/event_wait.h"
#include "platform/storage/files.h"
#include "station/core/operator_interface.h"
#include "station/core/settings/stored_secrets.h"
#include "station/database/backup/reserve_copy.h"
#include "station/database/creation.h"
#include "station/database/database_server.h"
#include "station/database/earlier_database.h"
#include "station/database/station_state.h"

#include <QDebug>

namespace {

Status Connect(StationState& state, const std::function<void()>& connect)
{
    const Status connected = TryDatabase(connect);
    if (connected)
        return {};
    state.m_db.Close();
    return Failure{"Не удалось подключиться к базе данных\r\n\r\n"
                   "Текст ошибки (если сгенерирован драйвером, то на английском):\r\n\r\n" +
                   connected.Reason()};
}

void CreateIfAbsent(const QString& path, const s_ProgramSettings& settings)
{
    if (platform::IsNameTaken(path))
        return;
    if (settings.IsLocked(settings.m_chiefPassword))
        throw DatabaseError(DescribeLockedSecrets(settings));
    RunBesideEventLoop([path, chiefPassword = settings.m_chiefPassword] {
        if (const Status created = CreateStationDatabase(path, chiefPassword); !created)
            throw DatabaseError(created.Reason());
    });
}

} // namespace

Status ConnectServerDatabase(StationState& state, OperatorInterface& ui)
{
    const s_DBLocation location = s_DBLocation::Default();
    if (Status adopted = AdoptEarlierDatabase(location.path, ui); !adopted)
        return adopted;
    const auto banner = ui.ShowBanner("\r\nПодключение к базе данных");
    return Connect(state, [&] {
        RunBesideEventLoop(StopFirebirdServer);
        CreateIfAbsent(location.path, state.m_settings);
        state.m_db.Open(location);
        // On a full disk that has to wait, and the station works all the same.
        if (const Status ended = TryDatabase([&] { EndInterruptedReserveCopy(state.m_db); }); !ended)
            qWarning().noquote() << "A reserve copy that was cut short has not been ended:"
                                 << ended.Reason().simplified();
    });
}

Status ConnectClientDatabase(StationState& state, const QString& serverHost, const QString& serverPath)
{
    return Connect(state, [&] {
        const auto location = s_DBLocation::MakeClientLocation(serverHost, state.m_settings.m_databasePort, serverPath);
        if (location.IsLocal())
            throw DatabaseError("Не задан адрес сервера");
        state.m_db.Open(location, state.Account());
    });
}
