#include "station/editors/journals/joining_dialog.h"

#include "common/threads/event_wait.h"
#include "station/editors/journals/saved_journal_choice.h"
#include "station/events/archive/journal_joining.h"
#include "station/widgets/prompts.h"

#include <QFileInfo>
#include <QTreeWidget>

CJournalsJoiningDialog::CJournalsJoiningDialog(QWidget* parent, quint8 workstation)
    : FormDialog(parent, "journalJoining", "Слияние сохранённых журналов событий"), m_workstation(workstation),
      m_files(new QTreeWidget)
{
    m_files->setObjectName("files");
    m_files->setHeaderLabel("файл");
    m_files->setRootIsDecorated(false);
    m_files->setSelectionMode(QAbstractItemView::NoSelection);
    m_targetName->setReadOnly(true);
    m_join->setEnabled(false);
    connect(m_moveSources, &QCheckBox::toggled, m_processedFolder, &QWidget::setEnabled);

    Add(MakeGroup("Выбранные для сляния файлы", InColumn({InRow({m_folder, m_open}), m_files})), 1);
    Add("Все файлы, в таком порядке, как они расположены в окне выше, объединить в файл, имя которого:");
    Add(FormRows({{"папка", m_targetFolder}, {"файл", m_targetName}}));
    Add(m_moveSources);
    Add(m_processedFolder);
    Add(InRow({Stretch{}, m_join, MakeButton("cancel", "Закрыть", [this] { reject(); })}));
}

void CJournalsJoiningDialog::done(int result)
{
    m_closed.request_stop();
    FormDialog::done(result);
}

void CJournalsJoiningDialog::OnChooseFiles()
{
    ShowJoin({});
    const JournalJoin join = JournalJoin::OfFiles(ChooseSavedJournals(this));
    if (join.names.isEmpty())
        return;
    ShowJoin(join);
    if (const Result<QString> name = JoinedJournalName(join))
        m_targetName->setText(*name);
    else
        ShowInfo(this, name.Reason());
}

void CJournalsJoiningDialog::OnJoin()
{
    m_join->setEnabled(false);
    m_open->setEnabled(false);
    setCursor(Qt::WaitCursor);
    const JournalJoin join{m_folder->text(), m_names, m_targetFolder->text(), m_processedFolder->text(),
                           m_moveSources->isChecked()};
    Result<JoinedJournal> joined = Failure{};
    RunBesideEventLoop([&] { joined = JoinJournals(join, m_workstation, m_closed.get_token()); });
    unsetCursor();
    m_open->setEnabled(true);
    if (m_closed.stop_requested())
        return;
    if (!joined) {
        // Nothing was moved, so the operator may name another folder and try again.
        m_join->setEnabled(true);
        return ShowInfo(this, joined.Reason());
    }
    m_targetName->setText(QFileInfo(joined->path).fileName());
    ShowInfo(this, joined->message);
}

void CJournalsJoiningDialog::ShowJoin(const JournalJoin& join)
{
    m_names = join.names;
    m_files->clear();
    for (const QString& name : join.names)
        new QTreeWidgetItem(m_files, {name});
    m_folder->setText(join.folder);
    m_targetFolder->setText(join.targetFolder);
    m_targetName->clear();
    m_processedFolder->setText(join.processedFolder);
    m_join->setEnabled(!join.names.isEmpty());
}
