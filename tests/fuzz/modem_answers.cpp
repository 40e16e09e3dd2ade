/*
 * Plays a modem whose answers come from the input. The bytes are split at each separator, and
 * every command that the dialogue pushes is answered with the next piece. The first byte chooses
 * the exchange to run, which only has to come to an end.
 */
#include "platform/time/clock.h"
#include "station/core/codec/sms_pdu.h"
#include "station/devices/modems/modem_dialogue.h"
#include "station/devices/modems/modem_link_state.h"
#include "tests/fuzz/fuzz_target.h"

namespace {

enum class Way { Signal, Identity, Sms, Balance, Count };

/// Between the answers to two commands.
constexpr char kAnswerSeparator = '|';

/// An hour passes at every look, so an exchange reads what has come and never waits for more.
struct RacingClock : platform::Clock {
    std::chrono::milliseconds Monotonic() const override { return now += 1h; }
    QDateTime Utc() const override { return QDateTime::fromSecsSinceEpoch(0, Qt::UTC); }

    mutable std::chrono::milliseconds now{0};
};

} // namespace

QByteArrayList Seeds()
{
    const QByteArray ready = "+CPAS: 0\r\nOK\r\n|";
    // Each piece answers one command, so two separators at the start of a seed leave the first two
    // commands with empty answers.
    return {
        Seed(Way::Signal, "ATE0\r\nOK\r\n|\r\n+CSQ: 21,99\r\n"),
        Seed(Way::Signal, "RING\r\n|+CME ERROR: 10\r\n"),
        Seed(Way::Identity, "||ERROR\r\n|" + ready + "OK\r\n|356938035643809\r\nOK\r\n"),
        Seed(Way::Sms, ready + "+CREG: 0,1\r\nOK\r\n|OK\r\n|\r\n> |+CMGS: 7\r\nOK\r\n"),
        Seed(Way::Balance, ready + "OK\r\n+CUSD: 0,\"" + SmsTextToUcs2Hex("Баланс 5 р.") + "\",72\r\n"),
    };
}

void Fuzz(const QByteArray& input)
{
    // Static, because the clock stays installed after Fuzz returns.
    static const RacingClock clock;
    platform::ReplaceClock(&clock);

    const auto [way, bytes] = Choice<Way>(input);
    QByteArrayList answers = bytes.split(kAnswerSeparator);
    s_ModemLinkState link;
    link.allow = true;
    // When the pieces run out, further commands get an empty answer. The callback refers to the
    // local answers, which are declared before the link and so outlive it.
    link.toModem.SetOnPush([&] { link.fromModem.Push(answers.isEmpty() ? QByteArray() : answers.takeFirst()); });

    const std::atomic<bool> quit = false;
    ModemDialogue dialogue(link, quit, 1);
    if (way == Way::Signal)
        dialogue.QuerySignal();
    else if (way == Way::Identity)
        dialogue.IdentifyIdleModem();
    else if (way == Way::Sms)
        dialogue.SendSms(SmsPdusBuildUcs2("+79001112233", "Тревога").front());
    else
        dialogue.AskUssd({"*100#"});
}
