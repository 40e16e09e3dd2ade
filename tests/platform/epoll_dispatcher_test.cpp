#include "platform/epoll_dispatcher.h"
#include "tests/support/wait_for.h"

#include <QAbstractEventDispatcher>
#include <QEventLoop>
#include <QSocketNotifier>
#include <QThread>
#include <QTimer>

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <deque>
#include <set>

namespace {

/// Runs `body` on a thread that is prepared for many sockets. A loop that misses an event never comes back.
void OnPreparedThread(const std::function<void()>& body)
{
    const std::unique_ptr<QThread> thread(QThread::create(body));
    platform::PrepareForManySockets(*thread);
    ASSERT_NE(thread->eventDispatcher(), nullptr);
    thread->start();
    thread->wait();
}

void RunUntil(const std::function<bool()>& done)
{
    while (!done())
        QAbstractEventDispatcher::instance()->processEvents(QEventLoop::WaitForMoreEvents);
}

/// A connection whose near end is watched.
struct Line {
    Line() { EXPECT_EQ(::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0); }
    ~Line()
    {
        notifier.reset();
        ::close(ends[0]);
        ::close(ends[1]);
    }

    void Watch(const std::function<void()>& onNews)
    {
        notifier = std::make_unique<QSocketNotifier>(ends[0], QSocketNotifier::Read);
        QObject::connect(notifier.get(), &QSocketNotifier::activated, onNews);
    }
    void Speak() const { EXPECT_EQ(::write(ends[1], "x", 1), 1); }

    int ends[2] = {-1, -1};
    std::unique_ptr<QSocketNotifier> notifier;
};

TEST(EpollDispatcher, ServesEverySocketWithNewsEvenWhenOthersNeverFallSilent)
{
    OnPreparedThread([] {
        // More than one wait reports. Nothing is read, so each stays ready.
        constexpr std::size_t kTalkers = 300;
        std::deque<Line> lines(kTalkers + 10);
        std::set<std::size_t> served;
        for (std::size_t i = 0; i < lines.size(); ++i) {
            lines[i].Watch([&served, i] { served.insert(i); });
            if (i < kTalkers)
                lines[i].Speak();
        }
        RunUntil([&] { return served.size() >= kTalkers; });
        EXPECT_EQ(*served.rbegin(), kTalkers - 1);
    });
}

TEST(EpollDispatcher, ReadingAndWritingOfOneSocketAreSwitchedSeparately)
{
    OnPreparedThread([] {
        Line line;
        int reads = 0, writes = 0;
        line.Watch([&] { ++reads; });
        QSocketNotifier writable(line.ends[0], QSocketNotifier::Write);
        QObject::connect(&writable, &QSocketNotifier::activated, [&] { ++writes; });
        QEventLoop loop;
        loop.processEvents();
        EXPECT_EQ(std::pair(reads, writes), std::pair(0, 1));

        writable.setEnabled(false);
        ::shutdown(line.ends[1], SHUT_RDWR);
        loop.processEvents();
        EXPECT_EQ(std::pair(reads, writes), std::pair(1, 1));

        line.notifier->setEnabled(false);
        EXPECT_FALSE(loop.processEvents());
        line.notifier->setEnabled(true);
        loop.processEvents();
        EXPECT_EQ(std::pair(reads, writes), std::pair(2, 1));
    });
}

TEST(EpollDispatcher, SocketClosedByAnotherHandlerIsNotServed)
{
    OnPreparedThread([] {
        Line lines[2];
        int served = 0;
        for (const int i : {0, 1}) {
            lines[i].Watch([&, i] {
                ++served;
                lines[1 - i].notifier.reset();
            });
            lines[i].Speak();
        }
        QEventLoop().processEvents();
        EXPECT_EQ(served, 1);
    });
}

TEST(EpollDispatcher, TimerRepeatsButNeverInsideItsOwnHandler)
{
    OnPreparedThread([] {
        int fired = 0;
        QTimer timer;
        timer.callOnTimeout([&] {
            const int before = ++fired;
            QEventLoop inner;
            QTimer::singleShot(5, &inner, &QEventLoop::quit);
            inner.exec();
            EXPECT_EQ(fired, before);
        });
        timer.start(1);
        RunUntil([&] { return fired >= 3; });
        timer.stop();
        EXPECT_FALSE(QEventLoop().processEvents());
    });
}

TEST(EpollDispatcher, CallsFromAnotherThreadEndItsWait)
{
    QThread thread;
    platform::PrepareForManySockets(thread);
    QObject context;
    context.moveToThread(&thread);
    thread.start();

    std::atomic<int> calls = 0;
    for (int call = 1; call <= 20; ++call) {
        QMetaObject::invokeMethod(&context, [&] { ++calls; });
        EXPECT_TRUE(WaitFor([&] { return calls == call; }));
    }
    thread.quit();
    thread.wait();
}

} // namespace
