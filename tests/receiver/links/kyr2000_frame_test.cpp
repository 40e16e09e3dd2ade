#include "common/alarm_record.h"
#include "receiver/links/kyr2000_frame.h"

namespace {

TEST(Kyr2000Frame, CarriesEachKindOfMessage)
{
    const auto at = [](quint32 object, quint16 partition) { return s_MessSourceId{{.n = object, .p = partition}}; };
    const AlarmChannel gsm{.CanPRI = 1, .CanPER = 2};
    const AlarmChannel ethernet{.CanPRI = 0};
    const AlarmChannel radio{.CanPRI = 0, .CanPER = 0xFF, .srcRetr_ = {{0x13, 0x0D}}, .srcOrpu_ = {{0x27, 1}}};
    const struct {
        AlarmAttributes event;
        AlarmChannel channel;
        const char* frame;
    } cases[] = {
        {{.uniqnum = at(1234, 1), .kyrMesCod = 6, .UserNum = 5}, gsm, "f2 01 02 00 00 04 d2 00 14 06 00 00 05 16"},
        {{at(1234, 1), 0x50, 0x012C, 16}, gsm, "f2 01 02 00 00 04 d2 00 0a 50 01 2c 00 ae"},
        {{.uniqnum = at(42, 3), .kyrMesCod = 93, .CID_ = {{1, 401, 1, 5}}},
         ethernet,
         "f2 00 00 20 00 00 2a 00 30 01 91 05 01 fc"},
        {{.uniqnum = at(42, 0), .kyrMesCod = 93, .UserNum = 5}, ethernet, "f2 00 00 00 00 00 2a 00 20 00 00 00 00 c4"},
        {{at(70000, 17), 300, 4, 8, 5}, radio, "f2 00 7f 07 53 11 70 00 0c 2c 00 05 00 77"},
        {{at(1, 16), 80, 0x104, 8}, ethernet, "f2 00 00 f0 00 00 01 00 0c 50 00 04 00 bd"},
    };
    for (const auto& [event, channel, frame] : cases)
        EXPECT_EQ(MessageToKyr2000Bytes({.CONT = {event}, .CHAN = channel}).toHex(' '), QByteArray(frame));
}

} // namespace
