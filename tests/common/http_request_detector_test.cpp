#include "common/http_request_detector.h"

#include <gtest/gtest.h>

namespace {

TEST(HttpRequestDetector, KnowsACallBeforeItsAddressAndNothingThatADeviceBeginsWith)
{
    const std::pair<QByteArray, bool> cases[] = {
        {"POST /", true},
        {"&" + QByteArray(100000, '$') + " /", true}, // A page of the machine's own may name any method.
        {"\x16\x03", true},
        {"\x16POST /", false},
        {") / HTTP/1.1\r\n", false}, // A relayed packet of 12,064 bytes.
        {"(T / HTTP/1.1\r\n", false},
        {"CONNECT 9600 / HTTP/1.1\r\n", false}, // What a modem says.
        {QByteArray("\0{}POST / HTTP/1.1\r\n", 20), false},
        {"_$\x01POST / HTTP/1.1\r\n", false},
        {"HTTP/1.1 200 OK\r\n", false},
        {"\r\n", false},
    };
    for (const auto& [stream, isRequest] : cases) {
        for (const int piece : {1, 7, int(stream.size())}) {
            HttpRequestDetector detector;
            bool found = false;
            for (int at = 0; at < stream.size(); at += piece)
                found = detector.Feed(stream.mid(at, piece));
            EXPECT_EQ(found, isRequest) << stream.left(30).constData() << " by " << piece;
        }
    }
}

} // namespace
