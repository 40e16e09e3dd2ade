#include "station/core/outbox.h"
#include "tests/support/test_clock.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Numbered {
    int number;
    bool isEmergency = false;
    QString text = QString::number(number);
};

class OutboxTest : public testing::Test {
protected:
    /// Tries whatever is due after `pause`, and returns what was tried.
    std::vector<int> TryAll(std::chrono::milliseconds pause, const std::map<int, SendOutcome>& outcomes)
    {
        clock.Advance(pause);
        std::vector<int> tried;
        while (auto entry = box.TakeDue()) {
            tried.push_back(entry->message.number);
            const SendOutcome outcome = outcomes.at(tried.back());
            box.Settle(std::move(*entry), outcome);
        }
        return tried;
    }

    TestClock clock;
    std::vector<int> givenUp;
    Outbox<Numbered> box{3, 15s, [this](const Numbered& message) { givenUp.push_back(message.number); }};
};

} // namespace

TEST_F(OutboxTest, AnOutageOfAlmostAnHourCostsNothing)
{
    box.Push({1});
    box.Push({2});
    for (int minute = 0; minute < 58; ++minute)
        EXPECT_THAT(TryAll(1min, {{1, SendOutcome::Refused}, {2, SendOutcome::Refused}}), ElementsAre(1, 2));
    EXPECT_EQ(box.TimeToNextDue(), 15s + 1ms);
    EXPECT_THAT(TryAll(14s, {}), IsEmpty());
    EXPECT_THAT(TryAll(2s, {{1, SendOutcome::Sent}, {2, SendOutcome::Refused}}), ElementsAre(1, 2));
    EXPECT_THAT(givenUp, IsEmpty());

    EXPECT_THAT(TryAll(3min, {}), IsEmpty());
    EXPECT_THAT(givenUp, ElementsAre(2));
}

TEST_F(OutboxTest, WhatIsRefusedThreeTimesWhileOthersPassIsGivenUp)
{
    const std::map<int, SendOutcome> outcomes{{1, SendOutcome::Refused}, {2, SendOutcome::Sent}};
    box.Push({1});
    for (int attempt = 0; attempt < 3; ++attempt) {
        EXPECT_THAT(givenUp, IsEmpty());
        EXPECT_THAT(TryAll(16s, outcomes), ElementsAre(1));
        box.Push({2});
        TryAll(1s, outcomes);
    }
    EXPECT_THAT(givenUp, ElementsAre(1));
}

TEST_F(OutboxTest, WhatAMailServerDefersHoldsUpNoOther)
{
    box.Push({1});
    TryAll(0s, {{1, SendOutcome::Deferred}});
    box.Push({2});
    EXPECT_THAT(TryAll(16s, {{1, SendOutcome::Sent}, {2, SendOutcome::Sent}}), ElementsAre(2, 1));
}

TEST_F(OutboxTest, WhatMayHaveGoneOutIsTriedOnceMoreAMinuteLater)
{
    box.Push({1});
    EXPECT_THAT(TryAll(0s, {{1, SendOutcome::Doubtful}}), ElementsAre(1));
    EXPECT_THAT(TryAll(59s, {}), IsEmpty());
    EXPECT_THAT(TryAll(2s, {{1, SendOutcome::Doubtful}}), ElementsAre(1));
    EXPECT_THAT(givenUp, ElementsAre(1));
}

TEST_F(OutboxTest, TheManyZonesOfOneFireDoNotHoldUpAnother)
{
    box.Push({1, true, "школа"});
    box.Push({2, true, "школа"});
    box.Push({3, true, "больница"});
    EXPECT_THAT(TryAll(0s, {{1, SendOutcome::Sent}, {2, SendOutcome::Sent}, {3, SendOutcome::Sent}}),
                ElementsAre(1, 3, 2));
}

TEST_F(OutboxTest, AnEmergencyOutlivesAnOutageThatLeavesEachOfItsAttemptsInDoubt)
{
    box.Push({1, true});
    for (int attempt = 0; attempt < 4; ++attempt)
        EXPECT_THAT(TryAll(61s, {{1, SendOutcome::Doubtful}}), ElementsAre(1));
    EXPECT_THAT(givenUp, IsEmpty());
    EXPECT_THAT(TryAll(61s, {{1, SendOutcome::Doubtful}}), ElementsAre(1));
    EXPECT_THAT(givenUp, ElementsAre(1));
}

TEST_F(OutboxTest, ALongQueueStandsStillOnlyWhileNothingLeavesAndAnEmergencyWaitsByItself)
{
    const std::map<int, SendOutcome> outcomes{{1, SendOutcome::Refused}, {2, SendOutcome::Sent}};
    for (const bool isEmergency : {false, true}) {
        clock.Advance(10min);
        box.Push({1, isEmergency});
        EXPECT_EQ(box.StandsStillFor(), 0ms);
        TryAll(2min, outcomes);
        EXPECT_EQ(box.StandsStillFor(), 2min);
        box.Push({2});
        TryAll(0ms, outcomes);
        clock.Advance(1min);
        EXPECT_EQ(box.StandsStillFor(), isEmergency ? 3min : 1min);
        auto inFlight = box.TakeDue().value();
        EXPECT_EQ(box.StandsStillFor(), isEmergency ? 3min : 1min);
        box.Settle(std::move(inFlight), SendOutcome::Unsendable);
    }
}

TEST_F(OutboxTest, EmergenciesGoFirstAndARefusedOneLetsOthersTryInBetween)
{
    box.Push({1});
    box.Push({2, true});
    box.Push({3, true});
    const std::map<int, SendOutcome> refused{
        {1, SendOutcome::Refused}, {2, SendOutcome::Refused}, {3, SendOutcome::Refused}};
    EXPECT_THAT(TryAll(0s, refused), ElementsAre(2, 1, 3));

    // A sender that cannot even try has judged nobody.
    clock.Advance(16s);
    auto ordinary = box.TakeDue().value();
    EXPECT_EQ(ordinary.message.number, 1);
    box.Settle(std::move(ordinary), SendOutcome::NotReady);
    EXPECT_EQ(box.TakeDue()->message.number, 2);
}

TEST_F(OutboxTest, AFullBoxGivesUpItsOldestMessageAlsoOneThatWentToTheEndAndAnEmergencyOnlyForAnother)
{
    box.Push({1});
    TryAll(1s, {{1, SendOutcome::Refused}});
    for (const int message : {2, 3, 4})
        box.Push({message});
    EXPECT_THAT(givenUp, ElementsAre(1));
    for (const Numbered& message : {Numbered{5, true}, {6, true}, {7, true}, {8}, {9, true}})
        box.Push(message);
    EXPECT_THAT(givenUp, ElementsAre(1, 2, 3, 4, 8, 5));
}
