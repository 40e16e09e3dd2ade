#include "station/editors/tools/notebook_dialog.h"

#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/widgets/prompts.h"

#include <QPlainTextEdit>

namespace {

constexpr int kMaxBytes = 1024 * 1024;
constexpr QSize kSize(640, 480);

QString NotebookPath()
{
    return platform::InstallationPath("notebook_ZV3.txt");
}

} // namespace

CCommonNotebookDialog::CCommonNotebookDialog(QWidget* parent)
    : FormDialog(parent, "notebook", "Записная книжка"), m_text(MakeTextBox("text")),
      m_save(MakeButton("save", "Сохранить", [this] { Save(); }))
{
    Add(m_text, 1);
    Add(InRow({Stretch{}, m_save, MakeButton("close", "Закрыть", [this] { reject(); })}));
    resize(kSize);
    if (const auto text = platform::ReadFile(NotebookPath()))
        m_text->setPlainText(FromCp1251(*text));
    m_save->setEnabled(false);
    connect(m_text, &QPlainTextEdit::textChanged, this, [this] { m_save->setEnabled(true); });
}

bool CCommonNotebookDialog::Save()
{
    const QByteArray bytes = ToCp1251(m_text->toPlainText().replace('\n', "\r\n"));
    if (const Status written = platform::ReplaceFile(NotebookPath(), bytes.left(kMaxBytes)); !written) {
        ShowError(this, "Не удалось сохранить блокнот.\r\n\r\n" + written.Reason());
        return false;
    }
    m_save->setEnabled(false);
    if (bytes.size() > kMaxBytes)
        ShowWarning(this, "Текст слишком длинный: сохранён только первый мегабайт.");
    return true;
}

bool CCommonNotebookDialog::m_AskToSave()
{
    if (!m_save->isEnabled())
        return true;
    showNormal();
    raise();
    const auto answer = ShowMessageBox(this, QMessageBox::Warning, "Сохранить содержимое блокнота?", {},
                                       QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::Cancel);
    if (answer == QMessageBox::Yes)
        return Save();
    if (answer == QMessageBox::No)
        m_save->setEnabled(false);
    // No button: the program is being terminated, and asking again would never end.
    return answer == QMessageBox::No || answer == QMessageBox::NoButton;
}

void CCommonNotebookDialog::reject()
{
    if (m_AskToSave())
        FormDialog::reject();
}
