#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/editors/lists/codes_4p2_editor.h"
#include "station/editors/lists/obx_editor.h"
#include "station/editors/lists/persons_editor.h"
#include "station/editors/lists/zone_events_editor.h"
#include "station/objects/reference_data.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <gtest/gtest.h>

namespace {

class ObjectLists : public testing::Test {
protected:
    ObjectLists()
    {
        data.m_a_Colors = {
            {1, {RgbValue(200, 0, 0), "красный"}}, {3, {RgbValue(0, 120, 0), "зелёный"}}, {4, {0xFFFF, "нет"}}};
        card.m_OldAddr = {12, 1};
    }

    static CGridEditVyx& Grid(const QWidget& editor) { return Find<CGridEditVyx>(editor, "grid"); }

    ReferenceData data;
    s_ObjEditRequest card;
    CObjectCondition& object = card.m_Object;
    ModalScript script;
};

TEST_F(ObjectLists, NewCopiesTheCurrentEntryAndNoEditOverwritesAnother)
{
    object.DEVICE_TYPE = kDeviceType4p2;
    object.F_4P2 = {{0x1A, {"дверь № 3", 0x1A, 4, 2, true, 3}}, {0x1B, {"окно", 0x1B}}};
    CEditListDlg_OBJZ_4P2 editor(nullptr, data, card);
    ShowWindow(editor);
    EXPECT_EQ(RowTexts(Grid(editor), 0), QStringList({"1A", "2", "Нарушение зоны", "дверь № 3", ""}));
    EXPECT_EQ(Grid(editor).GetCellTextColor(0, 3), RgbValue(0, 120, 0));

    script.Dialog([](QWidget& entry) {
        EXPECT_EQ(Find<QComboBox>(entry, "color").count(), 2);
        Type(entry, "text", "a|b'c");
        SaveScreenshot(entry, "card-4p2-entry");
        Click(entry, "ok");
    });
    Click(editor, "new");
    EXPECT_EQ(object.F_4P2.at(0x1C), (s_Obj4p2Item{"a!b\"c", 0x1C, 4, 2, true, 3}));
    SaveScreenshot(editor, "card-4p2");

    script.Dialog([](QWidget& entry) {
        for (const char* code : {"g", "1a", "fg"}) {
            Type(entry, "code", code);
            Click(entry, "ok");
        }
    });
    script.Message("не указан код 4+2").Message("уже есть");
    DoubleClickCell(Grid(editor), 1, 0);
    EXPECT_EQ(ObjCond_Codes4p2Text(object.F_4P2), "3|F|0|0|1|окно|0|1A|4|1|3|дверь № 3|2|1C|4|1|3|a!b\"c|2|");

    script.Message("Действительно", QMessageBox::No).Message("Действительно", QMessageBox::Yes);
    Click(editor, "delete");
    Click(editor, "delete");
    EXPECT_EQ(object.F_4P2.size(), 2u);
    EXPECT_FALSE(object.F_4P2.contains(0x0F));

    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Escape})
        PressKey(Grid(editor), key);
    EXPECT_TRUE(editor.isVisible());
}

TEST_F(ObjectLists, WhoEntersA4p2AlarmDoesNotSilenceIt)
{
    object.DEVICE_TYPE = kDeviceType4p2;
    object.F_4P2[0] = {.text = "Кнопка 1"};
    CEditListDlg_OBJZ_4P2 editor(nullptr, data, card);
    const auto add = [&](const QString& text, const QString& action) {
        script.Dialog([=](QWidget& entry) {
            Type(entry, "text", text);
            if (!action.isEmpty())
                Select(entry, "action", action);
            Click(entry, "ok");
        });
        Click(editor, "new");
    };
    add("Кнопка 2", {});
    add("Взят", "Постановка на охрану");
    add("Окно", "Нарушение зоны");
    EXPECT_EQ(ObjCond_Codes4p2Text(object.F_4P2),
              "4|0|0|0|1|Кнопка 1|0|1|0|1|1|Кнопка 2|0|2|2|0|1|Взят|0|3|4|1|1|Окно|0|");
}

TEST_F(ObjectLists, AFullTemplateRoundTripsAndJunkChangesNothing)
{
    for (int code = 0; code < 256; ++code)
        object.F_4P2[quint8(code)] = {QString(60, u'Ж'), quint8(code), 14, 9, true, 255};
    const Codes4p2Table full = object.F_4P2;
    const QString path = platform::InstallationPath("all.4p2");
    CEditListDlg_OBJZ_4P2 editor(nullptr, data, card);
    script.Message("Таблица переполнена").File(path).Message("Шаблон сохранён");
    Click(editor, "new");
    Click(editor, "saveTemplate");

    const QString other = platform::InstallationPath("other.4p2");
    for (const char* junk : {"", "not a template", "3|1|2|3|4|5|6|7|8|9|10|"}) {
        ASSERT_TRUE(platform::ReplaceFile(other, junk));
        script.File(other).Message("Не удалось Загрузить шаблон");
        Click(editor, "loadTemplate");
        EXPECT_EQ(object.F_4P2.size(), 256u) << junk;
    }
    ASSERT_TRUE(platform::ReplaceFile(other, "0|"));
    script.File(other).Message("Шаблон загружен").File(path).Message("Шаблон загружен");
    Click(editor, "loadTemplate");
    EXPECT_TRUE(object.F_4P2.empty());
    Click(editor, "loadTemplate");
    EXPECT_TRUE(object.F_4P2 == full);
}

TEST_F(ObjectLists, AnObxEntryMustFitTheColumn)
{
    for (quint8 number = 0; number < 58; ++number)
        object.OBX[number] = {QString(150, 'x'), number};
    CEditListDlg_OBX_MESS_ACTIONS editor(nullptr, data, card);
    script.Dialog([](QWidget& entry) {
        EXPECT_EQ(TextOf(entry, "number"), "58");
        for (const char* number : {"300", "7", "200"}) {
            Type(entry, "number", number);
            Click(entry, "ok");
        }
        Type(entry, "text", "клавиатура");
        Click(entry, "ok");
    });
    script.Message("от 0 до 255").Message("уже есть").Message("Таблица переполнена");
    Click(editor, "new");
    EXPECT_EQ(object.OBX.at(200).text, "клавиатура");
    EXPECT_TRUE(object.OBX.at(200).needQuit) << "Who names a device does not silence its loss";
    EXPECT_EQ(object.OBX.size(), 59u);
}

TEST_F(ObjectLists, ANewZoneEventTakesTheNextFreeZone)
{
    ObjAddEventsList& events = object.m_CItemsList_OBJZ_ADD_EVE_NEW;
    for (const quint8 zone : {5, 6, 9, 255})
        events[zone] = {zone, {"открыто", 1, 1}, {"закрыто", 3, 0}};
    CEditListDlg_OBJZ_ADD_EVE_NEW editor(nullptr, data, card);
    script.Dialog([](QWidget& entry) { Click(entry, "ok"); });
    Click(editor, "new");
    EXPECT_EQ(events.at(7), (s_ObjAddEventItem{7, {"открыто", 1, 1}, {"закрыто", 3, 0}}));

    Grid(editor).SetCurRow(4);
    script.Dialog([](QWidget& entry) {
        EXPECT_EQ(TextOf(entry, "zone"), "1");
        for (const char* zone : {"0", "256", "9"}) {
            Type(entry, "zone", zone);
            Click(entry, "ok");
        }
    });
    script.Message("от 1 до 255").Message("от 1 до 255").Message("уже есть");
    Click(editor, "new");
    EXPECT_EQ(events.size(), 5u);

    object.DEVICE_TYPE = kDeviceType4p2;
    EXPECT_FALSE(CEditListDlg_OBJZ_ADD_EVE_NEW(nullptr, data, card).Run());
}

TEST_F(ObjectLists, WhoNamesAZoneDoesNotSilenceIt)
{
    ObjAddEventsList& events = object.m_CItemsList_OBJZ_ADD_EVE_NEW;
    CEditListDlg_OBJZ_ADD_EVE_NEW editor(nullptr, data, card);
    const auto addNamed = [&](const QString& name) {
        script.Dialog([=](QWidget& entry) {
            Type(entry, "breakText", name);
            SaveScreenshot(entry, "card-zone-event-entry");
            Click(entry, "ok");
        });
        Click(editor, "new");
    };
    addNamed("Склад");
    EXPECT_EQ(events.at(1), (s_ObjAddEventItem{1, {"Склад", 1, 1}, {"", 3, 0}}));

    const s_ObjAddEventItem calm{1, {"Кладовая", 3, 0}, {"закрыта", 3, 0}};
    events.at(1) = calm;
    addNamed("Касса");
    EXPECT_EQ(events.at(1), calm);
    EXPECT_EQ(events.at(2), (s_ObjAddEventItem{2, {"Касса", 1, 1}, {"закрыта", 3, 0}}));
}

TEST_F(ObjectLists, APersonGetsReducedPhonesAndAUserNumberOfTheirOwn)
{
    s_RespPersonList& persons = object.m_CItemsList_RESPONSIBLE_PERSON;
    for (const quint8 id : {0, 1, 3})
        persons[id] = {.UID_IN_DEVICE = id, .NAME = "Петров", .USERNUM_FORDEV = id};
    CEditListDlg_RESPONSIBLE_PERSON editor(nullptr, data, card);
    script.Dialog([](QWidget& entry) {
        Type(entry, "name", "Иванова");
        Type(entry, "phone1", "(900) 111-22-33 доб 5");
        Type(entry, "phone2", "12345");
        EXPECT_EQ(TextOf(entry, "reduced1"), "9001112233");
        SaveScreenshot(entry, "card-person-entry");
        for (const char* number : {"3", "257"}) {
            Type(entry, "userNumber", number);
            Click(entry, "ok");
        }
    });
    script.Message("уже используется");
    Click(editor, "new");
    EXPECT_EQ(persons.at(2), (s_ResponsiblePersonItem{2, "Иванова", {"9001112233"}, false, 32}));
    SaveScreenshot(editor, "card-persons");

    script.Dialog([](QWidget& entry) { Click(entry, "ok"); }); // the person's own number is no clash
    Click(editor, "edit");

    for (quint8 id = 4; id < 32; ++id)
        persons[id] = {id};
    script.Message("Таблица переполнена");
    Click(editor, "new");
}

} // namespace
