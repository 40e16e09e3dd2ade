#include "station/database/backup/backup_commands.h"
#include "station/database/upgrade.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/runtime/parts/journal_saver.h"

#include <QDir>

namespace {

constexpr qint64 kMostRowsToKeep = 999'999'999;
constexpr int kPageWidth = 620;

class CPropBaseOpsDialog final : public SettingsPage {
public:
    explicit CPropBaseOpsDialog(const SettingsContext& context) : SettingsPage(context, "databaseOperations")
    {
        QPushButton* backup = MakeButton("backup", "Упаковка базы FDB\n(*.FDB в архив *.FBK)", [this] { Backup(); });
        QPushButton* restore =
            MakeButton("restore", "Распаковка базы FDB\n(из архива *.FBK в *.FDB)", [this] { Restore(); });
        QPushButton* optimise =
            MakeButton("optimise", "Оптимизация базы данных (доступно с Сервера или УК)", [this] { Optimise(); });
        for (QPushButton* serverOnly : {backup, restore, optimise})
            serverOnly->setEnabled(m_state.IsServer());
        QPushButton* saveJournal = MakeButton(
            "saveJournal", "Ручное сохранение журнала событий Rizezov в файл (*.ws)  (доступно с Сервера или УК)",
            [this] { SaveJournal(); });

        setLayout(InColumn({
            MakeGroup("Архив базы данных", InRow({backup, restore})),
            MakeGroup(
                "Оптимизация",
                InColumn({optimise, MakeNote("База упаковывается и распаковывается заново. Рекомендуется после "
                                             "каждого автоматического сохранения журнала событий. До конца оптимизации "
                                             "новых тревог не видно и не слышно: для большой базы это минуты.")})),
            MakeGroup(
                "Журнал событий",
                InColumn({saveJournal,
                          InRow({"Оставить в журнале сообщений (пусто - сохранить все):", m_rowsToKeep, Stretch{}}),
                          MakeNote("Действует так же, как автоматическое сохранение: сохранённые сообщения "
                                   "удаляются из журнала.")})),
            Stretch{},
        }));
        setMinimumWidth(kPageWidth);
    }

private:
    QString AskFile(const FileRequest& request)
    {
        const auto choose = request.purpose == FileRequest::Purpose::Open ? ChooseFileToOpen : ChooseFileToSave;
        // Archives are offered beside the database, wherever the program was started from.
        const QString start = QFileInfo(s_DBLocation::Default().path).dir().filePath(request.proposedName);
        return choose(&m_sheet, request.title, start, {{request.filterDescription, "*." + request.extension}})
            .value_or(QString());
    }

    AskFileName FileDialogs() { return std::bind_front(&CPropBaseOpsDialog::AskFile, this); }

    // Alarms are taken in all through a backup, and until a restore closes the database: a file dialog may stay open
    // for any length of time.

    void Backup()
    {
        const LampPanelAway away(*this);
        RunBusy([this] { DB_ArchiveWithDialogs(m_runtime.Ui(), FileDialogs()); });
    }

    void Restore()
    {
        const LampPanelAway away(*this);
        RunBusy(
            [this] { DB_RestoreWithDialogs(m_state, m_runtime.Ui(), FileDialogs(), [this] { StopForRestart(); }); });
        if (m_runtime.IsRestartPending())
            m_sheet.accept();
    }

    void Optimise()
    {
        if (!RequireEditPermission())
            return;
        const LampPanelAway away(*this);
        Status status;
        m_windows.SetConfiguratorHidden(true);
        RunBusy([&] { status = DB_SafetyCopyBeforeUpgrade(m_state, m_runtime.Ui()); });
        m_windows.SetConfiguratorHidden(false);
        if (!status)
            TellError("Оптимизация базы данных не выполнена.\n\n" + status.Reason());
    }

    void SaveJournal()
    {
        RunBusy([this] { m_runtime.Saver().SaveEventJournalToFile(quint32(m_rowsToKeep->Clamped())); });
    }

    NumberField* m_rowsToKeep = new NumberField("rowsToKeep", 0, kMostRowsToKeep);
};

} // namespace

QWidget* MakeDatabaseOperationsPage(const SettingsContext& context)
{
    return new CPropBaseOpsDialog(context);
}
