#include "station/notify/http/http_client.h"
#include "tests/support/free_port.h"
#include "tests/support/notify/http_server.h"
#include "tests/support/wait_for.h"

#include <gtest/gtest.h>

#include <future>

TEST(HttpClient, ReturnsALongReplyWholeWithItsOwnStatusAndZeroWithoutAServer)
{
    const QByteArray longBody = QByteArray("0123456789\0", 11).repeated(20000);
    LoopbackHttpServer server;
    server.answer = [&](const HttpRequest&) { return HttpAnswer{302, longBody}; };

    auto exchange = std::async(std::launch::async, [url = ServiceUrl("localhost", server.Port(), "/path")] {
        return std::pair{m_a_Http_Get(url), m_a_Http_Post(url, QByteArray("до\0после", 15))};
    });
    ASSERT_TRUE(WaitFor([&] { return exchange.wait_for(0s) == std::future_status::ready; }));
    const auto [got, posted] = exchange.get();
    EXPECT_EQ(got.status, 302);
    EXPECT_TRUE(got.body == longBody && posted.body == longBody);
    EXPECT_EQ(server.requests.at(1).body, "до");

    EXPECT_EQ(m_a_Http_Get(ServiceUrl("127.0.0.1", FreePort(), "/")).status, 0);
}
