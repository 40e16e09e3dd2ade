#include "station/core/json.h"
#include "station/devices/modems/sms_queues.h"
#include "station/notify/notifier.h"
#include "station/notify/sendways/send_log.h"
#include "station/notify/sendways/sms_providers.h"
#include "station/notify/sendways/user_ways.h"
#include "tests/support/notify/http_server.h"
#include "tests/support/notify/smtp_server.h"
#include "tests/support/reported_lines.h"
#include "tests/support/station/scripted_operator.h"
#include "tests/support/station/test_database.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <QElapsedTimer>
#include <QLoggingCategory>

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr auto kPhone = "+79001234567";
constexpr auto kAddress = "o'brien.guard@example.org";

class NotifierTest : public DatabaseTest {
protected:
    NotifierTest()
    {
        m_a_SendWays_CheckAndFixDefaults(ways);
        notifier.AttachModem(modem, modemLog);
    }

    s_SendWay& AddWay(SendType type, qint32 provider = kSmsProviderNone)
    {
        s_SendWay& way = ways[m_a_SendWays_AddUserWay(ways)];
        way.m_sendtype = type;
        way.m_mail_setts = smtp.Settings();
        way.m_sms_setts = {.m_provider = provider, .m_host_port = service.Port()};
        return way;
    }

    QUuid MailWay() { return AddWay(SendType::Mail).m_GUID; }
    QUuid SmsWay(qint32 provider) { return AddWay(SendType::Sms, provider).m_GUID; }

    Row LastRow() { return db.QueryRow("select * from SMSHTTPSERV order by UID desc").value(); }
    qint64 CountWith(int status) { return db.QueryInt("select count(*) from SMSHTTPSERV where STATUS=?", {status}); }

    bool RunUntil(const std::function<bool()>& condition)
    {
        return WaitFor([&] {
            notifier.SmsHttp_UpdateQueueRows();
            return condition();
        });
    }
    bool StatusBecomes(int status)
    {
        return RunUntil([&] { return LastRow().Int("STATUS") == status; });
    }

    void AnswerSms(const QByteArray& toPost, const QByteArray& toQuestion)
    {
        service.answer = [=](const HttpRequest& request) {
            return HttpAnswer{.body = request.method == "POST" ? toPost : toQuestion};
        };
    }

    TestClock clock;
    LoopbackSmtpServer smtp;
    LoopbackHttpServer service;
    s_SendWaysSetts ways;
    ModemSmsQueues modem;
    s_TimedLogLines modemLog;
    ScriptedOperator ui;
    Notifier notifier{state, ways, ui};
};

} // namespace

TEST_F(NotifierTest, MailsTheEndOfALongTextThroughTheDefaultWayAndRecordsItsBeginning)
{
    const QUuid mailWay = MailWay();
    m_a_SendWays_FillDefaultsWithUserWay(ways, mailWay);
    const QString tail = "д'Артаньян\r\n" + QString(988, 'x');

    ASSERT_TRUE(notifier.Send({m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress),
                               QString(500, '-') + tail,
                               kAddress,
                               {15, 2}}));
    ASSERT_TRUE(RunUntil([&] { return notifier.SmtpLog().Text().contains(" << д'Артаньян<RN>xxx"); }));

    EXPECT_EQ(smtp.mails.at(0).recipient, kAddress);
    EXPECT_TRUE(smtp.mails.at(0).header.contains("From: \"station@example.org\" <station@example.org>\r\n"
                                                 "Reply-To: station@example.org\r\nX-Priority: 2 (High)\r\n"));
    EXPECT_EQ(QString(smtp.mails.at(0).body).trimmed(), tail);
    ASSERT_TRUE(StatusBecomes(kSendHandedToMail));
    const Row row = LastRow();
    EXPECT_EQ(row.Text("MESSTEXT"), tail.left(200));
    EXPECT_EQ(row.Text("PHONENUM"), "o'brien.guar");
    EXPECT_EQ(QUuid(row.Text("SENDWAYGUID")), mailWay);
    EXPECT_EQ(std::pair(row.Int("NOMER"), row.Int("RAZDEL")), std::pair(15, 2));
}

TEST_F(NotifierTest, ARefusedMailIsTriedOnceMoreAndNoLogHoldsThePassword)
{
    const ReportedLines reported;
    QLoggingCategory::setFilterRules("zorvan.smtp.debug=true");
    smtp.scripted["RCPT"] = "550 no such user";

    notifier.Send({MailWay(), "Тревога", kAddress});
    ASSERT_TRUE(WaitFor([&] { return notifier.SmtpLog().Text().contains("не удалась"); }));
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_EQ(LastRow().Int("STATUS"), kSendWaiting);
    clock.Advance(61s);
    EXPECT_TRUE(StatusBecomes(kSendNotDelivered));
    QLoggingCategory::setFilterRules({});

    EXPECT_EQ(smtp.connections, 2);
    EXPECT_EQ(notifier.SmtpLog().Text().count("попытка отправить не удалась"), 2);
    EXPECT_TRUE(notifier.SmtpLog().Text().contains("RCPT TO")) << "the reason";
    EXPECT_THAT(
        (reported.With("").join('\n') + notifier.SmtpLog().Text()).toStdString(),
        testing::AllOf(HasSubstr("AUTH LOGIN"), HasSubstr("Error: Server returned error after sending RCPT TO."),
                       Not(HasSubstr(smtp.password.data())), Not(HasSubstr(smtp.password.toBase64().toStdString()))));
}

TEST_F(NotifierTest, WhatCannotBeSentLeavesNoRow)
{
    const QUuid switchedOff = MailWay();
    ways[switchedOff].SetIsOn(false);
    EXPECT_FALSE(notifier.Send({switchedOff, "текст", kAddress}));
    EXPECT_FALSE(notifier.Send({SmsWay(kSmsProviderNone), "текст", kPhone}));
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_TRUE(ui.WasTold("Выберите для него другого провайдера СМС"));
    EXPECT_FALSE(notifier.Send({m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress), "текст", "12-34"}));

    StationState basic(Edition::Basic);
    basic.m_db.Open(db.Location());
    EXPECT_FALSE(Notifier(basic, ways, ui).Send({SmsWay(kSmsProviderMts), "текст", kPhone}));

    state.m_settings.SetWorkStation(2);
    EXPECT_FALSE(notifier.Send({MailWay(), "текст", kAddress}));
    EXPECT_EQ(db.QueryInt("select count(*) from SMSHTTPSERV"), 0);
}

TEST_F(NotifierTest, TheOperatorHearsOfEverybodyWhoHasNoWay)
{
    const QUuid byAddress = m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress);
    const QUuid technician = m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_ForTechnic);
    const QUuid switchedOff = SmsWay(kSmsProviderModem);
    ways[switchedOff].SetIsOn(false);
    MailWay();
    const auto isTold = [&](const QUuid& way, const char* recipient, s_ObjAddr object = {15, 2}) {
        const auto before = ui.Notices().size();
        EXPECT_FALSE(notifier.Send({way, "Тревога", recipient, object}));
        clock.Advance(11min);
        notifier.SmsHttp_UpdateQueueRows();
        return ui.Notices().size() > before;
    };
    EXPECT_TRUE(isTold(byAddress, "8 900 123-45-67"));
    EXPECT_TRUE(ui.WasTold("15 / 2 (\"8 900 123-45-67\")"));
    EXPECT_FALSE(isTold(byAddress, "8 900 123-45-67")) << "he knows it";
    EXPECT_TRUE(isTold(byAddress, kAddress)) << "the way for mail is not the default";
    EXPECT_TRUE(isTold(QUuid::createUuid(), "+79007654321")) << "his own was deleted, and there is no default";
    EXPECT_FALSE(isTold(technician, "")) << "the station has none";
    EXPECT_TRUE(isTold(technician, kPhone));
    EXPECT_FALSE(isTold(technician, kPhone, {16, 2})) << "he is the same for all objects";

    m_a_SendWays_FillDefaultsWithUserWay(ways, switchedOff);
    EXPECT_FALSE(isTold(byAddress, kPhone)) << "the operator has switched it off";
}

TEST_F(NotifierTest, EachEmergencyWithoutAWayIsToldWithinAMinute)
{
    notifier.Send({QUuid::createUuid(), "Тревога", "12-34", {7, 1}});
    notifier.SmsHttp_UpdateQueueRows();
    const auto newNotices = [&](const std::vector<quint16>& fires) {
        const auto before = ui.Notices().size();
        for (const quint16 object : fires)
            notifier.Send({QUuid::createUuid(), "Пожар", kPhone, {object, 1}, true});
        notifier.SmsHttp_UpdateQueueRows();
        return ui.Notices().size() - before;
    };
    EXPECT_EQ(newNotices({15}), 1u);
    EXPECT_EQ(newNotices({15, 16, 15}), 0u);
    clock.Advance(61s);
    EXPECT_EQ(newNotices({}), 1u);
    EXPECT_TRUE(ui.WasTold("СМС в МЧС не отправлены"));
    EXPECT_TRUE(ui.WasTold("Объекты: 15 / 1, 16 / 1\n"));

    clock.Advance(61s);
    notifier.Send({SmsWay(kSmsProviderNone), "Пожар", kPhone, {17, 1}, true});
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_TRUE(ui.WasTold("Объекты: 17 / 1\n")) << "no provider, no way";

    clock.Advance(61s);
    EXPECT_FALSE(notifier.Send({SmsWay(kSmsProviderMts), "Пожар", "", {18, 1}, true}));
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_TRUE(ui.WasTold("Объекты: 18 / 1\n")) << "nobody has entered the number";
}

TEST_F(NotifierTest, AStartNamesTheEmergenciesThatTheLastRunDidNotSend)
{
    const QUuid way = SmsWay(kSmsProviderModem);
    notifier.Send({way, "Магазин\r\nул. Ленина\r\nПожар", kPhone, {14, 1}, true});
    clock.Advance(61min);
    notifier.Send({way, "Магазин\r\nул. Ленина\r\nПожар", kPhone, {15, 2}, true});
    notifier.Send({way, "Нет 220 В\nул. Мира", kPhone, {16, 1}});
    notifier.Stop();
    QStringList told;
    notifier.TellClientsBy([&](const QString& text) { told << text; });
    notifier.Start();
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_TRUE(ui.WasTold("СМС в МЧС не отправлены. Объекты: 15 / 2\n")) << "and not yesterday's fire";
    told.clear();
    clock.Advance(61s);
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_TRUE(told.join("").contains("15 / 2")) << "no client was connected yet";
}

TEST_F(NotifierTest, TheClientsHearOfEmergenciesOnly)
{
    QStringList told;
    notifier.TellClientsBy([&told](const QString& text) { told << text; });
    const QUuid way = SmsWay(kSmsProviderModem);
    const auto send = [&](quint16 object, bool isEmergency, SendOutcome outcome) {
        notifier.Send({way, "Тревога", kPhone, {object, 1}, isEmergency});
        modem.Settle(modem.Waiting().TakeDue().value(), outcome);
        notifier.SmsHttp_UpdateQueueRows();
        notifier.SmsHttp_UpdateQueueRows();
    };
    send(15, false, SendOutcome::Unsendable);
    EXPECT_TRUE(ui.WasTold("Некоторые СМС или письма не отправлены"));
    send(16, true, SendOutcome::Sent);
    EXPECT_EQ(told, QStringList());
    clock.Advance(11min);
    const auto before = ui.Notices().size();
    send(17, true, SendOutcome::Unsendable);
    EXPECT_EQ(ui.Notices().size(), before + 1);
    EXPECT_THAT(told, testing::ElementsAre(
                          testing::Truly([](const QString& text) { return text.contains("Объекты: 17 / 1\n"); })));

    notifier.Send({way, "Пожар", kPhone, {18, 1}, true});
    clock.Advance(6min);
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_TRUE(told.back().contains("не уходят, в том числе в МЧС"));
}

TEST_F(NotifierTest, EachOperatorHearsOnceOfAnOutageAndAgainWhileAnEmergencyWaits)
{
    const QUuid way = SmsWay(kSmsProviderModem);
    const auto timesToldAfter = [&](std::chrono::minutes time) {
        clock.Advance(time);
        notifier.SmsHttp_UpdateQueueRows();
        return ui.NoticeTexts().filter("не уходят").size();
    };
    notifier.Send({way, "Тревога", kPhone});
    EXPECT_EQ(timesToldAfter(6min), 1);
    EXPECT_EQ(timesToldAfter(11min), 1);
    state.m_curOperator.number = 1; // Takes over from somebody who has closed the notice.
    EXPECT_EQ(timesToldAfter(11min), 2);
    notifier.Send({way, "Пожар", kPhone, {15, 1}, true});
    EXPECT_EQ(timesToldAfter(11min), 3);

    while (auto sms = modem.Waiting().TakeDue())
        modem.Settle(std::move(*sms), SendOutcome::Sent);
    EXPECT_EQ(timesToldAfter(11min), 3);
    notifier.Send({way, "Тревога", kPhone});
    EXPECT_EQ(timesToldAfter(6min), 4);
    smtp.scripted["MAIL"] = "451 try again later";
    notifier.Send({MailWay(), "Тревога", kAddress});
    EXPECT_EQ(timesToldAfter(6min), 4);
    modem.Settle(modem.Waiting().TakeDue().value(), SendOutcome::Sent);
    EXPECT_EQ(timesToldAfter(6min), 5) << "now the mails stand still instead";
    notifier.Send({way, "Тревога", kPhone});
    EXPECT_EQ(timesToldAfter(11min), 6) << "and now the modem, too";
    EXPECT_EQ(timesToldAfter(11min), 6);
}

TEST_F(NotifierTest, NoNoticeHidesAnother)
{
    modem.Push({kPhone, "Тревога", s_sms_send_ids()});
    clock.Advance(6min);
    notifier.Send({m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress), "Тревога", "12-34;", {15, 2}});
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_TRUE(ui.WasTold("нет способа отправки"));
    EXPECT_TRUE(ui.WasTold("СМС или письма не уходят. "));
    modem.Settle(modem.Waiting().TakeDue().value(), SendOutcome::Unsendable);
    EXPECT_TRUE(RunUntil([&] { return ui.WasTold("Некоторые СМС или письма не отправлены"); }));
}

TEST_F(NotifierTest, AnSmsIsAcceptedAndThenDelivered)
{
    AnswerSms(R"({"id": 4711000000000})", R"({"status": 2})");
    const QString text = "Объект \"Склад\"\r\n\\1";
    ASSERT_TRUE(notifier.Send({SmsWay(kSmsProviderMts), text, kPhone}));
    EXPECT_EQ(LastRow().Int("STATUS"), kSendWaiting);

    ASSERT_TRUE(StatusBecomes(kSendAccepted));
    EXPECT_EQ(LastRow().Int64("ID_IN_SERVICE"), 4711000000000);
    EXPECT_EQ(service.requests.at(0).path, "/api/Sms/");
    EXPECT_EQ(JsonText(ReadJson(service.requests.at(0).body, JsonEncoding::Utf8).value()["txtMessage"]), text);

    clock.Advance(61s);
    ASSERT_TRUE(StatusBecomes(kSendDelivered));
    EXPECT_EQ(service.requests.at(1).path, "/api/Sms/GetSmsStatus/4711000000000");
}

TEST_F(NotifierTest, TheOperatorHearsOfAnEmergencyThatTheServiceCouldNotDeliver)
{
    AnswerSms(R"({"id": 5})", R"({"status": 3})");
    const QUuid way = SmsWay(kSmsProviderMts);
    for (const auto& [isEmergency, delay] : {std::pair(false, 1min), {true, 2h}, {true, 1min}}) {
        EXPECT_THAT(ui.Notices(), testing::IsEmpty());
        notifier.Send({way, "Пожар", kPhone, {15, 2}, isEmergency});
        ASSERT_TRUE(StatusBecomes(kSendAccepted));
        clock.Advance(delay + 1s);
        ASSERT_TRUE(StatusBecomes(kSendNotDelivered));
        notifier.SmsHttp_UpdateQueueRows();
    }
    EXPECT_TRUE(ui.WasTold("СМС в МЧС не отправлены. Объекты: 15 / 2\n"));
}

TEST_F(NotifierTest, AnSmsWithoutAUsableReplyIsTriedOnceMoreAndDoesNotHoldUpTheNext)
{
    QByteArrayList replies{R"({"id": null})", R"({"id": "7"})", "[1]", "<html>", R"({"id": 0})"};
    const QUuid way = SmsWay(kSmsProviderGateway);
    service.answer = [&](const HttpRequest&) { return HttpAnswer{500, replies.takeFirst()}; };
    for (int count = 0; count < 5; ++count)
        notifier.Send({way, "текст", kPhone});

    ASSERT_TRUE(StatusBecomes(kSendAccepted));
    EXPECT_EQ(CountWith(kSendWaiting), 4);

    service.answer = [](const HttpRequest&) { return HttpAnswer{500}; };
    clock.Advance(61s);
    EXPECT_TRUE(RunUntil([&] { return CountWith(kSendNotDelivered) == 4; }));
    EXPECT_EQ(service.requests.size(), 9u);
}

TEST_F(NotifierTest, AnSmsServiceThatComesBackWithinTheHourGetsTheSms)
{
    QList<int> refusals{429, 503, 401, 429, 503};
    service.answer = [&](const HttpRequest&) {
        return refusals.isEmpty() ? HttpAnswer{.body = R"({"id": 7})"} : HttpAnswer{refusals.takeFirst()};
    };
    notifier.Send({SmsWay(kSmsProviderMts), "текст", kPhone});
    EXPECT_TRUE(RunUntil([&] {
        clock.Advance(16s);
        return LastRow().Int("STATUS") != kSendWaiting;
    }));
    EXPECT_EQ(LastRow().Int("STATUS"), kSendAccepted);
}

TEST_F(NotifierTest, AnOverloadedSmsServiceGetsAnSmsLaterThoughItTakesOthersMeanwhile)
{
    int putOff = 0;
    service.answer = [&](const HttpRequest& request) {
        const bool isBusy = request.body.contains("late") && ++putOff <= 5;
        return isBusy ? HttpAnswer{putOff % 2 ? 429 : 503} : HttpAnswer{.body = R"({"id": 7})"};
    };
    const QUuid way = SmsWay(kSmsProviderMts);
    notifier.Send({way, "late", kPhone});
    for (int others = 1; others <= 5; ++others) {
        notifier.Send({way, "prompt", kPhone});
        ASSERT_TRUE(RunUntil([&] { return CountWith(kSendAccepted) == others; }));
        clock.Advance(16s);
    }
    EXPECT_TRUE(RunUntil([&] { return CountWith(kSendAccepted) == 6; }));
}

TEST_F(NotifierTest, AnSmsThatStaysOnItsWayIsAskedAboutElevenTimesAndThenGivenUpForGood)
{
    clock.SetWallTime(QDateTime(QDate(2020, 1, 1), QTime(23, 30), Qt::UTC));
    AnswerSms(R"({"id": 1})", R"({"status": 1})");
    notifier.Send({SmsWay(kSmsProviderMts), "текст", kPhone});
    ASSERT_TRUE(StatusBecomes(kSendAccepted));

    std::vector<int> askedAtMinute;
    for (int minute = 1; minute <= 800; ++minute) {
        for (const auto step : {54s, 6s}) {
            const Row before = LastRow();
            clock.Advance(minute == 1 && step == 54s ? 61s : step);
            notifier.SmsHttp_UpdateQueueRows();
            if (before.Value("STATUS") != LastRow().Value("STATUS") ||
                before.Int("CONTROL_INTERVAL_USED_MINUTES") != LastRow().Int("CONTROL_INTERVAL_USED_MINUTES"))
                askedAtMinute.push_back(minute);
        }
    }
    EXPECT_EQ(askedAtMinute, (std::vector{1, 1, 3, 5, 10, 20, 45, 90, 180, 360, 720}));
    ASSERT_TRUE(RunUntil([&] { return service.requests.size() == 12; }));

    StoreSendResult(db, {LastRow().Int64("UID"), kSendAccepted, 1});
    EXPECT_EQ(LastRow().Int("STATUS"), kSendGivenUp);
    StoreSendResult(db, {LastRow().Int64("UID"), kSendDelivered, 1});
    EXPECT_EQ(LastRow().Int("STATUS"), kSendDelivered);
}

TEST_F(NotifierTest, OnePassAsksAboutAHundredSmsAndLaterOnesAboutTheRest)
{
    const s_SendWay& way = AddWay(SendType::Sms, kSmsProviderMts);
    for (int id = 1; id <= 150; ++id) {
        const qint64 uid = m_a_SmsHttpServ_InsertQueueRow(db, way, {way.m_GUID, "текст", kPhone});
        StoreSendResult(db, {uid, kSendAccepted, id});
    }
    const auto askedAbout = [&] {
        return db.QueryInt("select count(*) from SMSHTTPSERV where CONTROL_INTERVAL_USED_MINUTES>1");
    };
    clock.Advance(61s);
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_EQ(askedAbout(), 100);
    for (int pass = 0; pass < 2; ++pass) {
        clock.Advance(6s);
        notifier.SmsHttp_UpdateQueueRows();
    }
    EXPECT_EQ(askedAbout(), 150);
}

TEST_F(NotifierTest, TheModemsAnswerReachesTheRowAndItsRefusalTheOperator)
{
    const QUuid way = SmsWay(kSmsProviderModem);
    for (const auto& [outcome, answer, status] : {std::tuple(SendOutcome::Sent, "OK", kSendHandedToModem),
                                                  {SendOutcome::Unsendable, "ERROR", kSendNotDelivered}}) {
        EXPECT_THAT(ui.Notices(), testing::IsEmpty());
        ASSERT_TRUE(notifier.Send({way, "Тревога", kPhone}));
        EXPECT_EQ(LastRow().Int("STATUS"), kSendWaiting);
        auto sms = modem.Waiting().TakeDue().value();
        EXPECT_EQ(sms.message.number, kPhone);
        modem.Settle(std::move(sms), outcome);
        notifier.SmsHttp_UpdateQueueRows();
        EXPECT_EQ(LastRow().Text("DEVICEANSWER"), answer);
        EXPECT_EQ(LastRow().Int("STATUS"), status);
    }
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_EQ(ui.Notices().size(), 1u);
}

TEST_F(NotifierTest, AnEmergencyPassesTheSmsThatWait)
{
    const QUuid way = SmsWay(kSmsProviderModem);
    notifier.Send({way, "Нет 220 В", kPhone});
    notifier.Send({way, "Пожар", kPhone, {}, true});
    EXPECT_EQ(modem.Waiting().TakeDue()->message.text, "Пожар");
}

TEST_F(NotifierTest, AMailServerThatComesBackWithinTheHourGetsTheMail)
{
    smtp.scripted["MAIL"] = "451 try again later";
    ASSERT_TRUE(notifier.Send({MailWay(), "Тревога", kAddress}));
    for (int minute = 0; minute < 10; ++minute) {
        ASSERT_TRUE(WaitFor([&] { return notifier.SmtpLog().Text().count("не удалась") > minute; }));
        clock.Advance(61s);
    }
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_EQ(ui.Notices().size(), 1u) << "the operator hears of it after five minutes";

    smtp.scripted.clear();
    clock.Advance(61s);
    EXPECT_TRUE(StatusBecomes(kSendHandedToMail));
}

TEST_F(NotifierTest, AMailServerThatLimitsTheRateGetsEachMailInTheEnd)
{
    const QUuid way = MailWay();
    notifier.Send({way, "late", kAddress});
    for (int others = 0; others < 5; ++others) {
        smtp.scripted["MAIL"] = "450 too many messages";
        clock.Advance(61s);
        ASSERT_TRUE(WaitFor([&] { return notifier.SmtpLog().Text().count("не удалась") > others; }));
        smtp.scripted.clear();
        notifier.Send({way, "prompt", kAddress});
        ASSERT_TRUE(RunUntil([&] { return CountWith(kSendHandedToMail) > others; }));
    }
    clock.Advance(61s);
    EXPECT_TRUE(RunUntil([&] { return CountWith(kSendHandedToMail) == 6; }));
}

TEST_F(NotifierTest, AFullMailboxIsTriedOnceAMinuteHoweverManyMailsWaitForIt)
{
    const QUuid way = MailWay();
    smtp.scripted["RCPT"] = "452 mailbox full";
    for (int mail = 0; mail < 3; ++mail)
        notifier.Send({way, "Тревога", kAddress});
    ASSERT_TRUE(WaitFor([&] { return notifier.SmtpLog().Text().count("не удалась") == 3; }));
    clock.Advance(61s);
    ASSERT_TRUE(WaitFor([&] { return notifier.SmtpLog().Text().count("не удалась") == 4; }));

    smtp.scripted.clear();
    RunEventsFor(200ms);
    EXPECT_EQ(smtp.mails.size(), 0u);
    clock.Advance(61s);
    EXPECT_TRUE(WaitFor([&] { return smtp.mails.size() == 3; }));
}

TEST_F(NotifierTest, ADatabaseThatTakesNoRowHoldsNoAlarmBack)
{
    const QUuid way = MailWay();
    db.Execute("drop procedure pr_INS_INTO_SMSHTTPSERV_GET_ID");
    for (const quint16 fire : {15, 16})
        notifier.Send({SmsWay(kSmsProviderModem), "Пожар", kPhone, {fire, 1}, true});
    EXPECT_TRUE(notifier.Send({way, "Тревога", kAddress}));
    EXPECT_TRUE(WaitFor([&] { return smtp.mails.size() == 1; }));

    notifier.SmsHttp_UpdateQueueRows();
    while (auto fire = modem.Waiting().TakeDue())
        modem.Settle(std::move(*fire), SendOutcome::Unsendable);
    notifier.SmsHttp_UpdateQueueRows();
    notifier.SmsHttp_UpdateQueueRows();
    EXPECT_TRUE(ui.WasTold("Объекты: 15 / 1, 16 / 1\n"));
}

TEST_F(NotifierTest, SilentServersDoNotDelayTheExitAndTheNextStartTellsWhatWasNotSent)
{
    smtp.scripted[""] = "";
    service.answer = [](const HttpRequest&) { return std::nullopt; };
    const s_SendQueueItem mail{MailWay(), "текст", kAddress};
    const s_SendQueueItem sms{SmsWay(kSmsProviderMts), "текст", kPhone};
    notifier.Send(mail);
    notifier.Send(sms);
    notifier.Send({SmsWay(kSmsProviderModem), "текст", kPhone});
    ASSERT_TRUE(WaitFor([&] { return smtp.connections == 1 && service.requests.size() == 1; }));
    Transaction batch(db);
    for (int count = 0; count < 101; ++count)
        ASSERT_TRUE(notifier.Send(mail));
    batch.Commit();
    EXPECT_TRUE(RunUntil([&] { return CountWith(kSendNotDelivered) == 1; })) << "the oldest gave way";

    QElapsedTimer stopping;
    stopping.start();
    notifier.Stop();
    EXPECT_LT(stopping.elapsed(), 10000) << "a request would be given up after thirty seconds";
    EXPECT_EQ(CountWith(kSendWaiting), 103);

    ScriptedOperator nextOperator;
    Notifier next(state, ways, nextOperator);
    next.Start();
    next.SmsHttp_UpdateQueueRows();
    EXPECT_EQ(CountWith(kSendNotDelivered), 104);
    EXPECT_EQ(nextOperator.Notices().size(), 1u);
}

TEST(SmsRequest, EachProviderGetsItsOwnFormOfTheAccount)
{
    const std::pair<qint32, QByteArray> accounts[] = {
        {kSmsProviderBeeLine, R"("login":"","password":"")"},
        {kSmsProviderMts, R"("login":"user","password":"900150983cd24fb0d6963f7d28e17f72")"},
        {kSmsProviderGateway, R"("login":"","password":"abc")"},
    };
    for (const auto& [provider, account] : accounts) {
        const s_SmsProviderSetts setts{
            .m_provider = provider, .m_Naming = "Пульт", .m_user = "user", .m_userpass = "abc"};
        EXPECT_EQ(m_a_SmsHttp_MakeJsonBody(setts, "8900", "а\"б"),
                  R"({ "phoneNumber":"8900",)" + account + R"(,"txtMessage":"а\"б","opsos":")" +
                      QByteArray::number(provider) + R"(","naming":"Пульт"})");
    }
}
