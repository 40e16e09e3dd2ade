#include "station/widgets/prompts.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"

#include <QAbstractButton>
#include <QApplication>
#include <QFileDialog>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QRegularExpression>
#include <QTreeView>

namespace {

constexpr QSize kFileDialogSize(840, 480);

const std::pair<QMessageBox::StandardButton, const char*> kButtonCaptions[] = {
    {QMessageBox::Ok, "OK"},  {QMessageBox::Cancel, "Отмена"}, {QMessageBox::Yes, "Да"},
    {QMessageBox::No, "Нет"}, {QMessageBox::Retry, "Повтор"},  {QMessageBox::Close, "Закрыть"},
};

bool Confirm(QWidget* parent, const QString& text, const QString& title, EnterMeans enter,
             QMessageBox::StandardButton yes, QMessageBox::StandardButton no)
{
    return ShowMessageBox(parent, QMessageBox::Question, text, title, yes | no, enter == EnterMeans::Yes ? yes : no) ==
           yes;
}

/// Qt leaves every name with a dot as it is. The dialog that opens such files would then not show "копия 29.12.2026".
class FileDialog : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

private:
    void accept() override
    {
        const QFileInfo file(selectedFiles().value(0));
        if (!defaultSuffix().isEmpty() && !file.isDir() &&
            file.suffix().compare(defaultSuffix(), Qt::CaseInsensitive) != 0) {
            auto* name = findChild<QLineEdit*>();
            name->setText(name->text() + '.' + defaultSuffix());
        }
        QFileDialog::accept();
    }
};

QString NameFilter(const FileFilter& filter)
{
    static const QRegularExpression listedPatterns(R"(\s*\([^()]*\*[^()]*\)\s*$)");
    QStringList patterns = filter.patterns.split(';', Qt::SkipEmptyParts);
    patterns.replaceInStrings("*.*", "*");
    return QString("%1 (%2)").arg(QString(filter.name).remove(listedPatterns), patterns.join(' '));
}

QString DefaultSuffix(const std::vector<FileFilter>& filters)
{
    const QString suffix = filters.empty() ? QString() : filters.front().patterns.section(';', 0, 0).section('.', 1);
    return suffix.contains('*') ? QString() : suffix;
}

QStringList RunFileDialog(QWidget* parent, const QString& title, const QString& start,
                          const std::vector<FileFilter>& filters, QFileDialog::FileMode mode)
{
    // Qt's own dialog, unlike a desktop's, matches "*.bmp" to the "PLAN.BMP" that came on a memory stick.
    const QPointer dialog =
        new FileDialog(parent, title, platform::IsAnswering(start) ? start : platform::InstallationFolder());
    dialog->setOption(QFileDialog::DontUseNativeDialog);
    dialog->setFileMode(mode);
    dialog->setOption(QFileDialog::ShowDirsOnly, mode == QFileDialog::Directory);
    if (mode == QFileDialog::AnyFile) {
        dialog->setAcceptMode(QFileDialog::AcceptSave);
        dialog->setDefaultSuffix(DefaultSuffix(filters));
    }
    QStringList nameFilters;
    for (const auto& filter : filters)
        nameFilters << NameFilter(filter);
    if (!nameFilters.isEmpty())
        dialog->setNameFilters(nameFilters);
    auto* table = dialog->findChild<QTreeView*>();
    table->hideColumn(2); // The kinds: Qt has no Russian names for them, and calls a saved journal (*.ws) a game.
    // The names of saved journals differ in their middle, which a narrower column leaves out.
    table->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    dialog->resize(kFileDialogSize);

    const bool accepted = dialog->exec() == QDialog::Accepted;
    const QStringList files = accepted && dialog ? dialog->selectedFiles() : QStringList();
    // The next dialog looks at the folder that this one has left, and only then goes to its own.
    if (dialog)
        dialog->setDirectory(platform::InstallationFolder());
    delete dialog;
    return files;
}

std::optional<QString> First(const QStringList& files)
{
    return files.isEmpty() ? std::nullopt : std::optional(files.first());
}

} // namespace

QMessageBox* MakeMessageBox(QWidget* parent, QMessageBox::Icon icon, const QString& text, const QString& title,
                            QMessageBox::StandardButtons buttons, QMessageBox::StandardButton preferred)
{
    auto* box = new QMessageBox(icon, title.isEmpty() ? QApplication::applicationName() : title, {}, buttons, parent);
    box->setObjectName("messageBox");
    box->setTextFormat(Qt::PlainText);
    box->setText(text);
    for (const auto& [button, caption] : kButtonCaptions) {
        if (buttons.testFlag(button))
            box->button(button)->setText(caption);
    }
    if (preferred != QMessageBox::NoButton)
        box->setDefaultButton(preferred);
    return box;
}

QMessageBox::StandardButton ShowMessageBox(QWidget* parent, QMessageBox::Icon icon, const QString& text,
                                           const QString& title, QMessageBox::StandardButtons buttons,
                                           QMessageBox::StandardButton preferred)
{
    // Timers keep running under the box and may close its parent, which takes the box along.
    const QPointer box = MakeMessageBox(parent, icon, text, title, buttons, preferred);
    box->exec();
    const auto answer = box ? box->standardButton(box->clickedButton()) : QMessageBox::NoButton;
    delete box;
    return answer;
}

void ShowInfo(QWidget* parent, const QString& text, const QString& title)
{
    ShowMessageBox(parent, QMessageBox::Information, text, title, QMessageBox::Ok);
}

void ShowWarning(QWidget* parent, const QString& text, const QString& title)
{
    ShowMessageBox(parent, QMessageBox::Warning, text, title, QMessageBox::Ok);
}

void ShowError(QWidget* parent, const QString& text, const QString& title)
{
    ShowMessageBox(parent, QMessageBox::Critical, text, title, QMessageBox::Ok);
}

bool AskYesNo(QWidget* parent, const QString& text, const QString& title, EnterMeans enter)
{
    return Confirm(parent, text, title, enter, QMessageBox::Yes, QMessageBox::No);
}

bool AskOkCancel(QWidget* parent, const QString& text, const QString& title, EnterMeans enter)
{
    return Confirm(parent, text, title, enter, QMessageBox::Ok, QMessageBox::Cancel);
}

std::optional<QString> ChooseFileToOpen(QWidget* parent, const QString& title, const QString& start,
                                        const std::vector<FileFilter>& filters)
{
    return First(RunFileDialog(parent, title, start, filters, QFileDialog::ExistingFile));
}

QStringList ChooseFilesToOpen(QWidget* parent, const QString& title, const QString& start,
                              const std::vector<FileFilter>& filters)
{
    return RunFileDialog(parent, title, start, filters, QFileDialog::ExistingFiles);
}

std::optional<QString> ChooseFileToSave(QWidget* parent, const QString& title, const QString& start,
                                        const std::vector<FileFilter>& filters)
{
    return First(RunFileDialog(parent, title, start, filters, QFileDialog::AnyFile));
}

std::optional<QString> ChooseFolderDialog(QWidget* parent, const QString& initialFolder)
{
    auto folder = First(RunFileDialog(parent, "Выбор папки для сохранения", initialFolder, {}, QFileDialog::Directory));
    if (folder && !folder->endsWith('/'))
        *folder += '/';
    return folder;
}

std::optional<int> ChooseFromPopup(QWidget* parent, const std::vector<PopupItem>& items, std::optional<QPoint> position)
{
    const QPointer menu = new QMenu(parent);
    std::optional<int> chosen;
    for (const auto& item : items) {
        if (item.text.isEmpty()) {
            menu->addSeparator();
            continue;
        }
        QAction* action = menu->addAction(QString(item.text).replace("&", "&&"), [&] { chosen = item.id; });
        action->setEnabled(item.enabled);
        action->setCheckable(item.checked);
        action->setChecked(item.checked);
    }
    menu->exec(position.value_or(QCursor::pos()));
    delete menu;
    return chosen;
}
