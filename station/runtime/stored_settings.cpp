#include "station/runtime/stored_settings.h"

#include "platform/storage/settings_store.h"
#include "station/core/operator_interface.h"
#include "station/core/settings/settings_documents.h"
#include "station/core/settings/stored_secrets.h"
#include "station/database/station_state.h"

#include <QDebug>

namespace {

constexpr auto kRowsLimitValue = "m_dwdRowsInWatcherGrid";
constexpr quint32 kDefaultRowsLimit = 500000;

std::optional<quint32> ChosenRowsLimit()
{
    return platform::s_RegistryKey(kSettingsStoreVarsKey).ReadDword(kRowsLimitValue);
}

quint32 RowsLimit()
{
    return ChosenRowsLimit().value_or(ReadEarlierRowsLimit().value_or(kDefaultRowsLimit));
}

Status StoreRowsLimit(const s_ProgramSettings& settings)
{
    if (platform::s_RegistryKey(kSettingsStoreVarsKey).WriteDword(kRowsLimitValue, settings.m_dwdRowsInWatcherGrid))
        return {};
    return Failure{"Не удалось сохранить размер журнала событий"};
}

} // namespace

DocumentFaults LoadStoredSettings(s_ProgramSettings& settings)
{
    // The limit comes first: the remainder, stored or the usual one, is judged against it.
    settings.SetLogLimit(RowsLimit());
    settings.UpdateLogAutoSave();
    return LoadSettingsDocuments(settings);
}

Status SaveStoredSettings(s_ProgramSettings& settings, const s_SendWaysSetts& ways)
{
    // One that nobody has chosen would hold against that of an earlier station whose documents come later.
    const bool isChosen = settings.m_dwdRowsInWatcherGrid != RowsLimit();
    const Status saved = settings.SaveLoadJson(true, ways);
    const Status limit = isChosen ? StoreRowsLimit(settings) : Status();
    return saved ? limit : saved;
}

bool TellOfUnreadSettings(StationState& state, OperatorInterface& ui, const DocumentFaults& faults)
{
    s_ProgramSettings& settings = state.m_settings;
    QStringList troubles{DescribeLockedSecrets(settings)};
    for (const auto& texts : {faults.unread, faults.mistyped}) {
        for (const auto& [fileName, text] : texts)
            troubles << text;
    }
    troubles.removeAll({});
    troubles.removeDuplicates();
    if (troubles.isEmpty())
        return true;
    QString text = troubles.join("\n\n");
    qWarning().noquote() << "The settings are not read completely:" << text.simplified();

    if (faults.isWorkstationLost) {
        if (ui.Ask({.text = text + "\n\nЭтот компьютер - сервер станции?", .severity = Severity::Error}) != Answer::Yes)
            return false;
        settings.SetWorkStation(kServerWorkstation);
    }
    if (!state.IsServer() && (IsUnread(settings, kNetworkSettingsFile) || settings.IsLocked(settings.m_netPassword) ||
                              settings.IsLocked(settings.m_databasePassword))) {
        ui.Ask({.text = "Подключиться к серверу невозможно.\n\n" + text,
                .choices = Choices::Ok,
                .severity = Severity::Error});
        return false;
    }
    if (state.IsServer() && IsUnread(settings, kCommonSettingsFile))
        text.prepend("ТРЕВОГИ ОТ ПУЛЬТА НЕ ПРИНИМАЮТСЯ: его порт неизвестен.\n\n");
    if (state.IsServer() && state.m_edition == Edition::Plus && settings.IsLocked(settings.m_linkKey))
        text.prepend("ТРЕВОГИ ОТ ПРИЁМНИКА НЕ ПРИНИМАЮТСЯ. Они ждут в приёмнике: не закрывайте его.\n\n");
    ui.Notify({.text = text, .severity = Severity::Error});
    return true;
}

void MakeRoomForJournal(StationState& state, OperatorInterface& ui)
{
    if (ChosenRowsLimit())
        return;
    s_ProgramSettings& settings = state.m_settings;
    qint64 rows = 0;
    const Status counted = TryDatabase([&] { rows = state.m_db.QueryInt("select count(*) from MESS_LOG"); });
    if (!counted || rows < qint64{settings.m_dwdLogAutoSaveValue})
        return;
    settings.SetLogLimit(quint32(std::min<qint64>(2 * rows, std::numeric_limits<quint32>::max())));
    if (const Status stored = StoreRowsLimit(settings); !stored)
        qWarning().noquote() << stored.Reason();
    ui.Notify({QString("Журнал событий (записей: %1) не помещался в заданный размер. Теперь его размер - %2. Когда он "
                       "заполнится, в журнале останется записей: %3, прочие перейдут в файл. Эти числа можно изменить "
                       "в справочниках на странице \"Свойства\".")
                   .arg(rows)
                   .arg(settings.m_dwdRowsInWatcherGrid)
                   .arg(settings.m_dwdLogRemainderValue)});
}
