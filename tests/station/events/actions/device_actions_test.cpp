#include "station/events/actions/device_actions.h"
#include "station/events/actions/object_matching.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/object_supervision.h"
#include "tests/support/events/processing_station.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr s_ObjAddr kShop{12, 1};
using Arrange = std::function<void(CObjectCondition&)>;

DecodedMessage Zone(quint16 code, quint16 zone, quint8 packetKind = 0)
{
    DecodedMessage message;
    message.address = kShop;
    message.packetKind = packetKind;
    message.code = code;
    message.data = zone;
    message.hasData = true;
    return message;
}

DecodedMessage Mask(quint16 code, quint16 mask, quint8 user = 0, quint8 packetKind = 0)
{
    DecodedMessage message = Zone(code, mask, packetKind);
    message.dataIs16Bits = true;
    message.user = user;
    message.hasUser = user != 0;
    return message;
}

DecodedMessage ContactId(quint32 signal, quint8 zone)
{
    DecodedMessage message = Mask(kMessContactId, 0x0100 | zone);
    message.contactId = signal;
    return message;
}

/// Runs the actions alone, on messages that start out as alarms.
class DeviceActions : public EventsTest {
protected:
    struct Case {
        Arrange setup;
        std::vector<DecodedMessage> messages;
        const char* expected; ///< `Describe` after the last message.
    };

    void Check(const Arrange& commonSetup, std::initializer_list<Case> cases)
    {
        for (const Case& c : cases) {
            CObjectCondition& object = *data.m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(kShop, true);
            object.ZONE_BEING_MASK = 0xFFFF;
            commonSetup(object);
            if (c.setup)
                c.setup(object);
            s_MessOutcome outcome;
            for (const DecodedMessage& message : c.messages)
                outcome = Act(message);
            EXPECT_EQ(Describe(object, outcome), c.expected)
                << "after " << c.messages.size() << " messages, the last of code " << c.messages.back().code;
        }
    }

    s_MessOutcome Act(DecodedMessage message)
    {
        s_MessForProcessing record(kMessKindDevice, message.code, message.address);
        record.m_pDevState = &message;
        s_MessOutcome outcome{.ZoneOrUser = message.DataValue(), .needsQuit = true, .bAlarmSound = true};
        CZorvanNView_ActionByNCommandCode_h(processor.Context(), record, outcome);
        return outcome;
    }

    /// Everything that differs from an idle, disarmed object and an ordinary alarm.
    static QString Describe(const CObjectCondition& object, const s_MessOutcome& outcome)
    {
        const std::pair<const char*, quint32> masks[] = {{"A", object.ma_AZM}, {"B", object.ma_BZM},
                                                         {"G", object.ma_GZM}, {"pa", object.pm_a},
                                                         {"pb", object.pm_b},  {"pg", object.pm_g}};
        const std::pair<const char*, bool> facts[] = {
            {"armed", object.m_bIsArmed},
            {"delay", object.Has(ObjectLiveFlag::DisarmDelay)},
            {"fire", object.Has(LampFlag::Fire)},
            {"mains", object.Has(LampFlag::MainsDown)},
            {"battery", object.Has(LampFlag::BatteryDown)},
            {"259", object.Has(ObjectLiveFlag::PendingTechnician)},
            {"260", object.Has(ObjectLiveFlag::PendingNoDisarmSignal)},
            {"261", object.Has(ObjectLiveFlag::PendingNoArmSignal)},
            {"262", object.Has(ObjectLiveFlag::PendingControlByProtection)},
            {"263", object.Has(ObjectLiveFlag::PendingControlByTest)},
            {"bottom", outcome.bZoneEvent},
            {"noquit", !outcome.needsQuit},
            {"silent", !outcome.bAlarmSound},
            {"hidden", outcome.bNotJournaled},
        };
        QStringList words;
        for (const auto& [name, mask] : masks) {
            if (mask != 0)
                words << name + ('=' + QString::number(mask, 16));
        }
        for (const auto& [name, holds] : facts) {
            if (holds)
                words << name;
        }
        return words.join(' ');
    }

    static Arrange OfType(quint16 type)
    {
        return [type](CObjectCondition& object) { object.DEVICE_TYPE = type; };
    }

    static Arrange With(ObjectOption option)
    {
        return [option](CObjectCondition& object) { object.Set(option); };
    }
};

TEST_F(DeviceActions, ZoneMessagesChangeTheMasks)
{
    const Arrange zones = [](CObjectCondition& object) {
        object.ZONE_ENTER_MASK = 0b0001;
        object.ZONE_PASSAGE_MASK = 0b0010;
        object.ZONE_SHUTDOWN_MASK = 0b1000;
        object.ENTERZONEZ17MORE.set(19);
        object.m_OffZones17to96.set(29);
    };
    const Arrange quietZone3 = [](CObjectCondition& object) {
        ItemsMap_PutIfKeyed(object.m_CItemsList_OBJZ_ADD_EVE_NEW, {.ZONE = 3, .onRestore = {.quit = 1}});
    };
    const Arrange partitions = [](CObjectCondition& object) { object.M_PARTSISUSED = true, object.pm_g = 7; };
    const Arrange armed = [](CObjectCondition& object) { object.m_bIsArmed = true; };
    const Arrange armedWithFireAtTheDoor = [](CObjectCondition& object) {
        object.m_bIsArmed = true;
        object.ZONE_FIRE_MASK = 0b0001;
    };
    const Arrange armedWithEntryZone16 = [](CObjectCondition& object) {
        object.m_bIsArmed = true;
        object.ZONE_ENTER_MASK = 0x8000;
    };
    Check(zones, {
                     {{}, {Zone(56, 3), Zone(80, 3)}, "A=4 bottom"},
                     {{}, {Zone(80, 3), Zone(56, 3)}, "B=4 bottom"},
                     {{}, {Zone(80, 3), Zone(91, 16), Zone(81, 3)}, "A=8000 G=4"},
                     {{}, {Zone(82, 5), Zone(83, 5)}, "G=10"},
                     {{}, {Zone(85, 5)}, "fire bottom"},
                     {{}, {Zone(80, 2)}, "A=2 bottom"},
                     {{}, {Zone(80, 1), Zone(80, 2)}, "A=3 delay bottom noquit"},
                     {{}, {Zone(80, 20)}, "delay bottom noquit"},
                     {{}, {Zone(82, 21)}, "fire bottom"},
                     {{}, {Zone(80, 4)}, "noquit silent"},
                     {quietZone3, {Zone(80, 3)}, "A=4 bottom noquit"},
                     {{}, {Zone(80, 2, kPacketLetterE)}, "A=4 bottom"},
                     {{}, {Zone(80, 5), Mask(100, 0b1100)}, "A=4 bottom"},
                     {{}, {Mask(100, 0b1000)}, "noquit silent"},
                     {partitions, {Mask(100, 0b1010)}, "pa=a pg=5 bottom"},
                     {{}, {Zone(80, 30), Mask(100, 0x8000)}, "noquit silent"},
                     {{}, {Zone(80, 30), Mask(100, 0x8001)}, "A=8001 bottom"},
                     {{}, {Zone(80, 31), Zone(80, 30), Mask(100, 0x8000)}, "A=8000 bottom"},
                     {[](CObjectCondition& object) { object.ZONE_BEING_MASK = 0b1111; },
                      {Mask(100, 0b10000, 0, kPacketRadio)},
                      "bottom"},
                     {armed, {Zone(80, 1), Mask(100, 0b0011)}, "A=3 armed delay bottom noquit"},
                     {armed, {Zone(80, 1), Mask(100, 0b0111)}, "A=7 armed delay bottom"},
                     {armed, {Mask(100, 0b0001)}, "A=1 armed bottom"},
                     {armedWithFireAtTheDoor, {Zone(80, 1), Mask(100, 0b0001)}, "A=1 armed delay bottom"},
                     {armedWithEntryZone16, {Zone(80, 16), Mask(100, 0x8000)}, "A=8000 armed delay bottom"},
                     {{}, {Zone(80, 1), Mask(100, 0b0001)}, "A=1 delay bottom"},
                 });

    state.m_settings.m_bDontShowShutedDownZonezMessages = true;
    Check(zones, {{{}, {Zone(80, 4)}, "noquit silent hidden"}, {{}, {Zone(81, 4)}, "hidden"}});
}

TEST_F(DeviceActions, ArmingMessagesFollowEachKindOfPanel)
{
    const Arrange armed = [](CObjectCondition& object) {
        object.m_bIsArmed = true;
        object.ZONE_BEING_MASK = 0xFF;
    };
    const Arrange guarded = [](CObjectCondition& object) { object.ma_GZM = 0xF, object.ma_AZM = 0b0101; };
    const auto guardedAnd = [&](const Arrange& more) -> Arrange {
        return [=](CObjectCondition& object) { guarded(object), more(object); };
    };
    const Arrange accessZone1 = [](CObjectCondition& object) { object.ZONE_ODS_MASK = 1; };
    const Arrange entryZone1 = [](CObjectCondition& object) { object.DEVICE_TYPE = 15, object.ZONE_ENTER_MASK = 1; };
    Check(armed, {
                     {guarded, {Mask(64, 0b0011)}, "A=4 G=c"},
                     {guardedAnd([](auto& o) { o.M_BIS_J_SERIES = true; }), {Mask(64, 0b0011)}, "G=3"},
                     {guardedAnd(OfType(12)), {Mask(64, 0b0001)}, ""},
                     {guardedAnd(OfType(13)), {Mask(64, 0)}, "A=5 G=c"},
                     {guardedAnd([](auto& o) { o.DEVICE_TYPE = 6, o.ZONE_FIRE_MASK = 4; }), {Mask(64, 0)}, "A=4 G=4"},
                     {guarded, {Mask(5, 0b0110, 4)}, "A=4 G=6 armed 259"},
                     {With(ObjectOption::AutoOffByAccess), {Mask(5, 0)}, ""},
                     {accessZone1, {Mask(5, 0b11)}, "G=3 armed"},
                     {accessZone1, {Mask(5, 0b10)}, "G=2"},
                     {{}, {Mask(96, 0xF003, 0, kPacketRadio)}, "G=3 armed hidden"},
                     {With(ObjectOption::HardMin), {Mask(96, 0)}, "armed"},
                     {{}, {Mask(97, 0)}, "260 263"},
                     {With(ObjectOption::AutoOffByTest), {Mask(97, 0)}, "263"},
                     {OfType(15), {Mask(97, 0)}, "armed hidden"},
                     {entryZone1, {Zone(80, 1), Mask(96, 0), Mask(97, 0)}, "A=1 armed delay hidden"},
                 });
    Check(
        [](auto&) {},
        {
            {guarded, {Mask(6, 0b0011)}, "A=4 G=3 armed"},
            {[](auto& o) { o.M_PARTSISUSED = true, o.M_PARTSCOUNT = 2; }, {Mask(6, 0xFF, 0, kPacketBus)}, "pg=3 armed"},
            {OfType(13), {Mask(6, 0)}, "G=3 armed"},
            {OfType(5), {Mask(6, 0xF, 32)}, "263"},
            {{}, {Mask(96, 0)}, "armed 261 262"},
            {With(ObjectOption::DontWaitForArmSignal), {Mask(96, 0)}, "261 hidden"},
            {{}, {Mask(97, 0)}, "hidden"},
        });
}

TEST_F(DeviceActions, PowerAndBusMessagesAlarmOnlyWhenTheyAreNews)
{
    const Arrange quietDevice2 = [](CObjectCondition& object) { object.OBX[2].needQuit = false; };
    Check([](auto&) {}, {
                            {{}, {Zone(112, 0)}, "mains silent"},
                            {{}, {Zone(114, 0)}, "battery"},
                            {{}, {Zone(114, 0), Zone(115, 0), Zone(114, 0)}, "battery noquit silent"},
                            {{}, {Zone(112, 0), Zone(114, 0), Zone(117, 0)}, "263"},
                            {quietDevice2, {Zone(61, 3, kPacketRadio)}, "noquit"},
                            {quietDevice2, {Zone(61, 3, kPacketBus)}, ""},
                            {With(ObjectOption::CalmTampers), {Zone(60, 0)}, "noquit silent"},
                            {With(ObjectOption::CalmRadioBatteries), {Zone(36, 0)}, "noquit silent"},
                            {{}, {Zone(125, 246)}, "hidden"},
                        });
    Act(Zone(114, 0));
    Act(Zone(115, 0));
    clock.Advance(5min);
    EXPECT_TRUE(Act(Zone(114, 0)).bAlarmSound);
}

TEST_F(DeviceActions, TablesGiveMeaningToFourPlusTwoCodes)
{
    const Arrange table = [](CObjectCondition& object) {
        object.DEVICE_TYPE = kDeviceType4p2;
        object.ZONE_ENTER_MASK = 1;
        const std::pair<quint8, const char*> entries[] = {
            {4, "Зона № 16"},         {4, "Вход №1"}, {4, "Без зоны"}, {4, "Склад №40"}, {1, "Обрыв №2"},
            {5, "Норма № 2 - 3, 16"}, {2, "Взят №1"}, {3, "Снят"},     {9, "Тест"},      {7, "Пожар"},
            {100, "Мусор"},
        };
        for (quint8 code = 0; const auto& [action, text] : entries)
            object.F_4P2[++code] = {.text = text, .action = action, .needQuit = true};
    };
    const auto code = [](quint8 value) { return Zone(kMessCode4p2, value); };
    Check(table, {
                     {{}, {code(1)}, "A=8000 bottom"},
                     {{}, {code(2)}, "delay bottom noquit"},
                     {{}, {code(3)}, "bottom"},
                     {{}, {code(4)}, "bottom"},
                     {{}, {code(5)}, "B=2 bottom"},
                     {{}, {code(1), code(5), code(6)}, "G=8006"},
                     {{}, {code(1), code(7)}, "G=ffff armed"},
                     {{}, {code(7), code(2), code(8)}, ""},
                     {{}, {code(9)}, "hidden"},
                     {{}, {code(10)}, "fire bottom"},
                     {{}, {code(11)}, ""},
                     {{}, {code(12)}, "noquit silent"},
                     {OfType(10), {code(1)}, "noquit silent"},
                 });
}

TEST_F(DeviceActions, TheDictionaryGivesMeaningToContactIdSignals)
{
    constexpr quint16 kType = 100;
    for (quint16 action = 1; action <= 12; ++action)
        data.m_EventCodes.Put({.key = {action}, .action = action, .needQuit = true, .soundOn = true}, kType, true);
    const Arrange zone16Off = [](CObjectCondition& object) { object.ZONE_SHUTDOWN_MASK = 0x8000; };
    const Arrange entryZone20 = [](CObjectCondition& object) { object.ENTERZONEZ17MORE.set(19); };
    const Arrange otherTypeWithEntryZone1 = [](CObjectCondition& object) {
        object.DEVICE_TYPE = 10;
        object.ZONE_ENTER_MASK = 1;
    };
    Check(OfType(kType), {
                             {entryZone20, {ContactId(4, 20)}, "delay bottom noquit"},
                             {entryZone20, {ContactId(4, 21)}, "bottom"},
                             {{}, {ContactId(4, 16)}, "A=8000 bottom"},
                             {zone16Off, {ContactId(4, 16)}, "bottom noquit silent"},
                             {{}, {ContactId(4, 0), ContactId(4, 17)}, "bottom"},
                             {{}, {ContactId(4, 1), ContactId(1, 2), ContactId(5, 1)}, "B=2 G=1"},
                             {{}, {ContactId(4, 1), ContactId(12, 0)}, "G=ffff"},
                             {{}, {ContactId(2, 0), ContactId(7, 0)}, "G=ffff armed hidden"},
                             {{}, {ContactId(2, 0), ContactId(3, 0)}, ""},
                             {{}, {ContactId(6, 0), ContactId(10, 0), ContactId(8, 0)}, "fire mains battery silent"},
                             {{}, {ContactId(8, 0), ContactId(10, 0), ContactId(9, 0), ContactId(11, 0)}, ""},
                             {{}, {ContactId(1004, 1)}, "noquit silent"},
                             // What the dictionary lacks.
                             {{}, {ContactId(130, 3)}, "bottom"},
                             {OfType(10), {ContactId(120, 0)}, "bottom"},
                             {{}, {ContactId(111, 3)}, "bottom"},
                             {zone16Off, {ContactId(130, 16)}, "bottom noquit silent"},
                             {entryZone20, {ContactId(130, 20)}, "delay bottom noquit"},
                             {entryZone20, {ContactId(100, 20)}, "bottom"},
                             {entryZone20, {ContactId(151, 20)}, "bottom"},
                             {entryZone20, {ContactId(156, 20)}, "delay bottom noquit"},
                             {zone16Off, {ContactId(121, 16)}, "bottom"},
                             {{}, {ContactId(1130, 3)}, "noquit silent"},
                             {{}, {ContactId(401, 3)}, "noquit silent"},
                             {{}, {ContactId(1403, 3)}, "G=ffff armed noquit silent"},
                             {{}, {ContactId(1441, 3), ContactId(409, 3)}, "noquit silent"},
                             {{}, {ContactId(1408, 3), ContactId(404, 3)}, "G=ffff armed noquit silent"},
                             {{}, {ContactId(1456, 3)}, "noquit silent"},
                             {OfType(10), {ContactId(1401, 3)}, "noquit silent"},
                             {otherTypeWithEntryZone1, {ContactId(1401, 1), ContactId(130, 1)}, "bottom"},
                             {otherTypeWithEntryZone1, {ContactId(401, 1), ContactId(130, 1)}, "delay bottom noquit"},
                             {otherTypeWithEntryZone1, {Zone(6, 0), ContactId(130, 1)}, "armed delay bottom noquit"},
                             {otherTypeWithEntryZone1, {Zone(64, 0), ContactId(130, 1)}, "delay bottom noquit"},
                             {otherTypeWithEntryZone1, {Zone(64, 0), ContactId(1401, 1), ContactId(130, 1)}, "bottom"},
                         });
    constexpr quint16 kTypeWithoutTable = 101;
    Check(OfType(kTypeWithoutTable),
          {{entryZone20, {ContactId(1401, 3), ContactId(130, 20)}, "G=ffff armed delay bottom noquit"}});
    constexpr quint16 kTypeWithZonesAsPanic = 18;
    Check(OfType(kTypeWithZonesAsPanic), {{entryZone20, {ContactId(123, 20)}, "delay bottom noquit"}});
}

TEST_F(DeviceActions, APanelPacketTeachesItsObjectAndIsTestedAgainstItsBlackChannels)
{
    CObjectCondition& shop = AddObject(kShop, [](ObjectConfig& object) {
        object.DEVICE_TYPE = 100;
        object.BLACK_CHANNZ_RET = 1 << 3;
    });
    data.m_DevTypes.DevTypes_Put({.DEVICE_TYPE = 100, .M_DECR_ZONE_NUM = true});
    state.m_settings.m_bUseBlackChannelsLists = true;

    for (const quint8 repeaterLevel : {0, 5}) {
        DecodedMessage message = Zone(kMessZoneAlarm, 2);
        message.routed = true;
        message.link = {.channelPri = 3, .repeaterLevel = repeaterLevel, .sender = {0x0A000001, 101}};
        s_MessForProcessing record;
        record.m_pDevState = &message;
        EXPECT_TRUE(CZorvanNView_ProMes_pMesConsDecode(processor.Context(), record));
        EXPECT_EQ(record.Has(kMessFlagNoJournal), repeaterLevel != 0);
        EXPECT_EQ(message.data, 1);
    }
    EXPECT_TRUE(shop.m_bLastMessShser);
    EXPECT_EQ(ObjCond_FbckEndpoint(shop), (DeviceEndpoint{0x0A000001, 101}));
}

/// The whole road from a receiver's record to the database.
class ObjectMessages : public EventsTest {
protected:
    void Pass(std::chrono::seconds span)
    {
        for (; span > 0s; --span) {
            clock.Advance(1s);
            CZorvanNView_ticktimers(data.m_Objects, state.m_settings, processor);
            processor.Tick();
        }
    }

    QString LastRow(const QString& columns)
    {
        const Row row = db.QueryRow("select first 1 " + columns + " from MESS_LOG order by MESSAGE_ID desc").value();
        QStringList values;
        for (int column = 0; column < row.ColumnCount(); ++column)
            values << row.Text(column);
        return values.join(' ');
    }

    CObjectCondition& shop = AddObject(kShop,
                                       [](ObjectConfig& object) {
                                           object.ZONE_ENTER_MASK = 0b001;
                                           object.ZONE_PASSAGE_MASK = 0b010;
                                           object.ZONE_FIRE_MASK = 0x10;
                                       },
                                       {.protectionOn = true});
};

TEST_F(ObjectMessages, TheWayInIsQuietUntilTheDisarmingIsOverdue)
{
    const auto comeIn = [&] {
        Receive(kShop, kMessArmed, {}, 1);
        Receive(kShop, kMessZoneAlarm, 1);
        Pass(10s);
        Receive(kShop, kMessProtectionPeriodic);
        Pass(10s);
        Receive(kShop, kMessZoneAlarm, 2);
    };
    comeIn();
    EXPECT_EQ(journal.BottomRows().Count(), 2);
    Receive(kShop, kMessDisarmed, {}, 1);
    Pass(40s);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessArmed, kMessZoneAlarm, kMessZoneAlarm, kMessDisarmed));
    EXPECT_EQ(outputs.sirens, 0);
    EXPECT_EQ(journal.BottomRows().Count(), 0);
    EXPECT_FALSE(shop.Has(LampFlag::NotAcknowledged));

    comeIn();
    Pass(11s);
    EXPECT_EQ(LastRow("MESS_TYPE, QUIT_REASON, NUA_TYPE"), "260 4 65");

    shop.Set(LampFlag::NotAcknowledged, false);
    Receive(kShop, kMessZoneAlarm, 3, 9);
    EXPECT_EQ(LastRow("NOMER, RAZDEL, MESS_TYPE, DATAWORD, USERID, QUIT_REASON, F_18_ZORVANEDNOW, FIREMON_IS_FOR"),
              "12 1 80 3 9 4 1 0");
    EXPECT_TRUE(shop.Has(LampFlag::NotAcknowledged));
}

TEST_F(ObjectMessages, TheFireServiceAndTheEmergencyServiceHearOfAFire)
{
    shop.m_bFireMonAbsent = false;
    shop.FIREMON_ISON = shop.SMSR5T_ON = shop.SMSR5T_F_ON = true;
    shop.ADDRESS = "Мира, 1";
    shop.SMSR5T_F_TEXT = "Въезд со двора";
    shop.SMSR5T_SENDWAY = QUuid::createUuid();
    state.m_settings.m_SMSforR5T = {"+79001112233", true};

    const std::tuple<quint16, quint8, const char*> steps[] = {
        {kMessProcessorReset, 0, "1 0 506"},  {kMessFire2, 5, "1 103 501"},     {kMessFireZoneRestored, 5, "1 104 0"},
        {kMessFireZoneFault, 5, "1 101 505"}, {kMessPanicButton, 6, "1 0 506"},
    };
    for (const auto& [code, zone, mark] : steps) {
        Receive(kShop, code, zone);
        EXPECT_EQ(LastRow("FIREMON_IS_FOR, FIREMON_STATUS, FIREMON_ALARM"), mark) << code;
    }
    processor.ProMes_MakeSystemEvent(kSysTestLost, kShop);
    EXPECT_EQ(LastRow("FIREMON_IS_FOR, FIREMON_STATUS, FIREMON_ALARM"), "1 0 504");
    EXPECT_THAT(outputs.notifications,
                ElementsAre(s_SendQueueItem{shop.SMSR5T_SENDWAY, "Объект 12\r\nМира, 1\r\nПожар\r\nВъезд со двора",
                                            "+79001112233", kShop, true}));
}

TEST_F(ObjectMessages, HelpIsCalledToZonesWithoutABitAndTurnsBackOnceNoneBurns)
{
    shop.m_bFireMonAbsent = false;
    shop.FIREMON_ISON = shop.SMSR5T_ON = shop.SMSR5T_F_ON = shop.SMSR5T_A_ON = true;
    shop.m_OffZones17to96.set(29);
    state.m_settings.m_SMSforR5T = {"+79001112233", true};

    const struct {
        quint16 code;
        std::optional<quint8> zone;
        const char* mark;
        std::size_t texts;
    } steps[] = {
        {kMessFire2, 30, "0 0 0", 0},
        {kMessFire2, 20, "1 103 501", 1},
        {kMessFire1, {}, "1 101 501", 2},
        {kMessFireZoneRestored, 20, "0 0 0", 2},
        {kMessFireZoneRestored, {}, "1 104 0", 2},
        {kMessPanicButton, 200, "0 0 0", 3},
    };
    for (const auto& [code, zone, mark, texts] : steps) {
        Receive(kShop, code, zone);
        EXPECT_EQ(LastRow("FIREMON_IS_FOR, FIREMON_STATUS, FIREMON_ALARM"), mark) << code << ' ' << zone.value_or(0);
        EXPECT_EQ(outputs.notifications.size(), texts) << code << ' ' << zone.value_or(0);
    }
    EXPECT_TRUE(shop.Has(LampFlag::Fire));

    state.m_settings.m_SMSforR5T.m_ON = false;
    Receive(kShop, kMessFire2, 21);
    EXPECT_EQ(outputs.notifications.size(), 3u);
    state.m_settings.m_SMSforR5T = {};
    Receive(kShop, kMessFire2, 22);
    EXPECT_EQ(outputs.notifications.size(), 4u) << "the operator must hear that nobody has entered the number";
}

TEST_F(ObjectMessages, HelpTurnsBackOnceNoMonitoredPartitionOfTheNumberBurns)
{
    constexpr s_ObjAddr kFlat{12, 2};
    constexpr quint16 kContactIdType = 100;
    shop.m_bFireMonAbsent = false;
    shop.FIREMON_ISON = true;
    CObjectCondition& flat = AddObject(kFlat);
    flat.m_bFireMonAbsent = false;
    flat.FIREMON_ISON = true;
    flat.ZONE_FIRE_MASK = 1;
    const auto endAtShop = [this] {
        clock.Advance(10min); // Or it would be a copy of the last one.
        Receive(kShop, kMessFireZoneRestored, 5);
        return LastRow("FIREMON_IS_FOR, FIREMON_STATUS");
    };
    const QString told = "1 104";
    const QString untold = "0 0";

    for (const quint16 fire : {kMessFire1, kMessFire2, kMessZoneAlarm}) {
        Receive(kFlat, fire, 1);
        EXPECT_EQ(endAtShop(), untold) << fire;
        flat.bObjectIsIgnored = true;
        EXPECT_EQ(endAtShop(), told) << fire;
        flat.bObjectIsIgnored = false;
        Receive(kFlat, kMessZoneRestored, 1);
        EXPECT_EQ(LastRow("RAZDEL, FIREMON_STATUS"), "2 104") << fire;
        EXPECT_EQ(endAtShop(), told) << fire;
    }

    // The end of a fire in a zone that is switched off meanwhile may never come.
    Receive(kFlat, kMessFire2, 1);
    processor.ProMes_MakeOperatorEvent(kOperZoneSwitchedOff, kFlat, {.zone = 1});
    Receive(kFlat, kMessMainsLost);
    EXPECT_EQ(endAtShop(), told);

    flat.DEVICE_TYPE = kContactIdType;
    flat.Set(LampFlag::Fire);
    EXPECT_EQ(endAtShop(), untold);
    processor.ProMes_MakeOperatorEvent(kOperFireCleared, kFlat);
    EXPECT_EQ(LastRow("RAZDEL, FIREMON_STATUS"), "2 104");
}

TEST_F(ObjectMessages, OfTheTablesMessagesOnlyAListedContactIdFireCallsTheFireService)
{
    constexpr quint16 kType = 100;
    shop.m_bFireMonAbsent = false;
    shop.FIREMON_ISON = shop.SMSR5T_ON = shop.SMSR5T_F_ON = shop.SMSR5T_A_ON = true;
    shop.SMSR5T_SENDWAY = QUuid::createUuid();
    shop.F_4P2[1] = {.text = "Пожар", .action = 7, .needQuit = true};
    state.m_settings.m_SMSforR5T = {"+79001112233", true};
    data.m_EventCodes.Put({.key = {110}, .action = 6, .needQuit = true}, kType, true);
    data.m_EventCodes.Put({.key = {120}, .action = 4, .needQuit = true}, kType, true);

    const auto expectMark = [&](const char* mark) {
        EXPECT_EQ(LastRow("QUIT_REASON, FIREMON_IS_FOR, FIREMON_STATUS, FIREMON_ALARM"), mark);
    };
    shop.DEVICE_TYPE = kDeviceType4p2;
    Receive(kShop, kMessCode4p2, 1);
    expectMark("4 0 0 0");
    shop.DEVICE_TYPE = kType;
    for (const auto& [signal, mark] : {std::pair{110, "4 1 101 501"}, {111, "4 0 0 0"}, {120, "4 0 0 0"}}) {
        s_decoded_six_bytes record = AlarmRecord(kShop, kMessContactId);
        record.CONT.atr.CID_ = AlarmContactId{.code = quint16(signal), .userOrZone = 1};
        processor.ProMes_ProcessAlarmRecord(record);
        expectMark(mark);
    }
    EXPECT_THAT(outputs.notifications, IsEmpty());
}

TEST_F(ObjectMessages, AFourPlusTwoCodeSoundsWhenItsEntryAsksForAcknowledgement)
{
    shop.DEVICE_TYPE = kDeviceType4p2;
    shop.F_4P2[1] = {.text = "Склад №3", .action = 4, .needQuit = true};
    shop.F_4P2[2] = {.text = "Тест", .action = 0};
    shop.F_4P2[3] = {.text = "Нет 220", .action = 10, .needQuit = true};
    for (const auto& [code, reason, sirens] : {std::tuple{1, "4", 1}, {2, "2", 1}, {3, "4", 1}, {4, "2", 1}}) {
        Receive(kShop, kMessCode4p2, code);
        EXPECT_EQ(LastRow("QUIT_REASON"), reason) << code;
        EXPECT_EQ(outputs.sirens, sirens) << code;
    }
}

TEST_F(ObjectMessages, AnOperatorsArmingEndsTheEntryDelay)
{
    Receive(kShop, kMessZoneAlarm, 1);
    processor.ProMes_MakeOperatorEvent(kOperArmed, kShop);
    Receive(kShop, kMessZoneAlarm, 2);
    EXPECT_EQ(outputs.sirens, 1);
    Pass(40s);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessZoneAlarm, kOperArmed, kMessZoneAlarm));
}

TEST_F(ObjectMessages, ATemperatureBeyondItsLimitAlarmsWhereTheSettingsWantIt)
{
    constexpr quint16 kLowerLimitCrossed = 71;
    const CJournalElement row{.address = kShop, .code = kLowerLimitCrossed, .kind = 'N'};
    EXPECT_EQ(MakeEventTextForObject(data, state.m_settings, row).text, "Температура перешла нижнюю границу");
    for (const auto& [isWanted, reason] : {std::pair(false, "2"), std::pair(true, "4")}) {
        state.m_settings.m_bDoQuitingForTemperatureSensor = isWanted;
        clock.Advance(1min);
        Receive(kShop, kLowerLimitCrossed);
        EXPECT_EQ(LastRow("QUIT_REASON"), reason);
        EXPECT_EQ(outputs.sirens, isWanted ? 1 : 0);
    }
}

TEST_F(ObjectMessages, OnlyTheFirstReportOfALostPeriodicAlarms)
{
    data.m_a_MessTypes[kMessProtectionLostByPanel].IS_QUIT = true;
    shop.m_bIsArmed = true;
    Receive(kShop, kMessProtectionLostByPanel);
    EXPECT_EQ(LastRow("MESS_TYPE, QUIT_REASON"), "101 4");
    clock.Advance(1min);
    Receive(kShop, kMessProtectionLostByPanel);
    EXPECT_EQ(LastRow("MESS_TYPE, QUIT_REASON"), "101 2");
}

TEST_F(ObjectMessages, UsersAreCheckedAgainstTheBlackListsAndEndTheIgnoringOfAlarms)
{
    shop.USERSBLACKLIST = 0b0110;
    s_ObjTimers& timers = *data.m_Objects.m_a_ObjTimers_GetRawPtr(kShop);
    timers.ignoring.emplace(1h);
    s_ObjFeedbackProps& feedback = shop.m_FeedBackProps;
    feedback.throughDriver = true;
    feedback.Set(kFbckArmWithConfirmation, true);
    feedback.FBCK_BLACKLIST_TOSTAND = 0b0001;

    for (const quint8 user : {1, 2, 3})
        Receive(kShop, kMessArmingRequest, {}, user);
    Pass(1s);
    EXPECT_THAT(StoredCodes(), ElementsAre(9, 9, 9, kSysAlarmIgnoringEnded, kSysBlackListedUser, kSysBlackListedUser));
    EXPECT_FALSE(timers.AreAlarmsIgnored());
    const auto command = [](int number) { return testing::Field(&FeedbackCommand::command, number); };
    EXPECT_THAT(outputs.commands, ElementsAre(command(2), command(6), command(6)));
}

TEST_F(ObjectMessages, ABlackListedUserIsFoundInContactIdOpeningsToo)
{
    shop.DEVICE_TYPE = 100;
    shop.USERSBLACKLIST = 0b0010;
    for (const quint16 code : {130, 409, 401}) {
        s_decoded_six_bytes signal = AlarmRecord(kShop, kMessContactId);
        signal.CONT.atr.CID_ = AlarmContactId{.code = code, .userOrZone = 2};
        processor.ProMes_ProcessAlarmRecord(signal);
    }
    Pass(1s);
    EXPECT_THAT(StoredCodes(), ElementsAre(kMessContactId, kMessContactId, kMessContactId, kSysBlackListedUser));
}

TEST_F(ObjectMessages, DisarmingInsideTheArmedHoursIsAnAlarm)
{
    for (s_SecurityScheduleDay& day : shop.m_TimeTable.days)
        day.on = true;
    shop.m_bIsArmed = true;
    Receive(kShop, kMessDisarmed, {}, 1);
    EXPECT_EQ(LastRow("MESS_TYPE, QUIT_REASON"), "64 4");
    EXPECT_EQ(outputs.sirens, 1);
    EXPECT_THAT(std::exchange(data.m_NewlyViolatedSchedules, {}), ElementsAre(kShop));

    shop.DEVICE_TYPE = 100;
    s_decoded_six_bytes opening = AlarmRecord(kShop, kMessContactId);
    opening.CONT.atr.CID_ = AlarmContactId{.code = 409, .userOrZone = 1};
    processor.ProMes_ProcessAlarmRecord(opening);
    EXPECT_THAT(data.m_NewlyViolatedSchedules, ElementsAre(kShop));
}

TEST_F(ObjectMessages, ADisarmingInTimeIsNoAlarmWhenItsDeviceTellsOfItAtNight)
{
    for (s_SecurityScheduleDay& day : shop.m_TimeTable.days)
        day.Set(true, 21, 0, 8, 0, s_SecurityScheduleDay::kMinGrace);
    clock.SetWallTime(QDateTime(platform::LocalNow().date().addDays(1), {23, 0}));
    s_decoded_six_bytes late = AlarmRecord(kShop, kMessDisarmed);
    late.CONT.atr.UserNum = 1;
    late.CONT.time_dev_was_old = true;
    for (const int hoursAgo : {14, 1}) {
        late.CONT.time_dev_utc.FromDateTime(platform::UtcNow().addSecs(-3600 * hoursAgo));
        processor.ProMes_ProcessAlarmRecord(late);
        EXPECT_EQ(LastRow("MESS_TYPE, QUIT_REASON"), hoursAgo == 14 ? "64 2" : "64 4");
    }
    EXPECT_THAT(data.m_NewlyViolatedSchedules, ElementsAre(kShop));
}

TEST_F(ObjectMessages, TheBottomTableHoldsFreshAlarmsUntilTheirZonesAreRestored)
{
    state.m_settings.m_AutoRemoveFromBottomWhenNoAlarms = true;
    s_decoded_six_bytes late = AlarmRecord(kShop, kMessZoneAlarm, 3);
    late.CONT.time_dev_was_old = true;
    processor.ProMes_ProcessAlarmRecord(late);
    Receive(kShop, kMessZoneAlarm, 4);
    Receive(kShop, kMessZoneRestored, 4);
    ASSERT_EQ(journal.BottomRows().Count(), 1);
    EXPECT_EQ(journal.BottomRows().ItemAt(0)->dataWord, 4);
    Receive(kShop, kMessZoneRestored, 3);
    EXPECT_EQ(journal.BottomRows().Count(), 0);
}

} // namespace
