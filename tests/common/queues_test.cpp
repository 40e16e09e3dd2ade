#include "common/bytes/byte_queue.h"
#include "common/threads/locked_queue.h"
#include "common/threads/mutexed.h"

#include <QSemaphore>

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

using testing::ElementsAre;

TEST(LockedQueue, DropsTheOldestOrRefusesAndCountsBoth)
{
    s_LockedQueue<int> queue(3);
    EXPECT_TRUE(queue.PushAll({1, 2}));
    EXPECT_FALSE(queue.PushAll({8, 9}, WhenFull::Refuse));
    EXPECT_TRUE(queue.Push(3, WhenFull::Refuse));
    EXPECT_FALSE(queue.Push(9, WhenFull::Refuse));
    EXPECT_THAT(queue.Copy(), ElementsAre(1, 2, 3));
    EXPECT_EQ(queue.TakeDroppedCount(), 3U);

    EXPECT_TRUE(queue.Push(4));
    EXPECT_THAT(queue.Copy(), ElementsAre(2, 3, 4));
    EXPECT_TRUE(queue.PushAll({5, 6, 7, 8}));
    EXPECT_EQ(queue.TakeDroppedCount(), 5U);
    EXPECT_THAT(queue.Take(2), ElementsAre(6, 7));
    EXPECT_THAT(queue.Take(), ElementsAre(8));
    EXPECT_FALSE(queue.TakeOldest());
}

TEST(LockedQueue, PopSparesAnItemThatWasNeverPeeked)
{
    s_LockedQueue<int> queue(2);
    queue.PushAll({1, 2});
    EXPECT_EQ(queue.Peek(), 1);
    queue.Push(3);
    queue.Pop();
    EXPECT_EQ(queue.Peek(), 2);
    queue.Pop();
    EXPECT_THAT(queue.Copy(), ElementsAre(3));
}

TEST(LockedQueue, WakesTheConsumerAndKeepsEachProducersOrder)
{
    constexpr int kProducers = 4;
    constexpr int kItems = 5000;
    s_LockedQueue<std::pair<int, int>> queue(kProducers * kItems);
    QSemaphore arrived;
    queue.SetOnPush([&] { arrived.release(); });

    std::vector<std::jthread> producers;
    for (int producer = 0; producer < kProducers; ++producer) {
        producers.emplace_back([&queue, producer] {
            for (int item = 0; item < kItems; ++item)
                queue.Push({producer, item});
        });
    }
    std::vector<int> expected(kProducers);
    for (int taken = 0; taken < kProducers * kItems; ++taken) {
        ASSERT_TRUE(arrived.tryAcquire(1, 60000));
        const auto [producer, item] = queue.TakeOldest().value();
        ASSERT_EQ(item, expected[producer]++);
    }
}

TEST(LockedQueue, AMillionItemsDrainOneByOne)
{
    constexpr int kItems = 1 << 20;
    s_LockedQueue<int> queue(kItems);
    for (int item = 0; item <= kItems; ++item)
        queue.Push(item);
    int expected = 1;
    while (queue.TakeOldest() == expected)
        ++expected;
    EXPECT_EQ(expected, kItems + 1);
}

TEST(Ring, KeepsTheOldestWhenFull)
{
    VyxLib::CSTLTypesRING<int> ring(3);
    EXPECT_TRUE(ring.PushAll({1, 2}));
    EXPECT_FALSE(ring.PushAll({3, 4}));
    EXPECT_FALSE(ring.Push(5));
    EXPECT_EQ(ring.TakeDroppedCount(), 2U);
    EXPECT_EQ(ring.TakeOldest(), 1);
    EXPECT_TRUE(ring.Push(6));
    EXPECT_THAT(ring.Take(), ElementsAre(2, 3, 6));
}

TEST(ByteQueue, KeepsTheNewestBytes)
{
    s_lockedbytequeue queue(4);
    int wakes = 0;
    queue.SetOnPush([&] { ++wakes; });
    queue.Push("12");
    queue.Push({});
    queue.Push("345678");
    EXPECT_EQ(wakes, 2);
    EXPECT_EQ(queue.TakeDroppedCount(), 4U);
    EXPECT_EQ(queue.Take(1), "5");
    queue.Push("9");
    EXPECT_EQ(queue.Peek(), "6789");
    queue.Drop(3);
    EXPECT_EQ(queue.Take(100), "9");
    EXPECT_TRUE(queue.IsEmpty());
}

TEST(MutexedValue, UpdatesAreAtomicAndCrossAssignmentDoesNotDeadlock)
{
    constexpr int kRounds = 20000;
    s_MutexedValue<int> counter;
    s_MutexedCString left("a");
    s_MutexedCString right("b");
    const auto work = [&](s_MutexedCString* to, s_MutexedCString* from) {
        for (int round = 0; round < kRounds; ++round) {
            counter.Update([](int& value) { ++value; });
            *to = *from;
        }
    };
    {
        const std::jthread one(work, &left, &right);
        const std::jthread other(work, &right, &left);
    }
    EXPECT_EQ(counter.Get(), 2 * kRounds);
}
