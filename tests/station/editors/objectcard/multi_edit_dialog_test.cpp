#include "station/core/pictures/picture_store.h"
#include "station/editors/objectcard/multi_edit_dialog.h"
#include "station/objects/reference_data.h"
#include "station/objects/reload/reload.h"
#include "station/objects/storage/object_save.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"
#include "tests/support/test_clock.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

namespace {

class MultiEdit : public DatabaseTest {
protected:
    /// Two objects, one with every property off and one with all on.
    void SetUp() override
    {
        state.m_configuratorOperator.rights = C_come_in | C_obj_create | C_obj_edit;
        ASSERT_TRUE(LoadAllReferenceData(data, state, ui));
        ObjectPictureStore pictures(state.m_settings, ui);
        using enum ObjectOption;
        for (const bool on : {false, true}) {
            s_ObjEditRequest request(data.m_Objects, {quint16(1 + on), 1}, {}, ObjectCardMode::Add,
                                     state.m_configuratorOperator.rights);
            request.m_Operation = ObjectEditOperation::Add;
            request.m_Object.m_dwdObjFlags = on ? UseTechnician | Debtor | HardMin | HardTest : ObjectOptions();
            request.m_Object.m_FeedBackProps.FBCK_FLAGS32 = on ? 0xFFF0 : 0x10;
            ASSERT_TRUE(CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(data, state, ui, pictures, request));
        }
    }

    /// As the next poll brings them.
    std::vector<ObjectConfig> Objects()
    {
        EXPECT_TRUE(PollAndReloadTables(data, state, ui));
        clock.Advance(1s);
        std::vector<ObjectConfig> objects;
        for (const s_ObjAddr address : data.m_Objects.m_a_ConditionsNP_GetSortedNPs_notfast())
            objects.push_back(*data.m_Objects.m_a_ConditionsNP_GetRawPtr(address));
        return objects;
    }

    TestClock clock;
    ScriptedOperator ui;
    ReferenceData data;
    CMultiEditObj_DIALOG dialog{nullptr, state};
    ModalScript script;
};

TEST_F(MultiEdit, EachButtonChangesOnlyItsOwnPropertyOfEveryObject)
{
    using Change = std::function<void(ObjectConfig&)>;
    const auto option = [](ObjectOption which, bool on) -> Change {
        return [=](ObjectConfig& object) { object.Set(which, on); };
    };
    const std::pair<const char*, Change> cases[] = {
        {"showProtectionOn", option(ObjectOption::HardMin, true)},
        {"showProtectionOff", option(ObjectOption::HardMin, false)},
        {"showTestsOff", option(ObjectOption::HardTest, false)},
        {"showTestsOn", option(ObjectOption::HardTest, true)},
        {"technicianOn", option(ObjectOption::UseTechnician, true)},
        {"debtorOff", option(ObjectOption::Debtor, false)},
        {"importanceOn", [](ObjectConfig& object) { object.CHANCTRL_ON = kImportantObject; }},
        {"assignTechnician", [](ObjectConfig& object) { object.TECHNIC_NUM = 32; }},
        {"technicianSmsOff", [](ObjectConfig& object) { object.m_FeedBackProps.Set(kFbckNotifyTechnician, false); }},
    };
    Type(dialog, "technicianNumber", "32");
    SaveScreenshot(dialog, "card-multi-edit");
    for (const auto& [button, change] : cases) {
        std::vector<ObjectConfig> expected = Objects();
        std::ranges::for_each(expected, change);
        script.Message("для ВСЕХ объектов", QMessageBox::Yes);
        Click(dialog, button);
        EXPECT_TRUE(Objects() == expected) << button;
    }

    script.Message("Подтвердите действие", QMessageBox::Yes);
    Click(dialog, "markContactId");
    EXPECT_TRUE(Objects()[1].m_FeedBackProps.recipients[0].filter.classes[93 - 1]);
}

TEST_F(MultiEdit, NothingChangesOnNoOrWithoutTheRight)
{
    const std::vector<ObjectConfig> before = Objects();
    script.Message("включить свойство \"Должник\"", QMessageBox::No).Message("от 1 до 32");
    Click(dialog, "debtorOn");
    Type(dialog, "technicianNumber", "33");
    Click(dialog, "assignTechnician");

    state.m_configuratorOperator.rights = C_come_in;
    script.Message("(68-52-19-1)").Message("(68-52-19)");
    Click(dialog, "debtorOn");
    Click(dialog, "markContactId");
    EXPECT_FALSE(dialog.Changed());
    EXPECT_TRUE(Objects() == before);
}

} // namespace
