#include "tests/support/runtime/running_station.h"

#include "common/alarm_json.h"
#include "common/default_keys.h"
#include "common/link_envelope.h"
#include "station/runtime/parts/data_refresh.h"
#include "tests/support/free_port.h"
#include "tests/support/station/alarm_records.h"
#include "tests/support/station/test_database.h"
#include "tests/support/wait_for.h"

#include <QFileInfo>
#include <QHostAddress>

namespace {

class RecordingOutput : public SoundOutput {
public:
    RecordingOutput(s_MutexedValue<QStringList>& commands, const std::atomic<platform::SoundPath>& path)
        : m_commands(commands), m_path(path)
    {
    }

    void Play(const QString& path) override { Record("play ", path); }
    void Close(const QString& path) override { Record("close ", path); }
    platform::SoundPath Path() override { return m_path; }

private:
    void Record(const QString& verb, const QString& path)
    {
        m_commands.Update([&](QStringList& commands) { commands << verb + QFileInfo(path).fileName(); });
    }

    s_MutexedValue<QStringList>& m_commands;
    const std::atomic<platform::SoundPath>& m_path;
};

RuntimeOptions WithRecordedSounds(RuntimeOptions options, RecordedSounds& sounds)
{
    options.makeSoundOutput = sounds.Output();
    return options;
}

} // namespace

std::optional<quint16> ScriptedConsole::AskOperator(const OperatorLogin& login)
{
    logins.push_back(login);
    return login.Check(chosenOperator, password) == LoginVerdict::Accepted ? chosenOperator : std::nullopt;
}

std::optional<QString> ScriptedConsole::AskWorkstationPassword(const QString& /*login*/)
{
    if (workstationPasswords.empty())
        return std::nullopt;
    const QString answer = workstationPasswords.front();
    workstationPasswords.erase(workstationPasswords.begin());
    return answer;
}

bool ScriptedConsole::AskToConnectAgain(const QString& failure, const std::function<Status()>& connect)
{
    connectFailures << failure;
    if (!beforeConnectingAgain)
        return false;
    beforeConnectingAgain();
    return bool(connect());
}

MakeSoundOutput RecordedSounds::Output()
{
    return [this] { return std::make_unique<RecordingOutput>(m_commands, path); };
}

s_decoded_six_bytes TestAlarm(s_ObjAddr address, quint16 code, quint16 zone)
{
    constexpr qint64 kBeyondRepeatWindow = 400;
    static qint64 made = 0;
    s_decoded_six_bytes alarm = AlarmRecord(address, code, static_cast<quint8>(zone));
    const QDateTime first({2024, 1, 1}, {0, 0}, Qt::UTC);
    alarm.CONT.time_dev_utc.FromDateTime(first.addSecs(kBeyondRepeatWindow * made++));
    return alarm;
}

void FakeReceiver::Send(const s_decoded_six_bytes& alarm)
{
    Write(EncodeLinkJson(ToJsonText(alarm, AlarmJsonForm::Full), {LinkDirection::ToStation, LinkPayload::AlarmMessage},
                         kDefaultLinkKey));
}

void FakeReceiver::SendStatus()
{
    Write(EncodeLinkJson(R"({"devicesCount":{"count":1}})", {LinkDirection::ToStation, LinkPayload::ReceiverStatus},
                         kDefaultLinkKey));
}

void FakeReceiver::Write(const QByteArray& frame)
{
    const auto connected = [this] {
        if (m_socket.state() == QAbstractSocket::UnconnectedState)
            m_socket.connectToHost(QHostAddress::LocalHost, m_port);
        return m_socket.state() == QAbstractSocket::ConnectedState;
    };
    ASSERT_TRUE(connected() || WaitFor(connected)) << "The station does not listen";
    m_socket.write(frame);
    m_socket.flush();
}

RunningStation::RunningStation(RuntimeOptions options) : RunningStation(std::move(options), nullptr, nullptr) {}

RunningStation::RunningStation(RuntimeOptions options, OperatorInterface* ownUi, ConsoleInterface* ownConsole)
    : runtime(WithRecordedSounds(std::move(options), sounds), ownUi ? *ownUi : ui, ownConsole ? *ownConsole : console)
{
    if (!QFileInfo::exists(s_DBLocation::Default().path))
        CopyTestDatabase();

    s_ProgramSettings& settings = state.m_settings;
    settings.m_25server_TCP_port = FreePort();
    settings.m_messageServicePort = FreePort();
    settings.m_databasePort = FreePort();
    settings.m_cabinetPort = QString::number(FreePort());
    settings.m_netServerPort = QString::number(FreePort());
    settings.m_IPRecieverDisappMessage = false;
    settings.m_bDontShow_PULT_NE_PODKLU4EN = true;
}

void RunningStation::Start()
{
    EXPECT_TRUE(runtime.SaveSettings());
    runtime.StartWork();
}

CObjectCondition& RunningStation::AddObject(s_ObjAddr address, const ObjectConfig& object,
                                            const ObjectIntervals& intervals)
{
    StoreTestObject(db, address, object, intervals);
    EXPECT_TRUE(runtime.Refresh().ReloadNow());
    CObjectCondition* added = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!added)
        throw std::runtime_error("The stored object was not loaded");
    return *added;
}

void RunningStation::Alarm(s_ObjAddr address, quint16 code, quint16 zone)
{
    EXPECT_TRUE(processor.ProMes_ProcessAlarmRecord(TestAlarm(address, code, zone)));
    journal.safe_LoadNewWatcherMessagesFromBase();
}

std::vector<int> RunningStation::LoggedCodes()
{
    Database own;
    if (!db.IsOpen() || db.IsLost())
        own.Open(s_DBLocation::Default());
    std::vector<int> codes;
    for (const Row& row : (own.IsOpen() ? own : db).Query("select MESS_TYPE from MESS_LOG order by MESSAGE_ID"))
        codes.push_back(row.Int(0));
    return codes;
}

int RunningStation::CountLogged(int code)
{
    return static_cast<int>(std::ranges::count(LoggedCodes(), code));
}
