#include "common/http_request_detector.h"

#include <gtest/gtest.h>

namespace {

TEST(HttpRequestDetector, KnowsAnyRequestHoweverItIsCutAndNothingElse)
{
    const std::pair<QByteArray, bool> cases[] = {
        {"POST / HTTP/1.1\r\nHost: a\r\n\r\n$", true},
        {"&(FOO /" + QByteArray(100000, 'x') + " HTTP/1.0\r\n",
         true},                                         // A page of the machine's own may name any method.
        {"CONNECT 9600\r\nPOST / HTTP/1.1\r\n", false}, // What a modem says.
        {QByteArray("\0{}POST / HTTP/1.1\r\n", 20), false},
        {"HTTP/1.1 200 OK\r\n", false},
        {"\r\n", false},
    };
    for (const auto& [stream, isRequest] : cases) {
        for (const int piece : {1, 7, stream.size()}) {
            HttpRequestDetector detector;
            bool found = false;
            for (int at = 0; at < stream.size(); at += piece)
                found = detector.Feed(stream.mid(at, piece));
            EXPECT_EQ(found, isRequest) << stream.left(30).constData() << " by " << piece;
        }
    }
}

} // namespace
