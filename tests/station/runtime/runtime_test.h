#pragma once

#include "tests/support/runtime/running_station.h"
#include "tests/support/test_clock.h"
#include "tests/support/wait_for.h"

#include <gmock/gmock.h>

constexpr s_ObjAddr kShop{12, 1};

/// A base of its own, so that the clock is there before the station's timers.
struct FrozenTime {
    TestClock clock;
};

/// A station under a clock that only the test moves.
class RuntimeTest : public testing::Test, public FrozenTime, public RunningStation {
protected:
    explicit RuntimeTest(const RuntimeOptions& options = {.modemTimeoutScale = 20}) : RunningStation(options) {}

    void Pass(std::chrono::milliseconds time) { clock.AdvanceInSteps(time, 1s); }

    /// For what a worker thread has a share in: the clock gains a tick at every look.
    [[nodiscard]] bool RunUntil(const std::function<bool()>& condition)
    {
        return WaitFor([&] {
            clock.Advance(100ms);
            return condition();
        });
    }

    CObjectCondition& StartWithShop()
    {
        Start();
        return AddObject(kShop, Shop());
    }

    static ObjectConfig Shop()
    {
        ObjectConfig shop;
        shop.NAME = "Магазин";
        shop.ZONE_BEING_MASK = 0xFFFF;
        return shop;
    }

    /// Its schedule is violated whenever it is disarmed.
    static ObjectConfig AlwaysArmedShop()
    {
        ObjectConfig shop = Shop();
        for (s_SecurityScheduleDay& day : shop.m_TimeTable.days)
            day.on = true;
        return shop;
    }

    s_ProgramSettings& settings = state.m_settings;
};
