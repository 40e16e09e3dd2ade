#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/editors/lists/contact_id_editor.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/contact_id_storage.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"
#include "tests/support/test_clock.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QListWidget>

namespace {

constexpr quint16 kBuiltInType = 18;

class ContactIdEditor : public DatabaseTest {
protected:
    void SetUp() override
    {
        ASSERT_TRUE(LoadAllReferenceData(data, state, ui));
        ASSERT_TRUE(LoadAllReferenceData(elsewhere, state, ui));
    }

    /// What another workstation has after its next poll.
    const ReferenceData& Elsewhere()
    {
        EXPECT_TRUE(PollAndReloadTables(elsewhere, state, ui));
        clock.Advance(1s);
        return elsewhere;
    }

    void AnswerName(const QString& name)
    {
        script.Dialog([name](QWidget& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            Click(dialog, "ok");
        });
    }

    TestClock clock;
    ScriptedOperator ui;
    ReferenceData data;
    ReferenceData elsewhere;
    quint16 current = kBuiltInType;
    ModalScript script;
};

TEST_F(ContactIdEditor, SignalsReachTheOtherWorkstationAndAFailedWriteChangesNothing)
{
    CEditListDlg_POINTID_ALT editor(nullptr, state, data, kBuiltInType, kBuiltInType, current);
    ASSERT_EQ(Find<QListWidget>(editor, "types").count(), 1);
    const s_CidCode key{998, true};
    script.Dialog([](QWidget& entry) {
        const auto sounds = [&] { return Find<QCheckBox>(entry, "siren").isChecked(); };
        Type(entry, "code", "130");
        EXPECT_TRUE(sounds()) << "as it does without a text";
        Type(entry, "code", "998");
        EXPECT_FALSE(sounds());
        Click(entry, "restoral");
        Type(entry, "text", "Дверь 'А' закрыта");
        Select(entry, "action", "Восстановление зоны");
        Click(entry, "siren");
        Click(entry, "ok");
    });
    Click(editor, "new");
    const auto signal = data.m_EventCodes.FindEntry(kBuiltInType, key);
    ASSERT_TRUE(signal);
    EXPECT_EQ(signal->text, "Дверь \"А\" закрыта");
    EXPECT_EQ(signal->action, 5);
    EXPECT_EQ(Elsewhere().m_EventCodes.FindEntry(kBuiltInType, key), signal);
    SaveScreenshot(editor, "card-contact-id");

    script.Dialog([](QWidget& entry) {
        Type(entry, "code", "998");
        SetChecked(entry, "restoral", true);
        Click(entry, "ok");
    });
    script.Message("Такой сигнал уже существует");
    Click(editor, "new");

    db.Execute("alter table POINTID_ALT add constraint NO_DELETION check (DELETED_MARK = 0)");
    script.Message("Действительно", QMessageBox::Yes).Message("Не удалось");
    Click(editor, "delete");
    EXPECT_EQ(data.m_EventCodes.FindEntry(kBuiltInType, key), signal);

    db.Execute("alter table POINTID_ALT drop constraint NO_DELETION");
    script.Message("Действительно", QMessageBox::Yes).Message("нельзя удалять");
    Click(editor, "delete");
    Click(editor, "deleteDevice");
    EXPECT_FALSE(data.m_EventCodes.FindEntry(kBuiltInType, key));
    EXPECT_FALSE(Elsewhere().m_EventCodes.FindEntry(kBuiltInType, key));

    db.Close();
    script.Message("нет прав на эту операцию");
    Click(editor, "new");
}

TEST_F(ContactIdEditor, ASignalThatIsOnlyGivenATextActsAsItsCodeMeans)
{
    CEditListDlg_POINTID_ALT editor(nullptr, state, data, kBuiltInType, kBuiltInType, current);
    script.Dialog([](QWidget& entry) {
        const auto actionOf = [&](const char* code, bool restoral = false) {
            Type(entry, "code", code);
            SetChecked(entry, "restoral", restoral);
            return Find<QComboBox>(entry, "action").currentText();
        };
        EXPECT_EQ(actionOf("130"), "Нарушение зоны") << "else each homecoming sounds the siren";
        EXPECT_EQ(actionOf("130", true), "Восстановление зоны");
        EXPECT_EQ(actionOf("409"), "Снятие");
        EXPECT_EQ(actionOf("409", true), "Постановка на охрану");
        EXPECT_EQ(actionOf("305"), "_нет действия_");
        EXPECT_EQ(actionOf("111"), "ПОЖАР") << "else the fire-monitoring service does not hear of it";
        Select(entry, "action", "Нарушение зоны");
        EXPECT_EQ(actionOf("409"), "Нарушение зоны") << "chosen by hand";
        Click(entry, "cancel");
    });
    Click(editor, "new");
}

TEST_F(ContactIdEditor, ATypeComesFromAFileIsEditedAndDeletedEverywhere)
{
    data.m_EventCodes.Put({{130, false}, "Взлом № %1 ё", 4, true, true, 2}, kBuiltInType, true);
    const EventCodeMap codes = data.m_EventCodes.GetTable(kBuiltInType);
    const QString path = platform::InstallationPath("panel.kyr_cid");
    CEditListDlg_POINTID_ALT editor(nullptr, state, data, 0, kLastDeviceType, current);
    script.File(path).File(path);
    AnswerName(data.m_DevTypes.DevTypes_GetByType(kBuiltInType)->DEVICE_DESC);
    script.Message("Повторное имя");
    AnswerName("Мой прибор");
    script.Message("Готово");
    Click(editor, "saveToFile");
    Click(editor, "addFromFile");
    ASSERT_EQ(current, kFirstUserDeviceType);
    EXPECT_TRUE(Elsewhere().m_EventCodes.GetTable(current) == codes);

    script.Dialog([](QWidget& dialog) {
        Click(dialog, "decrement");
        Click(dialog, "ok");
    });
    Click(editor, "editDevice");
    const auto device = Elsewhere().m_DevTypes.DevTypes_GetByType(current);
    ASSERT_TRUE(device);
    EXPECT_TRUE(device->M_DECR_ZONE_NUM);
    EXPECT_EQ(device, data.m_DevTypes.DevTypes_GetByType(current));

    data.m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays({12, 1})->DEVICE_TYPE = current;
    script.Message("нельзя удалять: он выбран в карточках объектов (1)\n12");
    Click(editor, "deleteDevice");
    EXPECT_TRUE(Elsewhere().m_DevTypes.DevTypes_GetByType(current));

    data.m_Objects.m_a_ConditionsNP_GetRawPtr({12, 1})->DEVICE_TYPE = kBuiltInType;
    script.Message("удалить прибор Мой прибор", QMessageBox::Yes);
    Click(editor, "deleteDevice");
    EXPECT_FALSE(Elsewhere().m_DevTypes.DevTypes_GetByType(kFirstUserDeviceType));
    EXPECT_TRUE(elsewhere.m_EventCodes.GetTable(kFirstUserDeviceType).empty());
}

TEST_F(ContactIdEditor, TheLastOf201TypesHoldsAll2000Signals)
{
    for (quint16 type = kFirstUserDeviceType; type < kFirstUserDeviceType + 200; ++type)
        ASSERT_TRUE(AddUserDeviceType(db, data, {{.DEVICE_TYPE = type}, {}}));
    for (quint16 key = 0; key < 2000; ++key)
        data.m_EventCodes.Put({s_CidCode::FromValue(key), QString(s_EventCodeEntry::kTextLength, u'ж')}, current, true);
    const QString path = platform::InstallationPath("full.kyr_cid");
    CEditListDlg_POINTID_ALT editor(nullptr, state, data, 0, kLastDeviceType, current);
    script.File(path).File(path);
    AnswerName("Полный");
    script.Message("Готово").Message("Таблица переполнена").Message("Невозможно добавить ещё один тип прибора");
    for (const char* command : {"saveToFile", "addFromFile", "new", "addFromFile"})
        Click(editor, command);

    ASSERT_EQ(current, 300);
    EXPECT_EQ(Find<CGridEditVyx>(editor, "grid").model()->rowCount(), 2000);
    EXPECT_TRUE(Elsewhere().m_EventCodes.GetTable(current) == data.m_EventCodes.GetTable(kBuiltInType));
}

TEST_F(ContactIdEditor, JunkAddsNoTypeAndTheOldFormatIsRead)
{
    const QString path = platform::InstallationPath("panel.DevicePointID");
    CEditListDlg_POINTID_ALT editor(nullptr, state, data, 0, kLastDeviceType, current);
    for (const char* junk : {"{}", "[1]", "<doc><device name='a'><signals>"}) {
        ASSERT_TRUE(platform::ReplaceFile(path, junk));
        for (const char* command : {"addFromFile", "addFromOldFile"}) {
            script.File(path).Message("Ошибка в формате файла!");
            Click(editor, command);
        }
    }
    EXPECT_EQ(db.QueryInt("select count(*) from DEVICESOFUSER"), 0);

    ASSERT_TRUE(platform::ReplaceFile(path, R"(<doc><device name="Old" subtype="3"><signals>
        <signal dwdTagPID="1130"><work a="5"><t>closed</t></work></signal></signals></device></doc>)"));
    script.File(path).Dialog([](QWidget& dialog) { Click(dialog, "ok"); }).Message("Готово");
    Click(editor, "addFromOldFile");
    EXPECT_EQ(Elsewhere().m_EventCodes.FindEntry(current, {130, true}), (s_EventCodeEntry{{130, true}, "closed", 5}));
}

} // namespace
