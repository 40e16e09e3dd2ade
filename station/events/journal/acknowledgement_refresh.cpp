#include "station/events/journal/acknowledgement_refresh.h"

#include "station/core/text/text_helpers.h"
#include "station/database/station_state.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/object_rows.h"

Status safe_RefreshObjectQuiting_ID(StationState& state, ReferenceData& data, QString& mark)
{
    Database& db = state.m_db;
    if (!db.IsOpen())
        return {};

    qint64 firstWaiting = TextToInt64(mark);
    std::set<s_ObjAddr> waiting;
    try {
        firstWaiting = db.QueryInt("select MESSAGE_ID from pr_GET_MIN_NONQUITED_ID(?)", {firstWaiting}, firstWaiting);
        db.ForEach("select NOMER, RAZDEL from pr_GET_QUITING_REFRESH_LIST(?)", {firstWaiting}, [&](const Row& row) {
            const s_ObjAddr address = ValidAddressOfRow(row);
            if (data.IsObjectOfWorkstation(address, state.Workstation()))
                waiting.insert(address);
        });
    } catch (const DatabaseError& error) {
        if (error.IsConnectionLost())
            return Failure{};
        return Failure{
            "ОШИБКА:\nsafe_RefreshObjectQuiting_ID()\nне удалось чтение из базы\n\nОбратитесь к разработчику"};
    }

    mark = QString::number(firstWaiting);
    data.m_Objects.CorrectRedOfNonquitedLampsByFlagOfDeletedRecords(waiting);
    return {};
}
