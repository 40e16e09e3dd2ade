#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/editors/tools/notebook_dialog.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"

#include <QDir>
#include <QPlainTextEdit>

namespace {

QString NotebookPath()
{
    return platform::InstallationPath("notebook_ZV3.txt");
}

TEST(Notebook, AsksBeforeClosingAndKeepsTheTextForTheNextRun)
{
    ModalScript script;
    CCommonNotebookDialog notebook;
    ShowWindow(notebook);
    EXPECT_FALSE(Find(notebook, "save").isEnabled());
    Find<QPlainTextEdit>(notebook, "text").setPlainText("Ключи\nу сторожа");

    script.Message("Сохранить содержимое блокнота?", QMessageBox::Cancel);
    notebook.close();
    EXPECT_TRUE(notebook.isVisible());
    script.Message("Сохранить содержимое блокнота?", QMessageBox::Yes);
    Click(notebook, "close");
    EXPECT_FALSE(notebook.isVisible());

    EXPECT_EQ(*platform::ReadFile(NotebookPath()), ToCp1251("Ключи\r\nу сторожа"));
    EXPECT_EQ(TextOf(CCommonNotebookDialog(), "text"), "Ключи\nу сторожа");
}

TEST(Notebook, StaysOpenAndUnsavedAfterAFailedSave)
{
    ModalScript script;
    CCommonNotebookDialog notebook;
    ShowWindow(notebook);
    Type(notebook, "text", "text");
    ASSERT_TRUE(QDir().mkdir(NotebookPath()));
    script.Message("Сохранить содержимое", QMessageBox::Yes).Message("Не удалось сохранить блокнот");
    Click(notebook, "close");
    EXPECT_TRUE(notebook.isVisible());
    EXPECT_TRUE(Find(notebook, "save").isEnabled());
}

TEST(Notebook, SavesTheFirstMegabyteOfALongerText)
{
    ASSERT_TRUE(platform::ReplaceFile(NotebookPath(), (QByteArray(1022, 'x') + "\r\n").repeated(1025)));
    ModalScript script;
    CCommonNotebookDialog notebook;
    EXPECT_EQ(TextOf(notebook, "text").count('\n'), 1025);
    Find<QPlainTextEdit>(notebook, "text").insertPlainText("new");
    script.Message("только первый мегабайт");
    Click(notebook, "save");
    EXPECT_EQ(platform::ReadFile(NotebookPath())->size(), 1024 * 1024);
}

} // namespace
