#include "receiver/settings/settings.h"
#include "receiver/transport/shared_state.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

std::vector<s_received_message_item> Packet(size_t messageCount)
{
    return std::vector<s_received_message_item>(messageCount);
}

void LimitIncoming(s_shared_state& shared, quint32 count)
{
    s_settings settings;
    settings.common.in_tcp_udp_messages_max_count = count;
    shared.Publish(settings);
}

TEST(SharedState, PacketIsStoredWholeOrRefused)
{
    s_shared_state shared;
    LimitIncoming(shared, 10);
    EXPECT_TRUE(shared.StoreReceived(Packet(8)));
    EXPECT_FALSE(shared.StoreReceived(Packet(3)));
    EXPECT_TRUE(shared.StoreReceived(Packet(2)));

    EXPECT_EQ(shared.incoming.TakeDroppedCount(), 3u);
    const auto stored = shared.incoming.Take();
    ASSERT_EQ(stored.size(), 10u);
    EXPECT_EQ(stored.back().m_messageNumber, 10u);
}

TEST(SharedState, ALoweredLimitRefusesNewMessagesAndKeepsTheAcknowledgedOnes)
{
    s_shared_state shared;
    ASSERT_TRUE(shared.StoreReceived(Packet(15)));
    LimitIncoming(shared, 10);
    EXPECT_FALSE(shared.StoreReceived(Packet(1)));
    EXPECT_EQ(shared.incoming.Take(6).front().m_messageNumber, 1u);
    EXPECT_FALSE(shared.StoreReceived(Packet(2)));
    EXPECT_TRUE(shared.StoreReceived(Packet(1)));
    EXPECT_EQ(shared.incoming.Size(), 10u);
}

TEST(SharedState, APacketLongerThanTheLimitGetsInWhenNothingElseWaits)
{
    s_shared_state shared;
    LimitIncoming(shared, 10);
    EXPECT_TRUE(shared.StoreReceived(Packet(12)));
    EXPECT_FALSE(shared.StoreReceived(Packet(12)));
    EXPECT_EQ(shared.incoming.Take().size(), 12u);
}

TEST(SharedState, MessagesOfSeveralServersLieInTheOrderOfTheirNumbers)
{
    s_shared_state shared;
    {
        std::vector<std::jthread> servers;
        for (int server = 0; server < 4; ++server) {
            servers.emplace_back([&] {
                for (int packet = 0; packet < 1000; ++packet)
                    EXPECT_TRUE(shared.StoreReceived(Packet(2)));
            });
        }
    }
    quint64 number = 0;
    for (const auto& message : shared.incoming.Take())
        ASSERT_EQ(message.m_messageNumber, ++number);
    EXPECT_EQ(number, 8000u);
}

TEST(SharedState, OutQueueKeepsTheNewestItemsOfItsOwnServer)
{
    s_shared_state shared;
    for (int i = 0; i < 600; ++i)
        shared.PushToTcpServerQueue({{}, 6, QByteArray::number(i)});
    EXPECT_FALSE(shared.PushToTcpServerQueue({{}, 0, "lost"}));
    EXPECT_FALSE(shared.PushToTcpServerQueue({{}, 7, "lost"}));

    EXPECT_TRUE(shared.TcpServerQueue(1).IsEmpty());
    EXPECT_EQ(shared.TcpServerQueue(6).Size(), 500u);
    EXPECT_EQ(shared.TcpServerQueue(6).TakeOldest()->m_packet, "100");
}

TEST(PacketQueue, OverflowDropsWholePackets)
{
    s_packet_queue queue(10);
    for (const char* packet : {"aaaa", "bbbb", "ccc"})
        queue.Push(packet);
    EXPECT_EQ(queue.TakeDroppedCount(), 1u);
    EXPECT_EQ(queue.TakeOldest(), "bbbb");

    EXPECT_EQ(queue.Clear(), 1u);
    queue.Push("0123456789");
    EXPECT_EQ(queue.TakeOldest(), "0123456789");
    EXPECT_FALSE(queue.TakeOldest());
}

TEST(PacketQueue, SignsOfLifeMakeRoomForTheOthers)
{
    s_packet_queue queue(3);
    queue.Push("0", true);
    queue.Push("0", true);
    EXPECT_EQ(queue.TakeOldest(), "0");
    queue.Clear();
    queue.Push("a");
    queue.Push("1", true);
    queue.Push("2", true);
    queue.Push("b");
    EXPECT_EQ(queue.TakeDroppedCount(), 0u);
    for (const char* packet : {"a", "2", "b"})
        EXPECT_EQ(queue.TakeOldest(), packet);
}

} // namespace
