#include "common/alarm_record.h"
#include "common/repeat_filter.h"
#include "tests/support/test_clock.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

constexpr auto kWindow = 30s;

/// In the reports 'C' says that all is in order, and any other letter an alarm. A number gives the device's time; a
/// letter and a number are the channel and the packet of a device that sends none.
class RepeatFilterTest : public testing::Test {
protected:
    /// Takes one report a second and waits for the last words. Returns what is passed on.
    static std::string PassedOf(const std::string& reports, ReportedState::Kind kind = ReportedState::Ordinary)
    {
        TestClock clock;
        RepeatFilter<char, std::hash<char>, std::string> filter;
        std::istringstream words(reports);
        std::string passed;
        for (int second = 0; second < 200; ++second, clock.Advance(1s)) {
            for (const std::string& lastWord : filter.TakeLastWords())
                passed += ' ' + lastWord;
            std::string word;
            if (!(words >> word))
                continue;
            const bool isTimed = std::isdigit(word[1]);
            const std::chrono::seconds time(isTimed ? std::stoi(word.substr(1)) : second);
            const ReportOrigin origin{.deviceTime = isTimed ? std::optional(time) : std::nullopt,
                                      .channel = static_cast<quint32>(word[1]),
                                      .packet = isTimed ? 0 : std::stoi(word.substr(2))};
            if (filter.Check({word[0], time, origin, ReportedState{{.object = 7}, word[0] != 'C', kind}}, kWindow,
                             word) == RepeatVerdict::New)
                passed += ' ' + word;
        }
        return passed.substr(1);
    }
};

TEST_F(RepeatFilterTest, WhatHasBeenTakenBackIsNewButItsCopiesAreNot)
{
    const std::pair<const char*, const char*> cases[] = {
        {"K0 K0 K1 C2 C2", "K0 C2"},
        {"K0 C1 K2 C3", "K0 C1 K2 C3"},
        {"K0 C1 K0 K2 C1 K2", "K0 C1 K2"},
        {"K0 C1 F2 K3", "K0 C1 F2 K3"},
        // Within one second of the device's clock the copy of the answer tells.
        {"K0 C0 K0 C0", "K0 C0"},
        {"K0 C0 K0", "K0 C0 K0"},
        {"Ka1 Ca2 Ka3", "Ka1 Ca2 Ka3"},
        {"Ka1 Ca2 Ka1", "Ka1 Ca2"},
        {"Ka1 Ca1 Ka1", "Ka1 Ca1 Ka1"},
        {"Ka1 Ca2 Kb7 Cb8", "Ka1 Ca2"},
        {"Ka1 Ca2 Kb9", "Ka1 Ca2 Kb9"},
        {"Ka1 Ca2 Ka3 Kb7 Cb8 Kb9", "Ka1 Ca2 Ka3"},
        {"Ka1 Ca2 Ka3 Kb7 Cb8", "Ka1 Ca2 Ka3"},
    };
    for (const auto& [reports, passed] : cases)
        EXPECT_EQ(PassedOf(reports), passed) << reports;
}

TEST_F(RepeatFilterTest, AFlappingZoneFloodsNobodyAndItsLastStateIsPassedOn)
{
    const std::string flapping = "K0 C1 K2 C3 K4 C5 K6 C7 K8 C9";
    EXPECT_EQ(PassedOf(flapping), "K0 C1 K2 C3");
    EXPECT_EQ(PassedOf(flapping + " K10 K10"), "K0 C1 K2 C3 K10");
    EXPECT_EQ(PassedOf(flapping, ReportedState::Arming), flapping);
    EXPECT_EQ(PassedOf(flapping, ReportedState::Link), flapping);

    std::string hundredSeconds;
    for (int second = 0; second < 100; ++second)
        hundredSeconds += (second % 2 ? " C" : " K") + std::to_string(second);
    EXPECT_EQ(PassedOf(hundredSeconds), "K0 C1 K2 C3 K30 C31 K32 C33 K62 C63 K64 C65 K92 C93 K94 C95");
}

TEST(ReportedState, OppositeReportsHaveOneSubject)
{
    const auto stateOf = [](quint32 code, quint32 data, std::optional<AlarmContactId> signal = {}) {
        return ReportedStateOf({.uniqnum = {{.n = 7}}, .kyrMesCod = code, .dataWord = data, .CID_ = signal}).value();
    };
    const std::pair<ReportedState, ReportedState> opposites[] = {
        {stateOf(80, 3), stateOf(81, 3)},
        {stateOf(85, 3), stateOf(83, 3)},
        {stateOf(16, 2), stateOf(95, 3)}, // The first counts its zones from 0.
        {stateOf(112, 0), stateOf(113, 0)},
        {stateOf(6, 0xFF), stateOf(64, 1)},
        {stateOf(126, 241), stateOf(125, 245)},
        {stateOf(92, 0x11), stateOf(92, 0x31)},
        {stateOf(93, 0, AlarmContactId{0, 130, 1, 5}), stateOf(93, 0, AlarmContactId{1, 130, 1, 5})},
        {stateOf(93, 0, AlarmContactId{0, 401, 1, 5}), stateOf(93, 0, AlarmContactId{1, 407, 1, 6})},
    };
    for (const auto& [event, end] : opposites) {
        EXPECT_EQ(event.subject, end.subject) << event.subject.topic;
        EXPECT_NE(event.says, end.says) << event.subject.topic;
    }
    EXPECT_NE(stateOf(80, 3).subject, stateOf(81, 4).subject);
    EXPECT_FALSE(ReportedStateOf({.kyrMesCod = 87}));
}

TEST_F(RepeatFilterTest, AnAlarmFromBeforeTheComputersSleepHasNoRepeats)
{
    TestClock clock;
    platform::ReplaceTimeAsleep(0s);
    RepeatFilter<char, std::hash<char>, std::string> filter;
    const auto check = [&filter] { return filter.Check({'K', 0s}, kWindow, {}); };
    EXPECT_EQ(check(), RepeatVerdict::New);
    EXPECT_NE(check(), RepeatVerdict::New);
    platform::ReplaceTimeAsleep(1h);
    EXPECT_EQ(check(), RepeatVerdict::New);
    platform::ReplaceTimeAsleep({});
}

} // namespace
