#include "station/editors/journals/saved_journal_choice.h"

#include "platform/storage/installation.h"
#include "platform/storage/settings_store.h"
#include "station/core/settings/program_settings.h"
#include "station/core/settings/settings_documents.h"
#include "station/widgets/prompts.h"

namespace {

constexpr auto kTitle = "Открытие файла журнала событий";
constexpr auto kLastChoice = "defaultSaveLogPath_LC";

FileFilter JournalFiles()
{
    return {"файл журнала событий *.ws", "*.ws"};
}

QString DefaultFolder()
{
    return platform::MapStoredPath(s_ProgramSettings::GetDefaultLogFolder());
}

} // namespace

std::optional<QString> ChooseSavedJournal(QWidget* parent, bool remember)
{
    const platform::s_RegistryKey variables(kSettingsStoreVarsKey);
    const QString last = remember ? variables.ReadString(kLastChoice).value_or(QString()) : QString();
    const auto path = ChooseFileToOpen(parent, kTitle, last.isEmpty() ? DefaultFolder() : last, {JournalFiles()});
    if (path && remember)
        variables.WriteString(kLastChoice, *path);
    return path;
}

QStringList ChooseSavedJournals(QWidget* parent)
{
    return ChooseFilesToOpen(parent, kTitle, DefaultFolder(), {JournalFiles()});
}
