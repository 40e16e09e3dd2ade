#include "station/editors/notifications/send_way_dialog.h"
#include "station/editors/notifications/send_way_lists.h"
#include "station/notify/notifier.h"
#include "station/notify/sendways/sms_providers.h"
#include "tests/support/notify/smtp_server.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"
#include "tests/support/wait_for.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QListWidget>

namespace {

class SendWaysTest : public DatabaseTest {
protected:
    SendWaysTest() { m_a_SendWays_CheckAndFixDefaults(ways); }

    s_SendWay& AddWay(SendType type, int order = 0)
    {
        s_SendWay& way = ways[m_a_SendWays_AddUserWay(ways)];
        way.m_sendtype = type;
        way.M_WEAK_ORDER = order;
        return way;
    }

    QUuid Edit(const QUuid& guid)
    {
        m_a_SendWays_FillListBox(ways, &box, guid);
        return m_a_SendWays_EditSelectedUserWay(ways, &box, notifier);
    }

    s_SendWaysSetts ways;
    ScriptedOperator ui;
    Notifier notifier{state, ways, ui};
    QListWidget box;
};

} // namespace

TEST_F(SendWaysTest, ListsShowOrderTypeAndDefaults)
{
    const QUuid mail = AddWay(SendType::Mail, 2).m_GUID;
    const QUuid sms = AddWay(SendType::Sms, 1).m_GUID;
    ways[sms].SetIsOn(false);
    m_a_SendWays_FillListBox(ways, &box, sms);
    m_a_SendWays_AssignListSelectionToDefault(ways, &box, DefaultAssignment::ForSms);
    m_a_SendWays_AssignListSelectionToDefault(ways, &box, DefaultAssignment::ForMail);

    QComboBox combo;
    m_a_SendWays_FillCombo(ways, &combo, {mail});
    ASSERT_EQ(combo.count(), 4);
    EXPECT_EQ(combo.itemText(1), "Выбор по УМОЛЧАНИЮ");
    EXPECT_EQ(combo.itemText(2), "[ смс ]  [отключен] Способ отправки № 2  [по умолчанию]");
    EXPECT_EQ(combo.currentText(), "[почта]  Способ отправки № 1");
    EXPECT_EQ(m_a_SendWays_GetGuidOfComboSelection(ways, &combo), mail);

    m_a_SendWays_AssignListSelectionToDefault(ways, &box, DefaultAssignment::Clear);
    EXPECT_FALSE(SendWayListText(ways, ways[sms]).contains("по умолчанию"));

    ways.erase(mail);
    EXPECT_TRUE(m_a_SendWays_GetGuidOfComboSelection(ways, &combo).isNull());
    m_a_SendWays_FillCombo(ways, &combo, {.selected = sms, .withUserWays = false});
    EXPECT_EQ(combo.currentIndex(), -1);
    m_a_SendWays_FillCombo(ways, &combo, {});
    EXPECT_EQ(combo.currentText(), "- Не выбран -");
}

TEST_F(SendWaysTest, DeletingAsksFirstAndFreesTheNameAndThePlace)
{
    QUuid second;
    for (int number = 1; number <= kMaxUserSendWays; ++number) {
        const QUuid added = m_a_SendWays_AddUserWay(ways);
        second = number == 2 ? added : second;
    }
    EXPECT_TRUE(m_a_SendWays_AddUserWay(ways).isNull());

    m_a_SendWays_FillListBox(ways, &box, second);
    ModalScript script;
    script.Message("удалить способ 'Способ отправки № 2' ?", QMessageBox::No).Message("удалить", QMessageBox::Yes);
    EXPECT_FALSE(m_a_SendWays_DeleteSelectedUserWay(ways, &box));
    EXPECT_TRUE(m_a_SendWays_DeleteSelectedUserWay(ways, &box));
    EXPECT_EQ(box.count(), 99);
    EXPECT_EQ(AddWay(SendType::None).GetDisplayName(), "Способ отправки № 2");
}

TEST_F(SendWaysTest, TheEditorKeepsWhatItDoesNotOffer)
{
    s_SendWay& way = AddWay(SendType::Sms, 7);
    way.m_sms_setts = {kSmsProviderBeeLine, "sms.example.org", 9000, "Пульт", "user", "secret"};
    way.m_mail_setts.m_bUseTranslit = true;
    way.m_mail_setts.SetPassword("mail secret");
    s_SendWay expected = way;
    expected.SetCaption("Основной");

    ModalScript script;
    script.Dialog([](QWidget& editor) {
        Type(editor, "name", "Основной");
        SaveScreenshot(editor, "notify-send-way");
        Select(editor, "provider", "SMS-шлюз");
        EXPECT_EQ(TextOf(editor, "smsPasswordLabel"), "идентификатор");
        EXPECT_FALSE(Find(editor, "smsLogin").isVisible());
        Select(editor, "provider", "BeeLine");
        Click(editor, "ok");
    });
    EXPECT_EQ(Edit(expected.m_GUID), expected.m_GUID);
    EXPECT_EQ(ways[expected.m_GUID], expected);
}

TEST_F(SendWaysTest, ATestMailUsesTheUnsavedSettingsAndCancelLeavesNoTrace)
{
    LoopbackSmtpServer server;
    const QUuid guid = AddWay(SendType::None).m_GUID;
    const s_SendWaysSetts before = ways;

    ModalScript script;
    script.Dialog([&](QWidget& editor) {
        Click(editor, "mail");
        Click(editor, "securityOff");
        Type(editor, "mailServer", "localhost ");
        Type(editor, "mailPort", QString::number(server.Port()));
        Type(editor, "mailLogin", server.login + ' ');
        Click(editor, "mailPassword");
        Type(editor, "testAddress", "guard@example");
        Click(editor, "testMail");
        Type(editor, "testAddress", "guard@example.org");
        Click(editor, "testMail");
        EXPECT_TRUE(WaitFor([&] { return !server.mails.empty(); }));
        SetChecked(editor, "on", false);
        Click(editor, "testMail");
        Click(editor, "cancel");
    });
    script.Dialog([&](QWidget& entry) {
        auto* field = entry.findChild<QLineEdit*>();
        EXPECT_EQ(field->echoMode(), QLineEdit::Password);
        field->setText(server.password);
        Click(entry, "ok");
    });
    script.Message("некорректный почтовый адрес").Message("Добавлено в очередь").Message("Не удалось добавить");

    EXPECT_TRUE(Edit(guid).isNull());
    EXPECT_TRUE(server.mails.at(0).body.startsWith("Тестовое SMS от Zorvan3+ ("));
    EXPECT_EQ(ways, before);
    EXPECT_EQ(notifier.WayUnderTest(), s_SendWay());
}
