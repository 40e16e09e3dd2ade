#include "station/events/decoder/message_texts.h"
#include "station/events/decoder/packet_decoder.h"
#include "station/events/texts/event_texts.h"
#include "tests/support/events/processing_station.h"

namespace {

constexpr s_ObjAddr kShop{12, 1};
constexpr s_ObjAddr kUnknown{99, 1};

class EventTextsTest : public EventsTest {
protected:
    CObjectCondition& shop = AddObject(kShop);

    /// With the code's text replaced, so that it shows what it is filled with.
    EventText Text(CJournalElement row, const QString& pattern = "<%s|%s|%s>")
    {
        data.m_a_MessTypes[row.code].MESS_TEXT = pattern;
        row.kind = row.code >= kFirstOperatorEvent ? 'U' : row.code >= kFirstSystemEvent ? 'A' : 'N';
        return MakeEventTextForObject(data, state.m_settings, row);
    }
};

TEST_F(EventTextsTest, EachCodeFillsItsPatternInItsOwnWay)
{
    shop.ZONE_FIRE_MASK = 0x0802;
    shop.ZONE_ENTER_MASK = 0x0002;
    shop.JOINED_ZONEZ = 0x0004;
    shop.CHANCTRL_ON = kMostImportantObject;
    data.m_a_Gbrs[3].GBR_NAME = "Сокол";

    const std::pair<CJournalElement, QString> cases[] = {
        {{.address = kShop, .code = 6, .user = 2, .dataWord = 0x0A07}, "<1п*______0_П|польз 2|>"},
        {{.address = kUnknown, .code = 96, .dataWord = 5}, "<1_3||>"},
        {{.address = kShop, .code = 64, .user = 2, .dataWord = 1}, "<|польз 2|>"},
        {{.address = kShop, .code = 76, .dataWord = 0xFB}, "<-5||>"},
        {{.address = kShop, .code = 80, .dataWord = 2, .busSubAddress = 0}, "<2  (вх)  (пож)||> (у0)"},
        {{.address = kShop, .code = 52, .dataWord = 9}, "<%s|%s|%s>№ 9"},
        {{.address = kShop, .code = 92, .dataWord = 0x3F}, "<событие  3F (объект НЕ 4+2 !)||>"},
        {{.address = kShop, .code = 93, .dataWord = 0x0205, .contactId = 1131},
         "(объект НЕ Contact ID (не PointID) !) P_ID   3 131 , данные  5  2"},
        {{.address = kShop, .code = 93, .dataWord = 0x0205, .contactId = 111},
         "(пож) (объект НЕ Contact ID (не PointID) !) P_ID   1 111 , данные  5  2"},
        {{.address = kShop, .code = 98, .dataWord = 0x8102}, "(скуд) d=0x8102, выход #2, доступ 3"},
        {{.code = 200}, "Неизвестный тип сообщения, 0xC8"},
        {{.address = kShop, .code = 256}, "< ВНИМАНИЕ!!! | (особо важный объект)|>"},
        {{.comment = "ERROR", .code = 279, .fromReceiver = true}, "ir <ERROR||>"},
        {{.code = 286}, "<%s|%s|%s>"},
        {{.address = kShop, .code = 286}, "<>При пожаре звоните 101: БЕЗОПАСНЫЙ ГОРОД отказал"},
        {{.code = 300}, "...."},
        {{.address = kShop, .code = 530, .operatorNumber = 7}, "<7|12|1>"},
        {{.code = 534, .operatorNumber = 7}, "<7|(3 час. )|>"},
        {{.code = 547, .operatorNumber = 7, .dataWord = 59}, "<7|(59 мин. )|>"},
        {{.code = 548, .operatorNumber = 7, .teamNumber = 3}, "<Сокол|7|>"},
        {{.code = 548, .operatorNumber = 7, .dataWord = 1, .teamNumber = 3}, "<Сокол|7|>. Без СМС"},
        {{.code = 765, .operatorNumber = 7}, "<некоторых зон|7|>"},
    };
    for (const auto& [row, text] : cases)
        EXPECT_EQ(Text(row).text, text);
}

TEST_F(EventTextsTest, AnObjectsOwnTablesGiveTextAndColour)
{
    data.m_a_Colors[9].COLOR_CODE = 0x123456;
    shop.DEVICE_TYPE = kDeviceType4p2;
    shop.F_4P2[0x3F] = {.text = "Сейф", .colorIndex = 9};
    EXPECT_EQ(Text({.address = kShop, .code = 92, .dataWord = 0x3F}), (EventText{"Сейф", 0x123456}));
    EXPECT_EQ(Text({.address = kShop, .code = 92, .dataWord = 0x3E}, "%s"), (EventText{"событие  3e", 0xBEBEBE}));
    EXPECT_EQ(Text({.address = kShop, .code = 92, .quitReason = kQuitAwaited, .dataWord = 0x3E}).color, 0x0000FFu);
    EXPECT_EQ(Text({.address = kShop, .code = 93, .quitReason = kQuitByOperator, .contactId = 130}).color, 0x0000FFu);

    shop.DEVICE_TYPE = 100;
    data.m_EventCodes.Put({.key = {131, true}, .text = "Зона %1", .colorIndex = 9}, 100, true);
    EXPECT_EQ(Text({.address = kShop, .code = 93, .dataWord = 5, .contactId = 1131}), (EventText{"Зона 5", 0x123456}));

    while (!IsDevTypeWithUsers(shop.DEVICE_TYPE))
        --shop.DEVICE_TYPE;
    shop.m_CItemsList_OBJZ_ADD_EVE_NEW[4] = {.ZONE = 4, .onBreak = {"Протечка", 9}};
    EXPECT_EQ(Text({.address = kShop, .code = 80, .dataWord = 4}), (EventText{"Протечка", 0x123456}));
    EXPECT_EQ(Text({.address = kShop, .code = 81, .dataWord = 4}, "норма %s").text, "норма 4");
    EXPECT_EQ(Text({.address = kShop, .code = 82, .dataWord = 4}, "ПОЖАР, зона %s"),
              (EventText{"ПОЖАР, зона 4: Протечка", 0x123456}));
    shop.ZONE_FIRE_MASK = 0b1000;
    EXPECT_EQ(Text({.address = kShop, .code = 80, .dataWord = 4}, "Нарушена зона %s").text,
              "Нарушена зона 4  (пож): Протечка");
    shop.ZONE_FIRE_MASK = 0;

    shop.ZONE_ODS_MASK = 1;
    EXPECT_EQ(TextOf({.address = kShop, .code = 5, .kind = 'N', .user = 1, .dataWord = 2}), ".Снятие _2 польз 1");

    shop.ZONE_BEING_MASK = 0b11;
    shop.ZONE_FIRE_MASK = 0b10;
    EXPECT_EQ(TextOf({.address = kShop, .code = 100, .kind = 'N', .dataWord = 0b10010}), "Тревожные _п__5");
    EXPECT_EQ(TextOf({.address = kShop, .code = 97, .kind = 'N', .dataWord = 0b10010}), "Тестовый _п");
}

TEST_F(EventTextsTest, ARobberyReadsAsOneExceptBySms)
{
    shop.m_CItemsList_OBJZ_ADD_EVE_NEW[4] = {.ZONE = 4, .onBreak = {"Касса"}};
    const auto text = [this](const CJournalElement& row, EventTextForm form) {
        return MakeEventTextForObject(data, state.m_settings, row, form).text;
    };
    const CJournalElement button{.address = kShop, .code = kMessPanicButton, .kind = 'N', .dataWord = 4};
    EXPECT_EQ(text(button, EventTextForm::Full), "Тревожная кнопка 4: Касса");
    EXPECT_EQ(text(button, EventTextForm::Compact), "Касса");

    shop.DEVICE_TYPE = 100;
    const CJournalElement duress{.address = kShop, .code = kMessContactId, .kind = 'N', .contactId = 121};
    EXPECT_EQ(text(duress, EventTextForm::Full), "P_ID   1 121 , данные  0  0  (ТРЕВ)");
    EXPECT_FALSE(text(duress, EventTextForm::Compact).contains("ТРЕВ"));
}

TEST_F(EventTextsTest, AnUnlistedCallForHelpSaysWhoIsNeeded)
{
    shop.DEVICE_TYPE = 100;
    const std::pair<quint32, QString> cases[] = {
        {100, "(скорая)"}, {101, "(помощь)"}, {162, "(газ)"}, {130, " 0"}, {1100, " 0"}};
    for (const auto& [signal, need] : cases) {
        const CJournalElement row{.address = kShop, .code = kMessContactId, .kind = 'N', .contactId = signal};
        for (const EventTextForm form : {EventTextForm::Full, EventTextForm::Compact})
            EXPECT_TRUE(MakeEventTextForObject(data, state.m_settings, row, form).text.endsWith(need)) << signal;
    }
}

TEST_F(EventTextsTest, AHostilePatternShowsHarmlessly)
{
    db.Execute("update MESS_TYPES set MESS_TEXT='%s%s%n'");
    const ProcessingStation client(*this, 2);
    EXPECT_EQ(client.TextOf({.code = 80, .kind = 'N', .dataWord = 3}), "3%n");
}

TEST_F(EventTextsTest, NoDefaultTextIsLeftWithAPlaceholder)
{
    for (const auto& [code, type] : data.m_a_MessTypes) {
        const char kind = code >= kFirstOperatorEvent ? 'U' : code >= kFirstSystemEvent ? 'A' : 'N';
        const QString text = TextOf({.address = kShop, .code = code, .kind = kind, .dataWord = 1});
        EXPECT_FALSE(text.isEmpty() || text.contains('%')) << code << ": " << text.toStdString();
    }
}

TEST_F(EventTextsTest, TheLoaderShowsEveryColumnOfAMessage)
{
    const auto cells = [this](const DecodedMessage& message) {
        const s_LoaderRowTexts row = FormatLoaderRow(data, message, QDateTime({2021, 3, 5}, {4, 5, 6}), false).value();
        EXPECT_EQ(row.arrivalTime, "04:05:06 ( 5.03.2021)");
        return QStringList{row.object,    row.message.trimmed(), row.user,           row.zonesOrData,
                           row.routeCode, row.routeAddress,      row.primaryChannel, row.transmitChannel}
            .join('|');
    };
    const DecodedMessage mask{.decoded = true,
                              .packetKind = kPacketBus,
                              .address = {99, 2},
                              .code = 200,
                              .data = 0x8001,
                              .hasData = true,
                              .dataIsZoneNumber = false,
                              .user = 3,
                              .hasUser = true,
                              .routed = true,
                              .link = {.channelPri = 20, .channelPer = 5, .repeaterLevel = 11, .routePosition = 2}};
    EXPECT_EQ(cells(mask), "99 / 2|Неизвестный тип сообщения, 0xc8|3|*---- ----- -----*|РB|b / № 2|S5|G5");

    const DecodedMessage link{.decoded = true,
                              .address = kControlPanelAddr,
                              .link = {.channelPri = 7, .gsmLevel = 3, .sender = {0xC0A80001, 8080}},
                              .imei = 61234567890123,
                              .linkOnly = true};
    EXPECT_TRUE(cells(link).startsWith("ПКП|"));
    EXPECT_TRUE(cells(link).endsWith("(IMEI=061234567890123, 192.168.0.1:8080)|||G3||V7|"))
        << cells(link).toStdString();

    EXPECT_EQ(cells({.packetKind = kPacketLetterE, .code = 80, .data = 4, .hasData = true}).section('|', 3, 3),
              "5  (0x5)");
    EXPECT_EQ(cells({.packetKind = kPacketRadio, .code = 50, .data = 4, .hasData = true}).section('|', 3, 3),
              "3  (0x3)");
    EXPECT_TRUE(cells({.code = kMessUndecoded, .rawHexText = "01 02"}).contains("  01 02|"));
    EXPECT_FALSE(FormatLoaderRow(data, {.packetKind = kPacketContainer}, {}, false));
}

TEST(JournalElement, ShowsItsTimesAndLevel)
{
    CJournalElement row{
        .time = QDateTime({2021, 3, 5}, {4, 5, 6}), .quitTime = QDateTime({2021, 3, 5}, {7, 8, 9}), .kind = 'N'};
    EXPECT_EQ(row.DateTimeTexts(), std::pair(QString(" 5.03.21"), QString("04:05:06")));
    EXPECT_EQ(row.FileStampText(), "2021_03_05_04_05_06");
    row.deviceTimeWasOld = true;
    EXPECT_EQ(row.DateTimeTexts(), std::pair(QString("-1.-1.-1"), QString("-1:-1:-1")));
    row.quitReason = kQuitForced;
    EXPECT_EQ(row.QuitTimeText(), "07:08:09 (прин)");

    EXPECT_TRUE(CJournalElement{.time = QDateTime({1970, 1, 2}, {23, 0})}.DayStripeColour());
    EXPECT_FALSE(CJournalElement{.time = QDateTime({1970, 1, 3}, {0, 0})}.DayStripeColour());
    EXPECT_FALSE(CJournalElement{}.DayStripeColour());

    for (const auto& [level, marked, plain] : {std::tuple<QString, QString, QString>{"gc", "G12", "G12"},
                                               {"п0", "", ""},
                                               {"X5", "?5", ""},
                                               {"Рz", "Р?", "Р"}}) {
        const CJournalElement element{.levelLetter = level[0], .levelDigit = level[1]};
        EXPECT_EQ(element.ChannelText(true), marked);
        EXPECT_EQ(element.ChannelText(false), plain);
    }
}

TEST(JournalElement, OldAcknowledgementFlagsAreConvertedOnce)
{
    const QDateTime time({2021, 3, 5}, {7, 8, 9});
    const std::pair<CJournalElement, QuitReason> cases[] = {
        {{.oldIsQuited = 1, .oldAutoQuited = 1}, kQuitAutomatic},
        {{.quitTime = time, .oldIsQuited = 1, .oldAutoQuited = 0}, kQuitByOperator},
        {{.quitTime = time, .oldIsQuited = 0, .oldAutoQuited = 0}, kQuitNotSet},
        {{.oldIsQuited = 0, .oldAutoQuited = 0}, kQuitAwaited},
        {{.quitReason = kQuitForced}, kQuitForced},
    };
    for (auto [row, reason] : cases) {
        row.ConvertOldQuitFlags();
        row.ConvertOldQuitFlags();
        EXPECT_EQ(row.quitReason, reason);
    }
}

} // namespace
