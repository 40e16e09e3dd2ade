// send-alarm plays an alarm device, to try a receiver or a whole station without hardware.

#include "common/bytes/aes.h"
#include "receiver/settings/security_rule.h"
#include "tests/support/receiver/device_line.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QRegularExpression>

#include <iostream>
#include <thread>

namespace {

enum ExitCode { kAllAccepted = 0, kNotAccepted = 1, kBadUsage = 2 };

constexpr quint64 kLargestObject = 65535;
constexpr quint64 kLargestOlderObject = 2048;
constexpr quint64 kLargestU32 = std::numeric_limits<quint32>::max();
constexpr quint8 kArming = 6;
constexpr quint8 kDisarming = 64;

class Options {
public:
    explicit Options(const QCoreApplication& application)
    {
        m_parser.setApplicationDescription(
            "Plays an alarm device: sends alarms to a receiver and waits for each answer.\n"
            "Example: send-alarm --udp 20002 --object 12 --code 80 --zone 3");
        m_parser.addHelpOption();
        m_parser.addOptions({
            {"udp", "The receiver's UDP device port.", "port"},
            {"tcp", "The receiver's TCP device port.", "port"},
            {"host", "The receiver's address (127.0.0.1).", "host", "127.0.0.1"},
            {"object", "Object number (1).", "number", "1"},
            {"partition", "Partition 1..16; sends a zone message in the older format.", "number"},
            {"code", "Message code (80): 80 zone violated, 81 restored, 82 fire, 91 panic, 6 armed, 64 disarmed.",
             "code", "80"},
            {"zone", "Zone, for a code that names one (1).", "number", "1"},
            {"user", "Who armed or disarmed (1).", "number", "1"},
            {"data", "A data byte in place of the zone, or \"none\".", "byte"},
            {"cid", "A Contact ID event such as E130 or R401, in place of the code.", "event"},
            {"format", "Packet format (28): 28, 26, 24.1, 24.4, 24.7 or 24.11.", "format", "28"},
            {"group", "Device group (0).", "number", "0"},
            {"imei", "The device's IMEI.", "number", QString::number(FakeDevice().id)},
            {"password", "Administrator password of the port's rule.", "number",
             QString::number(kDefaultAdminPassword)},
            {"key", "Device key, 16 characters.", "key", kDefaultDeviceKey},
            {"count", "How many alarms (1). A stream steps through the objects, then through the zones.", "number",
             "1"},
            {"objects", "How many neighbouring objects a stream comes from (1).", "number", "1"},
            {"interval", "Pause between alarms (0).", "ms", "0"},
            {"timeout", "How long to wait for an answer (3000).", "ms", "3000"},
        });
        m_parser.process(application);
    }

    bool Has(const QString& name) const { return m_parser.isSet(name); }
    QString Text(const QString& name) const { return m_parser.value(name); }

    quint64 Number(const QString& name, quint64 lowest, quint64 highest) const
    {
        bool ok = false;
        const quint64 number = Text(name).toULongLong(&ok);
        if (!ok || number < lowest || number > highest)
            throw std::invalid_argument(
                QString("--%1 takes a number from %2 to %3").arg(name).arg(lowest).arg(highest).toStdString());
        return number;
    }

private:
    QCommandLineParser m_parser;
};

PacketFormat ChosenFormat(const Options& options)
{
    static const std::map<QString, PacketFormat> formats{
        {"24.1", PacketFormat::Scrambled}, {"24.4", PacketFormat::ScrambledWithImei},
        {"24.7", PacketFormat::Masked},    {"24.11", PacketFormat::MaskedWithBits},
        {"26", PacketFormat::Encrypted},   {"28", PacketFormat::Clocked}};
    const auto found = formats.find(options.Text("format"));
    if (found == formats.end())
        throw std::invalid_argument("--format takes 28, 26, 24.1, 24.4, 24.7 or 24.11");
    return found->second;
}

FakeDevice ChosenDevice(const Options& options)
{
    const FakeDevice device{.adminpass = static_cast<quint32>(options.Number("password", 0, kLargestU32)),
                            .key = options.Text("key").toLatin1(),
                            .id = options.Number("imei", 0, 999'999'999'999'999),
                            .group = static_cast<quint32>(options.Number("group", 0, kLargestU32))};
    if (device.key.size() != kAesKeySize)
        throw std::invalid_argument("--key takes 16 characters");
    return device;
}

DeviceMessage ChosenContactId(const Options& options, quint16 object, int zone)
{
    const auto event = QRegularExpression(R"(^([ER])(\d{3})$)").match(options.Text("cid"));
    if (!event.hasMatch())
        throw std::invalid_argument("--cid takes E or R and three digits");
    return ContactIdEvent(object, event.captured(1) == "R", event.captured(2).toUShort(), 1, zone);
}

/// Alarm number `index` of the stream, counted from 0.
DeviceMessage ChosenMessage(const Options& options, quint64 index)
{
    const quint64 largestObject = options.Has("partition") ? kLargestOlderObject : kLargestObject;
    const quint64 first = options.Number("object", 1, largestObject);
    const quint64 objects = options.Number("objects", 1, largestObject - first + 1);
    const auto object = static_cast<quint16>(first + index % objects);
    const quint64 zones = options.Has("cid") ? 127 : 256;
    const auto zone = static_cast<int>((options.Number("zone", 1, zones) - 1 + index / objects) % zones + 1);
    const auto code = static_cast<quint8>(options.Number("code", 0, 127));

    if (options.Has("cid"))
        return ChosenContactId(options, object, zone);
    if (options.Has("partition"))
        return OlderZoneEvent(object, static_cast<int>(options.Number("partition", 1, 16)), code, zone);
    if (code == kArming || code == kDisarming)
        return ArmingEvent(object, code == kArming, static_cast<int>(options.Number("user", 1, 32)), 0xFFFF);
    if (options.Text("data") == "none")
        return PlainEvent(object, code);
    if (options.Has("data"))
        return DataEvent(object, code, static_cast<quint8>(options.Number("data", 0, 255)));
    return ZoneEvent(object, code, zone);
}

const char* WhyNotAccepted(const std::optional<DeviceAnswer>& answer)
{
    if (!answer)
        return "no answer; check the port, the key, the password and the group";
    return answer->status == 1 ? "this machine's clock differs from the receiver's" : "refused";
}

ExitCode SendAlarms(const Options& options)
{
    if (options.Has("udp") == options.Has("tcp"))
        throw std::invalid_argument("give either --udp or --tcp with the receiver's port; see --help");
    const auto port = static_cast<quint16>(options.Number(options.Has("udp") ? "udp" : "tcp", 1, 65535));
    const FakeDevice device = ChosenDevice(options);
    const PacketFormat format = ChosenFormat(options);
    const quint64 count = options.Number("count", 1, kLargestU32);
    const std::chrono::milliseconds interval(options.Number("interval", 0, kLargestU32));
    const std::chrono::milliseconds timeout(options.Number("timeout", 1, kLargestU32));

    DeviceLine line(options.Has("udp") ? DeviceLine::Kind::Udp : DeviceLine::Kind::Tcp, port, options.Text("host"));
    quint64 accepted = 0;
    for (; accepted < count; ++accepted) {
        if (accepted > 0)
            std::this_thread::sleep_for(interval);
        const DeviceMessage message = ChosenMessage(options, accepted);
        const auto answer = line.Report(device, format, {message}, timeout);
        if (!answer || answer->status != 0) {
            std::cerr << "send-alarm: " << (line.IsOpen() ? WhyNotAccepted(answer) : line.Error().toStdString())
                      << '\n';
            break;
        }
    }
    std::cout << accepted << " of " << count << " accepted\n";
    return accepted == count ? kAllAccepted : kNotAccepted;
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    try {
        return SendAlarms(Options(application));
    } catch (const std::invalid_argument& error) {
        std::cerr << "send-alarm: " << error.what() << '\n';
        return kBadUsage;
    }
}
