#include "platform/storage/installation.h"
#include "station/editors/journals/joining_dialog.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_journal_file.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QDir>
#include <QTreeWidget>

#include <gtest/gtest.h>

namespace {

class JoiningDialog : public testing::Test {
protected:
    JoiningDialog()
    {
        QDir().mkpath(log);
        ShowWindow(dialog);
    }

    void WriteJournal(const QString& name, int day, bool complete = true)
    {
        SavedJournalWriter file;
        ASSERT_TRUE(file.Create(log, name, 1));
        ASSERT_TRUE(file.Add(JournalElementToRecord({.time = {{2020, 1, day}, {10, 20, 30}}})));
        ASSERT_TRUE(!complete || file.Complete());
        file.Keep();
    }

    QStringList FilesIn(const QString& folder) const { return QDir(log + folder).entryList(QDir::Files); }
    bool CanJoin() const { return Find(dialog, "join").isEnabled(); }

    const QString log = platform::InstallationPath("LOG") + '/';
    CJournalsJoiningDialog dialog{nullptr, 1};
    ModalScript script;
};

TEST_F(JoiningDialog, JoinsTheSoundFilesInNameOrderAndMovesThem)
{
    WriteJournal("a.ws", 1);
    WriteJournal("b.WS", 2);
    WriteJournal("c.ws", 3, false);
    EXPECT_FALSE(CanJoin());

    script.File(R"("c.ws" "b.WS" "a.ws")");
    Click(dialog, "open");
    const QString name = "log_2020_01_01_10_20_30--2020_01_02_10_20_30.ws";
    EXPECT_EQ(Find<QTreeWidget>(dialog, "files").topLevelItem(0)->text(0), "a.ws");
    EXPECT_EQ(TextOf(dialog, "targetName"), name);
    EXPECT_EQ(FilesIn("JOINED"), QStringList());
    SaveScreenshot(dialog, "reports-joining");

    script.Message("Исходные файлы перемещены в папку " + log + "PROCESSED/");
    Click(dialog, "join");
    EXPECT_EQ(FilesIn("JOINED"), QStringList{name});
    EXPECT_EQ(FilesIn("PROCESSED"), (QStringList{"a.ws", "b.WS"}));
    EXPECT_EQ(FilesIn(""), QStringList{"c.ws"});
    EXPECT_FALSE(CanJoin());
}

TEST_F(JoiningDialog, TakesAnotherFolderAfterAFailureAndCanLeaveTheSources)
{
    WriteJournal("a.ws", 1);
    script.File("a.ws").Message("Не удалось создать файл").Message("помещён в папку\r\n" + log + "ALL");
    Click(dialog, "open");
    Type(dialog, "targetFolder", log + "a.ws/");
    Click(dialog, "join");
    Type(dialog, "targetFolder", log + "ALL");
    SetChecked(dialog, "moveSources", false);
    Click(dialog, "join");
    EXPECT_EQ(FilesIn("ALL").size(), 1);
    EXPECT_EQ(FilesIn(""), QStringList{"a.ws"});
}

TEST_F(JoiningDialog, ReadsTheFilesFromTheFolderThatWasTypedIn)
{
    WriteJournal("a.ws", 1);
    script.File("a.ws").Message("помещён в папку");
    Click(dialog, "open");
    ASSERT_TRUE(QDir(log).mkdir("OLD") && QFile::rename(log + "a.ws", log + "OLD/a.ws"));
    Type(dialog, "folder", log + "OLD");
    Click(dialog, "join");
    EXPECT_EQ(FilesIn("PROCESSED"), QStringList{"a.ws"});
}

TEST_F(JoiningDialog, SaysWhenThereIsNothingToJoinAndForgetsACancelledChoice)
{
    WriteJournal("a.ws", 1, false);
    script.File("a.ws").Message("Не найдено сообщений для загрузки").File({});
    Click(dialog, "open");
    Click(dialog, "open");
    EXPECT_EQ(TextOf(dialog, "folder"), "");
    EXPECT_FALSE(CanJoin());
}

} // namespace
