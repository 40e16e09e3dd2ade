#include "station/editors/notifications/feedback_dialog.h"
#include "tests/support/events/processing_station.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QTest>

#include <gmock/gmock.h>

namespace {

constexpr quint32 kBothFlags = kFbckArmFromStation | kFbckOutletCommands;

class FeedbackDialogTest : public EventsTest {
protected:
    /// Object number, command, value and zone mask.
    using Sent = std::tuple<int, int, int, int>;

    std::vector<Sent> SentCommands() const
    {
        std::vector<Sent> sent;
        for (const FeedbackCommand& command : outputs.commands)
            sent.emplace_back(command.address.NOMER, command.command, command.value, command.extra);
        return sent;
    }

    void MakeCurrent(quint16 number, quint32 flags, bool series)
    {
        current = {number, 1};
        CObjectCondition& object = *objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(current);
        object.NAME = "Склад на Садовой";
        object.m_FeedBackProps.FBCK_FLAGS32 = flags;
        object.m_FeedBackProps.throughDriver = true;
        object.M_BIS_J_SERIES = series;
    }

    QString Comment() const { return ::TextOf(dialog, "comment"); }

    QString EnabledButtons() const
    {
        QStringList enabled;
        for (const char* name : {"arm", "disarm", "command1", "zonesOn"}) {
            if (Find(dialog, name).isEnabled())
                enabled << name;
        }
        return enabled.join(' ');
    }

    CZV3ObjectsList& objects = data.m_Objects;
    s_OperatorRecord& onDuty = state.m_curOperator;
    s_ObjAddr current;
    CSendFeedbackMessDialog dialog{nullptr, processor.Context(), [this] { return current; }};
};

} // namespace

TEST_F(FeedbackDialogTest, CommandsGoToTheObjectShownWhileTheOperatorHasTheRight)
{
    MakeCurrent(15, kBothFlags, true);
    ShowWindow(dialog);
    MakeCurrent(16, kBothFlags, true);

    SetChecked(dialog, "zone1", true);
    SetChecked(dialog, "zone16", true);
    for (const char* button : {"askState", "arm", "disarm", "command15", "zonesOn", "refresh", "zonesOff"})
        Click(dialog, button);
    onDuty.rights = J_viewonly;
    Click(dialog, "disarm");

    EXPECT_EQ(ui.NoticeTexts(), QStringList{"оператор не имеет прав для отправки сообщений ОС"});
    EXPECT_EQ(SentCommands(),
              (std::vector<Sent>{
                  {15, 1, 0, 0}, {15, 3, 0, 0}, {15, 15, 0, 0}, {15, 5, 15, 0}, {15, 17, 0, 0x8001}, {16, 19, 0, 0}}));
}

TEST_F(FeedbackDialogTest, ATouchOfTheSpaceBarDoesNotRepeatTheCommandLastClicked)
{
    MakeCurrent(15, kBothFlags, true);
    ShowWindow(dialog);
    QTest::mouseClick(&Find(dialog, "disarm"), Qt::LeftButton);
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Space);
    EXPECT_EQ(SentCommands(), (std::vector<Sent>{{15, 15, 0, 0}}));
}

TEST_F(FeedbackDialogTest, DisarmsNoOtherObjectThatHasGotTheNumberShown)
{
    MakeCurrent(15, kBothFlags, true);
    ShowWindow(dialog);
    CObjectCondition& other = *objects.m_a_ConditionsNP_GetRawPtr(current);
    other.NAME = "Аптека";
    other.ADDRESS = "пр. Мира, 1";
    Click(dialog, "disarm");
    EXPECT_EQ(ui.NoticeTexts(), QStringList{"объект не найден или отключен"});
    EXPECT_TRUE(outputs.commands.empty());
}

TEST_F(FeedbackDialogTest, OffersOnlyWhatTheObjectTakesAndSaysWhy)
{
    ShowWindow(dialog);
    EXPECT_EQ(Comment(), "объект не найден или отключен");
    Click(dialog, "askState");
    EXPECT_TRUE(outputs.commands.empty());

    const struct {
        quint32 flags;
        bool series;
        const char *buttons, *comment;
    } cases[] = {
        {kFbckArmFromStation, true, "arm disarm", "/ отключено упр. выходами"},
        {kFbckOutletCommands, true, "command1", "/ отключена пост. с пульта"},
        {kBothFlags, false, "arm command1", "/ не Ж-серия"},
    };
    for (const auto& [flags, series, buttons, comment] : cases) {
        MakeCurrent(15, flags, series);
        Click(dialog, "refresh");
        EXPECT_EQ(EnabledButtons(), buttons);
        EXPECT_EQ(Comment(), comment);
    }
    SaveScreenshot(dialog, "notify-feedback");

    onDuty.rights = J_viewonly;
    Click(dialog, "refresh");
    EXPECT_EQ(EnabledButtons(), "");
    EXPECT_EQ(Comment(), "оператор не имеет прав для отправки сообщений ОС");

    onDuty.rights = J_sendFBfrLampz;
    MakeCurrent(15, kBothFlags, true);
    Click(dialog, "refresh");
    EXPECT_EQ(EnabledButtons(), "command1");
    EXPECT_EQ(Comment(), "/ нет права пост. и снятия/ нет права упр. зонами");

    state.m_settings.SetWorkStation(2);
    state.m_settings.m_OwnWsRecord.rights.canEditBase = false;
    Click(dialog, "refresh");
    EXPECT_EQ(EnabledButtons(), "");
    EXPECT_EQ(Comment(), "Станция не имеет прав на управление объектами");

    objects.m_a_ConditionsNP_GetRawPtr(current)->bObjectIsIgnored = true;
    Click(dialog, "refresh");
    EXPECT_EQ(EnabledButtons(), "");
    EXPECT_EQ(Comment(), "объект не найден или отключен");
}
