#include "receiver/codetables/cid_sources.h"

#include <initializer_list>

// An address that is not listed here is not relayed. Only the first eight devices of each kind have codes.

namespace {

constexpr bool kEvent = false;
constexpr bool kRestore = true;

constexpr int kPanel = 0;
constexpr int kBusDevice9 = 9;
constexpr int kConsole1 = 48;
constexpr int kRadioExpander1 = 64;
constexpr int kKeypad = 114;

/// `count` neighbouring addresses with neighbouring Contact ID codes.
struct Run {
    int firstAddress;
    int firstCode;
    int count = 8;
};

CidCodesByAddress MakeList(bool restore, std::initializer_list<Run> runs, quint16 latePanelCode = 0)
{
    CidCodesByAddress list;
    for (const Run& run : runs) {
        for (int i = 0; i < run.count; ++i)
            list[static_cast<quint8>(run.firstAddress + i)].inTime = {static_cast<quint16>(run.firstCode + i), restore};
    }
    if (latePanelCode != 0)
        list[kPanel].late = {latePanelCode, restore};
    return list;
}

CidCodesByAddress Tamper(bool restore)
{
    return MakeList(restore,
                    {{kPanel, 137, 1}, {kBusDevice9, 146}, {kConsole1, 167}, {kRadioExpander1, 183}, {kKeypad, 215, 1}},
                    128);
}

// The consoles' battery codes step over 422, which means "access".
constexpr Run kConsoleBatteries1To3{kConsole1, 419, 3};
constexpr Run kConsoleBatteries4To8{kConsole1 + 3, 423, 5};
constexpr Run kExpanderBatteries{kRadioExpander1, 436};

CidCodesByAddress RadioBattery(bool restore)
{
    return MakeList(restore, {{kPanel, 303, 1}, kConsoleBatteries1To3, kConsoleBatteries4To8, kExpanderBatteries});
}

CidCodesByAddress RadioLink(bool restore)
{
    return MakeList(restore, {{kPanel, 501, 1}, {kConsole1, 502}, {kRadioExpander1, 518}});
}

CidCodesByAddress Mains(bool restore)
{
    return MakeList(restore,
                    {{kPanel, 301, 1}, {kBusDevice9, 356}, {kConsole1, 364}, {kRadioExpander1, 321}, {kKeypad, 316, 1}},
                    304);
}

CidCodesByAddress Battery(bool restore)
{
    return MakeList(restore,
                    {{kPanel, 302, 1},
                     {kBusDevice9, 411},
                     kConsoleBatteries1To3,
                     kConsoleBatteries4To8,
                     kExpanderBatteries,
                     {kKeypad, 471, 1}},
                    307);
}

/// Keypad-line devices, five kinds of RS-485 device that share their codes, and console batteries.
CidCodesByAddress NumberedDeviceMessages(bool restore)
{
    return MakeList(restore, {{0, 801}, {56, 817}, {72, 817}, {88, 817}, {104, 817}, {120, 817}, {128, 825}});
}

CidCodesByAddress InformationMessages()
{
    auto list = NumberedDeviceMessages(kRestore);
    list.merge(MakeList(kRestore, {{244, 318, 2}, {248, 472, 1}, {254, 476, 1}}));
    // A modem restart and entering the programming mode restore nothing.
    list.merge(MakeList(kEvent, {{246, 474, 1}, {247, 472, 1}}));
    return list;
}

CidCodesByAddress ErrorMessages()
{
    auto list = NumberedDeviceMessages(kEvent);
    list.merge(
        MakeList(kEvent, {{16, 809}, {224, 312, 1}, {240, 318, 2}, {242, 347, 1}, {243, 346, 1}, {254, 476, 1}}));
    return list;
}

} // namespace

CidCodesByAddress KyrelAddressList(int nativeCode)
{
    // clang-format off
    switch (nativeCode) {
    case 54:  return Tamper(kRestore);
    case 60:  return Tamper(kEvent);
    case 72:  return RadioBattery(kEvent);
    case 73:  return RadioBattery(kRestore);
    case 74:  return RadioLink(kEvent);
    case 75:  return RadioLink(kRestore);
    case 112: return Mains(kEvent);
    case 113: return Mains(kRestore);
    case 114: return Battery(kEvent);
    case 115: return Battery(kRestore);
    case 125: return InformationMessages();
    case 126: return ErrorMessages();
    default:  return {};
    }
    // clang-format on
}
