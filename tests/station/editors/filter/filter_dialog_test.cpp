#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/editors/filter/filter_dialog.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <gtest/gtest.h>

namespace {

bool IsChecked(const QWidget& window, const QString& name)
{
    return Find<QCheckBox>(window, name).isChecked();
}

TEST(FilterDialog, GroupButtonsChooseTheirCodesAndASaveSurvivesClosing)
{
    s_MessFilter filter;
    filter.on = true;
    filter.classes.set(12 - 1); // has no check box
    ModalScript script;
    script.Dialog([](QWidget& dialog) {
        Click(dialog, "alarmsOn");
        Click(dialog, "zone16");
        Type(dialog, "cidCodes", "100,300-302");
        SaveScreenshot(dialog, "card-filter");
        Click(dialog, "save");
        Click(dialog, "accessOff");
        EXPECT_FALSE(IsChecked(dialog, "code65"));
        EXPECT_TRUE(IsChecked(dialog, "kind9"));
        Click(dialog, "cancel");
    });
    ASSERT_TRUE(EditMessageFilter(nullptr, filter));

    s_MessFilter expected;
    expected.on = true;
    for (int code : {8, 65, 80, 82, 84, 85, 91, 92, 114})
        expected.classes.set(code - 1);
    expected.kinds.set();
    expected.zones.set(15);
    MessFilter_SetCidTexts(expected, "100,300-302", {});
    EXPECT_EQ(filter, expected);
    EXPECT_TRUE(MessFilter_TestMessage(filter, {.messageClass = 92, .kind = 3}));

    script.Dialog([](QWidget& dialog) {
        Click(dialog, "allOn");
        Click(dialog, "cancel");
    });
    EXPECT_FALSE(EditMessageFilter(nullptr, filter));
    EXPECT_EQ(filter, expected);
}

TEST(FilterDialog, EveryContactIdCodeIsReadHoweverTheListIsTyped)
{
    CEnterFilterDialog dialog(nullptr, {});
    for (const char* typed : {"130,131-133", "130 131\u00A0– 133", "130; 131—133", "E130-E133", "E130, E131 -133."}) {
        Type(dialog, "cidCodes", typed);
        Click(dialog, "save");
        EXPECT_EQ(dialog.Filter().cidCodes.count(), 4) << typed;
    }
    EXPECT_EQ(TextOf(dialog, "cidCodes"), "E130,131-133.");
}

TEST(FilterDialog, AFileReachesTheControlsOnlyAndADamagedOneNothing)
{
    const QString path = platform::InstallationPath("night.smsftr");
    ModalScript script;
    CEnterFilterDialog first(nullptr, {});
    Click(first, "allOn");
    Click(first, "zonesOn");
    Type(first, "cidParts", "1-3");
    script.File(path);
    Click(first, "saveToFile");
    Click(first, "save");

    CEnterFilterDialog second(nullptr, {});
    script.File(path);
    Click(second, "loadFromFile");
    EXPECT_EQ(second.Filter(), s_MessFilter{});

    ASSERT_TRUE(platform::ReplaceFile(path, "{\"N\": \"1"));
    script.File(path).Message("Не удалось загрузить шаблон");
    Click(second, "loadFromFile");
    Click(second, "save");
    EXPECT_EQ(second.Filter(), first.Filter());
}

} // namespace
