#include "station/editors/objectcard/feedback/feedback_dialog.h"
#include "station/editors/objectcard/feedback/recipients_dialog.h"
#include "station/notify/sendways/user_ways.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <gtest/gtest.h>

namespace {

TEST(FeedbackDialog, OffersOnlyWhatTheChosenCommandsNeed)
{
    s_ObjFeedbackProps props;
    CEditListDlg_OBJZ_FEEDBACK dialog(nullptr, props, 45, 101);
    Click(dialog, "internet");
    EXPECT_TRUE(Find(dialog, "dial").isEnabled());
    EXPECT_FALSE(Find(dialog, "ip").isEnabled());
    Click(dialog, "receiver");
    EXPECT_FALSE(Find<QCheckBox>(dialog, "internet").isChecked());
    EXPECT_TRUE(Find(dialog, "ip").isEnabled());
    Click(dialog, "noStateRequest");
    for (const char* name : {"obx", "internet", "receiver", "ip", "sms1", "sms2Text", "armingUsers", "outletsOnObx"})
        EXPECT_FALSE(Find(dialog, name).isEnabled()) << name;
}

TEST(FeedbackDialog, SavesOnlyWhenEveryFieldIsSound)
{
    s_ObjFeedbackProps props;
    props.FBCK_FLAGS32 = kFbckDisarmWithConfirmation | kFbckNotificationsOn;
    s_ObjFeedbackProps expected = props;
    CEditListDlg_OBJZ_FEEDBACK dialog(nullptr, props, 45, 101);
    ShowWindow(dialog);
    for (const char* name : {"outlets", "outletsOnObx", "sms3", "confirmArming", "obx", "passObxNumber", "receiver"})
        Click(dialog, name);
    ModalScript script;
    script.Menu(" объект № 45, команда №3").Dialog([](QWidget& menu) { menu.close(); });
    Click(dialog, "sms3Choose");
    Click(dialog, "sms3Choose");
    Type(dialog, "armingUsers", "1,5,8-10");
    SaveScreenshot(dialog, "card-feedback");

    const std::array<QString, 3> fields[] = {
        {"ip", "10.0.0.300", "10,0,0,7 "}, {"obxNumber", "256", "3"}, {"outletsDevice", "300", "255"}};
    for (const auto& [name, bad, good] : fields) {
        Type(dialog, name, bad);
        Click(dialog, "ok");
        EXPECT_EQ(dialog.focusWidget(), &Find(dialog, name));
        EXPECT_TRUE(props == expected);
        Type(dialog, name, good);
    }
    Click(dialog, "ok");

    expected.FBCK_FLAGS32 |= kFbckOutletCommands | kFbckOutletsOnObx | kFbckArmWithConfirmation;
    expected.throughObx = expected.passObxNumber = expected.throughDriver = expected.allowSms[2] = true;
    expected.FBCK_SMS_OUTLETSDIRR = "port 45 k3";
    expected.FBCK_BLACKLIST_TOSTAND = 0b1110010001;
    expected.ipAddress = 0x0A000007;
    expected.obxSystemNumber = 3;
    expected.FBCK_OBX_OUTLETS = 255;
    EXPECT_TRUE(props == expected);
}

TEST(RecipientsDialog, ASavedFilterOutlivesCancelAndAnUnknownWayBecomesTheRule)
{
    s_SendWaysSetts ways;
    m_a_SendWays_CheckAndFixDefaults(ways);
    s_ObjFeedbackProps props;
    props.recipients[3].wayGuid = QUuid::createUuid();
    CEditListDlg_SMSHTTPSERV dialog(nullptr, props, ways);
    EXPECT_FALSE(Find(dialog, "filter4").isEnabled());
    Click(dialog, "on");
    Click(dialog, "used4");
    Type(dialog, "user4", "7");
    ModalScript script;
    script.Dialog([](QWidget& filter) {
        Click(filter, "code80");
        Click(filter, "ok");
    });
    Click(dialog, "filter4");
    Click(dialog, "cancel");
    EXPECT_TRUE(props.recipients[3].filter.classes[80 - 1]);
    EXPECT_EQ(props.FBCK_FLAGS32, 0u);

    script.Message("Нет способа отправки по адресу");
    Click(dialog, "ok");
    EXPECT_EQ(props.FBCK_FLAGS32, 0x8100u);
    EXPECT_EQ(props.recipients[3].userNumber, 7);
    EXPECT_EQ(props.recipients[3].wayGuid, m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress));
}

TEST(RecipientsDialog, TellsOfASwitchedOffWayAndAMistypedNumberAndNotOfAMailServerWithAShortName)
{
    s_SendWaysSetts ways;
    const QUuid way = m_a_SendWays_AddUserWay(ways);
    ways[way].m_sendtype = SendType::Mail;
    s_ObjFeedbackProps props;
    props.Set(kFbckNotificationsOn, true);
    props.Set(s_ObjFeedbackProps::RecipientFlag(0), true);
    props.recipients[0].address = "ops@mailhost";
    props.recipients[0].wayGuid = way;
    props.recipients[0].filter.classes.set();

    ModalScript script;
    for (const bool isOn : {true, false}) {
        ways[way].SetIsOn(isOn);
        CEditListDlg_SMSHTTPSERV dialog(nullptr, props, ways);
        if (!isOn)
            script.Message("Нет способа отправки по адресу: ops@mailhost");
        Click(dialog, "ok");
    }
    ways[way].SetIsOn(true);
    ways[way].m_sendtype = SendType::Sms;
    CEditListDlg_SMSHTTPSERV dialog(nullptr, props, ways);
    Type(dialog, "address1", "8916123456");
    script.Message("количество цифр в номере: 8916123456");
    Click(dialog, "ok");
}

} // namespace
