#include "station/core/codec/sms_pdu.h"
#include "station/devices/modems/gsm_modem.h"
#include "tests/support/devices/fake_modem.h"
#include "tests/support/devices/paced_clock.h"
#include "tests/support/wait_for.h"

#include <gmock/gmock.h>
#include <termios.h>

using testing::ElementsAre;

namespace {

constexpr auto kPdu = "0001000B910700112132F300080404140430";

class Modem : public testing::Test {
protected:
    void Start(int timeoutScale = 20)
    {
        options.timeoutScale = timeoutScale;
        modem.emplace(options);
        modem->Link().SetConfiguredPort(device.PortName());
        modem->Start();
        ASSERT_TRUE(WaitFor([&] { return modem->Link().portOpened.load(); }));
    }

    void Queue(qint64 row, const QString& number = "80001112233")
    {
        modem->Sms().Push({number, "Да", s_sms_send_ids{row, 3, 77}});
    }

    /// "row answer" for each result.
    QStringList AwaitResults(int count)
    {
        QStringList results;
        EXPECT_TRUE(WaitFor(
            [&] {
                while (const auto result = modem->Sms().TakeResult())
                    results << QString("%1 %2").arg(result->rowId).arg(result->answer);
                return results.size() >= count;
            },
            5min));
        return results;
    }

    int Logged(const QString& text)
    {
        return int(std::ranges::count_if(modem->Link().log.Copy(), [&](auto& line) { return line.contains(text); }));
    }

    PacedClock clock{20ms};
    FakeModem device;
    ModemOptions options;
    std::optional<GsmModem> modem;
};

TEST_F(Modem, SendsAnSmsByteForByteAlsoWithEchoAndRings)
{
    Start();
    modem->Link().SetError("earlier");
    Queue(1);
    EXPECT_THAT(AwaitResults(1), ElementsAre("1 OK"));
    EXPECT_TRUE(
        device.received.contains("AT+CPAS\r\rAT+CREG?\r\rAT+CMGF=0\r\rAT+CMGS=17\r\r" + QByteArray(kPdu) + '\x1A'));
    EXPECT_FALSE(modem->Link().errorFlag);

    device.echoes = true;
    device.noise = "RING";
    Queue(2);
    EXPECT_THAT(AwaitResults(1), ElementsAre("2 OK"));
    EXPECT_THAT(device.sentPdus, ElementsAre(kPdu, kPdu));
    EXPECT_EQ(Logged("registered, home network"), 2);
}

TEST_F(Modem, ARefusedSmsLetsTheNextOnesPassAndIsTriedAgain)
{
    device.script["PDU"] = {"+CMS ERROR: 38", "ERROR"};
    device.script["AT+CMGS"] = {"+CMS ERROR: 304", "ERROR", ""};
    Start();
    Queue(1, "no digits");
    for (const int row : {2, 3, 4, 5, 6, 7})
        Queue(row);
    EXPECT_THAT(AwaitResults(7), ElementsAre("1 ERROR", "7 OK", "2 OK", "3 OK", "4 OK", "5 OK", "6 OK"));
    EXPECT_EQ(device.sentPdus.size(), 6);
}

TEST_F(Modem, OnlyAnEmergencyGoesOutInPartsAndIsCutWhereNoFurtherPartPasses)
{
    const QString text = QString(75, 'a') + "Пожар";
    const QByteArray passes = "+CMGS: 7|OK";
    const QByteArray refused = "+CMS ERROR: 38";
    const QByteArray doubtful = "+CMS ERROR: 332";
    const QByteArray lastPart = SmsPdusBuildUcs2("80001112233", text).at(1).hex;
    const QByteArray beginning = SmsPdusBuildUcs2("80001112233", text.left(70)).at(0).hex;
    const std::tuple<const char*, QByteArrayList, QByteArray> cases[] = {
        {"a short outage", {refused, passes, refused}, lastPart},
        {"a doubt about each part", {doubtful, passes, doubtful}, lastPart},
        {"no part passes", {refused, refused}, beginning},
        {"the last part never passes", {passes, refused, refused}, beginning},
    };
    Start();
    for (const auto& [name, answers, lastSent] : cases) {
        SCOPED_TRACE(name);
        device.script["PDU"] = answers;
        modem->Sms().Push({"80001112233", text, s_sms_send_ids{1, 3, 77}, true});
        EXPECT_THAT(AwaitResults(1), ElementsAre("1 OK"));
        EXPECT_THAT(device.sentPdus, ElementsAre(lastSent));
        device.sentPdus.clear();
    }
    modem->Sms().Push({"80001112233", text, s_sms_send_ids{2, 3, 77}});
    EXPECT_THAT(AwaitResults(1), ElementsAre("2 OK"));
    EXPECT_THAT(device.sentPdus, ElementsAre(beginning));
}

TEST_F(Modem, AnSmsThatTheNetworkTakesSlowlyGoesOutOnceAndItsModemIsNotLost)
{
    device.script["PDU"] = {""};
    Start();
    Queue(1);
    ASSERT_TRUE(WaitFor([&] { return device.received.contains(kPdu); }));
    const auto handedOver = clock.Monotonic();
    ASSERT_TRUE(WaitFor([&] { return clock.Monotonic() - handedOver > 55s; }));
    device.Say("\r\n+CMGS: 7\r\n\r\nOK\r\n");
    EXPECT_THAT(AwaitResults(1), ElementsAre("1 OK"));
    EXPECT_EQ(device.received.count(kPdu), 1);
    EXPECT_FALSE(modem->Exchange().TakeDisappeared());
}

TEST_F(Modem, AnSmsThatMayHaveGoneOutIsTriedOnlyOnceMore)
{
    const QByteArrayList doubtful = {"", "+CMS ERROR: 332", "+CMS ERROR: network timeout"};
    device.script["PDU"] = doubtful + doubtful;
    Start();
    for (const int row : {1, 2, 3})
        Queue(row);
    EXPECT_THAT(AwaitResults(3), ElementsAre("1 ERROR", "2 ERROR", "3 ERROR"));
    EXPECT_EQ(device.commands.count("AT+CMGS=17"), 6);
}

TEST_F(Modem, AnSmsWaitsForAModemThatIsNotReadyAndEndsACall)
{
    device.script["AT+CPAS"] = {"+CPAS: 2|OK", "+CPAS: 4|OK"};
    device.script["AT+CMGF"] = {"ERROR", "ERROR", "ERROR"};
    Start();
    Queue(1);
    EXPECT_THAT(AwaitResults(1), ElementsAre("1 OK"));
    EXPECT_EQ(device.commands.count("ATH"), 1);
    EXPECT_EQ(modem->Link().signalQuality.Get().strength, 17);
}

TEST_F(Modem, AModemThatDoesNotKnowTheQuestionsAboutItsStateSendsAllTheSame)
{
    device.script["AT+CPAS"] = {"ERROR", "+CME ERROR: 4"};
    device.script["AT+CREG?"] = {"ERROR", ""};
    Start();
    for (const int row : {1, 2})
        Queue(row);
    EXPECT_THAT(AwaitResults(2), ElementsAre("1 OK", "2 OK"));
    EXPECT_EQ(device.commands.count("AT+CPAS"), 2);
}

TEST_F(Modem, LossAndReturnAreOneEventEachAndTheWaitingSmsGoesOut)
{
    Start(4);
    device.Unplug();
    const auto start = clock.Monotonic();
    Queue(1);
    ASSERT_TRUE(WaitFor([&] { return modem->Exchange().TakeDisappeared(); }));
    EXPECT_GT(clock.Monotonic() - start, 18s);
    EXPECT_LT(clock.Monotonic() - start, 26s);
    ASSERT_TRUE(WaitFor([&] { return clock.Monotonic() - start > 45s; }));
    EXPECT_TRUE(modem->Exchange().IsModemLost());
    EXPECT_FALSE(modem->Exchange().TakeDisappeared());
    const int looks = Logged("EnumModemsCOMPorts_inThisThread");
    EXPECT_GT(looks, 1);
    EXPECT_LE(looks, (clock.Monotonic() - start) / 5s + 2);

    device.Plug();
    EXPECT_THAT(AwaitResults(1), ElementsAre("1 OK"));
    ASSERT_TRUE(WaitFor([&] { return modem->Exchange().TakeAppeared(); }));
    EXPECT_FALSE(modem->Exchange().IsModemLost());
    EXPECT_EQ(Logged("MODEM APPEARED"), 1);
}

TEST_F(Modem, AStationWithoutAModemLosesNoneAndWaitsForOneNamedLater)
{
    Start(1);
    modem->Link().SetConfiguredPort({});
    ASSERT_TRUE(WaitFor([&] { return !modem->Link().portOpened; }));
    const auto start = clock.Monotonic();
    ASSERT_TRUE(WaitFor([&] { return clock.Monotonic() - start > 25s; }));
    EXPECT_FALSE(modem->Exchange().TakeDisappeared());

    device.Unplug();
    const int looks = Logged("EnumModemsCOMPorts_inThisThread");
    modem->Link().SetConfiguredPort(device.PortName());
    ASSERT_TRUE(WaitFor([&] { return Logged("EnumModemsCOMPorts_inThisThread") > looks; }));
    device.Plug();
    EXPECT_TRUE(WaitFor([&] { return modem->Link().portOpened.load(); }));
    EXPECT_EQ(Logged("-modem_reconnect_before_lost-"), 0) << "found by the retries, long before its silence is noticed";
}

TEST_F(Modem, ALongSearchFindsTheModemsSparesThePanelAndRaisesNoLoss)
{
    FakeModem other("other");
    PseudoTerminal silent("silent");
    PseudoTerminal panel("panel");
    const QString quiet = silent.PortName();
    options.listPorts = [&] { return QStringList{quiet, "missing", panel.PortName(), quiet, quiet, other.PortName()}; };
    options.busyPort = [&] { return panel.PortName(); };
    Start();

    const auto start = clock.Monotonic();
    EXPECT_THAT(modem->SearchModems(), ElementsAre(FoundModem{other.PortName(), FakeModem::kImei},
                                                   FoundModem{device.PortName(), FakeModem::kImei}));
    EXPECT_GT(clock.Monotonic() - start, 20s);
    EXPECT_EQ(panel.ReadAvailable(), "");
    termios mode{};
    ASSERT_EQ(::tcgetattr(silent.Descriptor(), &mode), 0);
    EXPECT_NE(::cfgetospeed(&mode), speed_t{B57600}) << "a port that is not ours gets its own rate back";

    Queue(1);
    EXPECT_THAT(AwaitResults(1), ElementsAre("1 OK"));
    EXPECT_THAT(device.sentPdus, ElementsAre(kPdu));
    EXPECT_FALSE(modem->Exchange().TakeDisappeared());
}

TEST_F(Modem, OnlyCheckedCodesReachACommand)
{
    Start();
    for (const auto* code : {"*100#\",15", "*100#\rATD 1;", "*100#\n", "100#", "*10#"})
        modem->Exchange().PushUssd(code);
    EXPECT_EQ(modem->AskBalance("*102#"), "Баланс: 100");
    EXPECT_EQ(device.received.count("AT+CUSD"), 1);
    EXPECT_TRUE(device.received.contains("AT+CUSD=1,\"*102*1#\",15\r\n\r"));
}

TEST_F(Modem, ACallIsDialledOnlyToANumberAndAlwaysHungUp)
{
    device.script["ATD 112;"] = {"+CME ERROR: 30", "+CME ERROR: 30"};
    device.script["ATD 113;"] = {"NO CARRIER"};
    Start();
    CModemTextExchange_Thread& exchange = modem->Exchange();
    for (const auto* number : {"8 000 111", "1;\rATD 2", "1\n", ""})
        exchange.PushCall(number, CModemTextExchange_Thread::kSpareTry);
    exchange.PushCall("+70001112233");
    exchange.PushCall("113", 4);
    exchange.PushCall("112", CModemTextExchange_Thread::kSpareTry);
    ASSERT_TRUE(WaitFor([&] { return Logged("cant call (1)") == 3 && device.commands.count("ATH") >= 12; }, 60s));

    EXPECT_THAT(QString(device.commands.join('|')).split('|').filter("ATD"),
                ElementsAre("ATD +70001112233;", "ATD 113;", "ATD 112;", "ATD 112;"));
    EXPECT_TRUE(device.received.contains("ATD +70001112233;\r\n\rAT+CPAS\r\rATH\r\n\r"));
    EXPECT_EQ(Logged("----Bad call number '"), 4);
    EXPECT_EQ(Logged("calling, try 5"), 1);
    EXPECT_EQ(modem->Link().lastError.Get(), "+CME ERROR: 30");
}

TEST_F(Modem, AFloodDoesNoHarmAndQuittingDoesNotWaitForTheAnswer)
{
    device.script["AT+CUSD"] = {"OK", ""};
    Start();
    clock.Freeze();
    modem->Exchange().PushUssd("*100#");
    ASSERT_TRUE(WaitFor([&] { return device.received.contains("AT+CUSD"); }));
    device.Say(QByteArray(1100 * 1024, '+') + "\r\n+CUSD: 0,\"0041\",72\r\n");
    ASSERT_TRUE(WaitFor([&] { return modem->Link().ussdAnswer.Get() == "A"; }));

    modem->Exchange().PushUssd("*100#");
    ASSERT_TRUE(WaitFor([&] { return device.received.count("AT+CUSD") == 2; }));
    // The clock stands still, so a stop that waited for the answer would never return.
    modem->Stop();
}

} // namespace
