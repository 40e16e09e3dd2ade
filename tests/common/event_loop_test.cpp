#include "common/threads/event_thread.h"
#include "common/threads/event_wait.h"
#include "platform/time/timer.h"

#include <gmock/gmock.h>

#include <future>

TEST(EventThread, FinishesPostedWorkAndDeletesItsObjectsOnItsOwnThread)
{
    EventThread worker("worker");
    for (int run = 0; run < 2; ++run) {
        std::vector<int> order;
        QThread* deletedOn = nullptr;
        worker.Post([&] {
            QObject::connect(new QObject(worker.Context()), &QObject::destroyed,
                             [&] { deletedOn = QThread::currentThread(); });
            order.push_back(1);
        });
        worker.Start();
        worker.Call([&] { order.push_back(2); });
        worker.Post([&] { order.push_back(3); });
        worker.Stop();

        EXPECT_THAT(order, testing::ElementsAre(1, 2, 3));
        EXPECT_EQ(deletedOn, worker.Context()->thread());
    }
}

TEST(EventThread, StopEndsAWaitInProgress)
{
    EventThread worker("worker");
    bool reached = true;
    worker.Start();
    worker.Post([&] { reached = WaitInEventLoop([] { return false; }, 24h); });
    worker.Stop();
    EXPECT_FALSE(reached);
}

TEST(EventWait, TimersRunDuringSlowWorkAndItsExceptionComesBack)
{
    std::promise<void> ticked;
    platform::Timer timer([&] { ticked.set_value(); });
    timer.StartOnce(1ms);
    const auto work = [&] {
        ticked.get_future().wait();
        throw std::runtime_error("failed");
    };
    EXPECT_THROW(RunBesideEventLoop(work), std::runtime_error);
}
