#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/editors/messagetypes/message_types_editor.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/mess_sound_file.h"
#include "station/objects/storage/mess_type_storage.h"
#include "station/widgets/grids/grid_edit.h"
#include "tests/support/runtime/running_station.h"
#include "tests/support/wait_for.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QFile>

namespace {

constexpr quint16 kCode = kMessZoneAlarm;

QString WriteFile(const QString& name, const QByteArray& content)
{
    const QString path = platform::InstallationPath(name);
    EXPECT_TRUE(platform::ReplaceFile(path, content));
    return path;
}

class MessageTypes : public testing::Test {
protected:
    void SetUp() override
    {
        station.Start();
        factory = station.data.m_a_MessTypes;
        editor.emplace(nullptr, station.state, station.data, station.runtime.Sounds());
        ShowWindow(*editor);
        const auto types = EditableMessTypes(station.data);
        Grid().SetCurRow(int(std::ranges::find(types, kCode, &s_MessTypeItem::code) - types.begin()));
    }

    CGridEditVyx& Grid() { return Find<CGridEditVyx>(*editor, "types"); }
    s_MessTypeItem Edited() const { return station.data.MessType(kCode); }

    /// `answers` scripts the windows that open inside the dialog, or after it.
    void Edit(
        const std::function<void(QWidget&)>& work, const std::function<void()>& answers = [] {})
    {
        script.Dialog([work](QWidget& dialog) {
            work(dialog);
            Click(dialog, "ok");
        });
        answers();
        Click(*editor, "edit");
    }

    void AttachSound(const QByteArray& bytes)
    {
        Edit(
            [](QWidget& dialog) {
                Click(dialog, "chooseSound");
                Click(dialog, "ownSound");
            },
            [&] { script.File(WriteFile("siren.v2.wav", bytes)); });
    }

    void Import(const QString& elements)
    {
        script.File(
            WriteFile("in.messtypeexp", ("<messages_user_values>" + elements + "</messages_user_values>").toUtf8()));
        Click(*editor, "import");
    }

    /// What the database holds, as a station that starts now sees it.
    std::map<quint16, s_MessTypeItem> Stored()
    {
        ReferenceData loaded;
        EXPECT_TRUE(LoadAllReferenceData(loaded, station.state, station.ui));
        return loaded.m_a_MessTypes;
    }

    RunningStation station;
    std::map<quint16, s_MessTypeItem> factory;
    ModalScript script;
    std::optional<CEditWatcherMess_Dialog> editor;
};

TEST_F(MessageTypes, AnEditReachesAnotherWorkstationWithItsSound)
{
    ReferenceData other;
    ASSERT_TRUE(LoadAllReferenceData(other, station.state, station.ui));
    const QByteArray sound(512'000, 's');
    AttachSound(sound);
    EXPECT_EQ(*platform::ReadFile(s_mess_sound_file::MakeName(Edited())), sound) << "before any reload";
    Edit([](QWidget& dialog) {
        Type(dialog, "text", " Д'Артаньян 100% ");
        auto& color = Find<QComboBox>(dialog, "color");
        color.setCurrentIndex(color.currentIndex() == 0 ? 1 : 0);
        SetChecked(dialog, "acknowledged", false);
        SaveScreenshot(dialog, "configurator-message-type");
    });
    SaveScreenshot(*editor, "configurator-message-types");

    const QString pattern = factory[kCode].m_GetText();
    ASSERT_TRUE(pattern.contains('%'));
    EXPECT_EQ(Edited().MESS_TEXT, "Д'Артаньян 100_ " + pattern.mid(pattern.indexOf('%')));
    EXPECT_NE(Edited().ColorIndex(), factory[kCode].COLOR);
    EXPECT_FALSE(Edited().IS_QUIT);
    EXPECT_EQ(RowTexts(Grid(), Grid().GetCurRow()).last(), "файл.");

    ASSERT_TRUE(QFile::remove(s_mess_sound_file::MakeName(Edited())));
    ChangeList_PollNewUids(other.m_db_changes_list, station.db, {.tables = true});
    ASSERT_TRUE(ReloadAllNewActualDataFromDBase__func_is_not_trd_safe(other, station.state, station.ui));
    EXPECT_EQ(other.MessType(kCode), Edited());
    EXPECT_EQ(*platform::ReadFile(s_mess_sound_file::MakeName(other.MessType(kCode))), sound);
}

TEST_F(MessageTypes, RefusesSoundsThatCannotBeStored)
{
    Edit(
        [](QWidget& dialog) {
            Click(dialog, "chooseSound");
            Click(dialog, "ownSound");
        },
        [this] {
            script.File(WriteFile("long.wav", QByteArray(512'001, 's'))).Message("Файл превышает размер 500 кБ");
        });
    EXPECT_FALSE(Edited().sound);
    EXPECT_EQ(Edited().soundMode, MessSoundMode::Default);

    EXPECT_FALSE(ReadMessSoundFile(WriteFile("empty.wav", {})));
    EXPECT_FALSE(ReadMessSoundFile(WriteFile("siren.w v", "s")));
    ASSERT_TRUE(platform::MakeFolders(platform::InstallationPath("dotted.folder")));
    EXPECT_FALSE(ReadMessSoundFile(WriteFile("dotted.folder/siren", "s")));
}

TEST_F(MessageTypes, PlaysAndRemovesTheStoredSound)
{
    AttachSound("sound");
    const QString copy = s_mess_sound_file::MakeDemoName(Edited());
    Edit(
        [this](QWidget& dialog) {
            EXPECT_EQ(TextOf(dialog, "storedSize"), "5");
            Click(dialog, "storedPlay");
            EXPECT_TRUE(WaitFor([this] { return station.sounds.Commands().contains("play file.wav"); }));
            Click(dialog, "removeSound");
            EXPECT_FALSE(Find(dialog, "storedPlay").isEnabled());
        },
        [this] { script.Message("Подтвердите удаление файла", QMessageBox::Yes); });

    EXPECT_FALSE(QFile::exists(copy));
    EXPECT_FALSE(Edited().sound);
    EXPECT_EQ(Edited().soundMode, MessSoundMode::Default);
    EXPECT_EQ(station.db.QueryInt("select count(MESS_SOUND_BODY) from MESS_TYPES"), 0);
}

TEST_F(MessageTypes, ExportResetAndImportRoundTrip)
{
    Import(QString(R"(<m type="%1" byUserColorUsed="1" UserColor="3" byNeedToQuit="0" by_ee_rem_sound="2")"
                   R"( MessTextForWatcher="&quot;Ёж&quot; &amp; &lt;уж&gt;"/>)")
               .arg(kCode));
    const s_MessTypeItem changed = Edited();
    EXPECT_EQ(changed.MESS_TEXT, "\"Ёж\" & <уж>");

    const QString path = platform::InstallationPath("out.messtypeexp");
    script.File(path);
    Click(*editor, "export");
    const QString file = QString::fromUtf8(*platform::ReadFile(path));
    EXPECT_TRUE(file.startsWith("<messages_user_values>\r\n<m type=\"00003\" "));
    EXPECT_TRUE(file.contains(R"( byUserColorUsed="1" UserColor="3" byNeedToQuit="0" by_ee_rem_sound="2")"
                              R"( MessTextForWatcher="&quot;Ёж&quot; &amp; &lt;уж&gt;" />)"
                              "\r\n"));

    script.Message("сбросить ВСЕ", QMessageBox::Yes).Message("ПОДТВЕРДИТЕ ЕЩЁ РАЗ", QMessageBox::No);
    Click(*editor, "resetAll");
    EXPECT_EQ(Edited(), changed);
    for (const bool all : {true, false}) {
        script.Message("по умолчанию", QMessageBox::Yes);
        if (all)
            script.Message("ПОДТВЕРДИТЕ ЕЩЁ РАЗ", QMessageBox::Yes);
        Click(*editor, all ? "resetAll" : "reset");
        EXPECT_EQ(Edited().m_GetText(), factory[kCode].m_GetText());
        EXPECT_EQ(Edited().IS_QUIT, factory[kCode].IS_QUIT);
        EXPECT_TRUE(Stored() == station.data.m_a_MessTypes);

        script.File(path);
        Click(*editor, "import");
        EXPECT_EQ(Edited(), changed);
    }
}

TEST_F(MessageTypes, AnImportTakesOnlyWhatIsSafe)
{
    Import(QString(R"(<m type="%1" by_ee_rem_sound="3" byUserColorUsed="1" UserColor="259" MessTextForWatcher="%2"/>)"
                   R"(<m type="%3" MessTextForWatcher="wrapped"/><m type="256" MessTextForWatcher="system"/>)")
               .arg(QString::number(kCode), "%n%s%s" + QString(200, 'x'), QString::number(kCode + 65536)));
    EXPECT_EQ(Edited().MESS_TEXT, "%n%s%s" + QString(94, 'x'));
    EXPECT_EQ(Edited().soundMode, MessSoundMode::Default);
    EXPECT_FALSE(Edited().USER_COLOR_USED);
    EXPECT_EQ(Edited().IS_QUIT, factory[kCode].DEF_IS_QUIT);
    EXPECT_EQ(station.data.MessType(256), factory[256]);

    station.AddObject({12, 1});
    station.Alarm({12, 1}, kCode);
    EXPECT_EQ(station.CountLogged(kCode), 1);
}

TEST_F(MessageTypes, AFailureIsShownAndChangesNothing)
{
    for (const char* junk : {"<other/>", R"(<messages_user_values><m type="3" MessTextForWatcher="cut"/><m ty)"}) {
        script.File(WriteFile("junk.messtypeexp", junk)).Message("не файл настроек сообщений");
        Click(*editor, "import");
    }

    station.db.Execute("create exception REFUSED 'refused'");
    station.db.Execute(QString("create trigger REFUSE for MESS_TYPES before update as "
                               "begin if (new.MESS_TYPE = %1) then exception REFUSED; end")
                           .arg(kCode));
    script
        .File(WriteFile("in.messtypeexp", QString(R"(<messages_user_values><m type="4" MessTextForWatcher="first"/>)"
                                                  R"(<m type="%1"/></messages_user_values>)")
                                              .arg(kCode)
                                              .toUtf8()))
        .Message("Действие отменено");
    Click(*editor, "import");
    Edit([](QWidget& dialog) { Type(dialog, "text", "new"); }, [this] { script.Message("Действие отменено"); });

    EXPECT_TRUE(station.data.m_a_MessTypes == factory);
    EXPECT_TRUE(Stored() == factory);
}

TEST_F(MessageTypes, AClientNeedsTheOpenConfigurator)
{
    station.state.m_settings.SetWorkStation(2);
    Edit([](QWidget& dialog) { Type(dialog, "text", "new"); }, [this] { script.Message("нет прав на эту операцию"); });
    script.Message("нет прав на эту операцию");
    Click(*editor, "import");
    station.state.m_settings.SetWorkStation(1);
    EXPECT_TRUE(Stored() == factory);
}

} // namespace
