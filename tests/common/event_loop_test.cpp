#include "common/threads/event_thread.h"
#include "common/threads/event_wait.h"
#include "platform/time/timer.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>

#include <gmock/gmock.h>

#include <atomic>
#include <future>
#include <semaphore>
#include <thread>

namespace {

/// Whoever wakes this event loop loses the processor meanwhile, as may happen on a busy computer.
class SlowlyWokenLoop : public QAbstractEventDispatcher {
public:
    ~SlowlyWokenLoop() override { EXPECT_FALSE(m_isBeingWoken) << "the loop has gone under whoever woke it"; }

    bool processEvents(QEventLoop::ProcessEventsFlags) override
    {
        m_news.acquire();
        QCoreApplication::sendPostedEvents();
        return true;
    }

    void wakeUp() override
    {
        m_isBeingWoken = true;
        m_news.release();
        std::this_thread::sleep_for(50ms);
        m_isBeingWoken = false;
    }

    void interrupt() override { m_news.release(); }
    void registerSocketNotifier(QSocketNotifier*) override {}
    void unregisterSocketNotifier(QSocketNotifier*) override {}
    void registerTimer(int, qint64, Qt::TimerType, QObject*) override {}
    bool unregisterTimer(int) override { return false; }
    bool unregisterTimers(QObject*) override { return false; }
    QList<TimerInfo> registeredTimers(QObject*) const override { return {}; }
    int remainingTime(int) override { return 0; }

private:
    std::counting_semaphore<> m_news{0};
    std::atomic<bool> m_isBeingWoken = false;
};

} // namespace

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

TEST(EventThread, EndsOnlyOnceItsStopIsPosted)
{
    EventThread worker("worker");
    worker.Context()->thread()->setEventDispatcher(new SlowlyWokenLoop);
    worker.Start();
    worker.Stop();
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
