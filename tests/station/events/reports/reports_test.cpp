#include "common/text/cp1251.h"
#include "common/text/utf8_mark.h"
#include "platform/storage/files.h"
#include "station/core/guid.h"
#include "station/events/archive/journal_record.h"
#include "station/events/archive/saved_log_array.h"
#include "station/events/journal/journal_arrays.h"
#include "station/events/reports/report_writer.h"
#include "station/events/reports/reports.h"
#include "station/objects/event_codes.h"
#include "station/objects/reference_data.h"
#include "tests/support/station/test_database.h"
#include "tests/support/test_clock.h"

#include <QCoreApplication>
#include <QDir>
#include <QScopeGuard>

namespace {

constexpr s_ObjAddr kShop{12, 1};
constexpr s_ObjAddr kGarage{13, 1};

QDateTime March(int day, int hour, int minute = 0)
{
    return {{2021, 3, day}, {hour, minute}};
}

class Reports : public DatabaseTest {
protected:
    Reports()
    {
        shop.NAME = "Магазин <script> \"Ёж\"";
        shop.ADDRESS = "Мира & 1";
        settings.m_ObjNumbers.SetOneAddr(kShop);
        settings.m_nFileFormat = ReportFormat::Excel;
    }

    void Add(CJournalElement element)
    {
        element.id = rows.TotalCount() + 1;
        rows.AddItem(element);
    }

    QString Write(ReportKind kind)
    {
        const Result<QString> written = FlexReport_Write(kind, settings, {state, data, rows});
        EXPECT_TRUE(written) << written.Reason().toStdString();
        path = written ? *written : QString();
        if (!QFileInfo(path).isFile())
            return {};
        const QByteArray file = *platform::ReadFile(path);
        if (settings.m_nFileFormat == ReportFormat::Html)
            return FromCp1251(file);
        EXPECT_TRUE(file.startsWith(kUtf8Mark));
        return QString::fromUtf8(file.mid(int(strlen(kUtf8Mark))));
    }

    /// The ids of the rows that the report holds.
    QString Ids(ReportKind kind)
    {
        for (s_RepCol& column : settings.m_ColsOBJmess)
            column.m_bOn = column.m_csCaption == "ID";
        return Write(kind).section("\"ID\"", 1).remove('"').simplified();
    }

    QString TotalHours() { return Write(ReportKind::ArmedTime).section("ОБЩЕЕ", 1).section('(', 1).section(' ', 0, 0); }

    void AddSms(qint64 id, s_ObjAddr address, TimeKey utc, int status, const QUuid& way)
    {
        db.Execute("insert into SMSHTTPSERV (UID, NOMER, RAZDEL, CREATED_DATETIME_UTC, STATUS, SENDWAYGUID, MESSTEXT, "
                   "PHONENUM) values (?, ?, ?, ?, ?, ?, 'Пожар', '89031234567')",
                   {id, address.NOMER, address.RAZDEL, utc, status, GuidToText(way)});
    }

    ReferenceData data;
    CObjectCondition& shop = *data.m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(kShop);
    JournalRowArray rows{1000};
    ReportSettings settings;
    QString path;
};

TEST(ReportObjectNumbers, AreKeptInNormalForm)
{
    const std::pair<const char*, const char*> cases[] = {
        {"20-15, 3,x,3", "3,15-20"}, {"1,2,3,5,9,10", "1-3,5,9-10"}, {"10 -- 7", "7-10"},
        {",,3x,,5-,", "3,5"},        {"0, 16001, 15990-16010", ""},  {"4294967297, 1-99999999999999999999, ٣", ""},
        {"16000", "16000"},
    };
    for (const auto& [typed, stored] : cases) {
        s_RepObjNumbers numbers;
        numbers.SetText(typed);
        EXPECT_EQ(numbers.m_csList, stored);
    }
}

TEST(TableText, WritesExportedNumbersWithAPoint)
{
    EXPECT_EQ(NumberTextForExport(" 2 71,5 "), "271.500000");
    EXPECT_EQ(NumberTextForExport("-55.7°"), "-55.700000");
    EXPECT_EQ(NumberTextForExport("  "), "");
}

TEST_F(Reports, WriteTheSameJournalInBothFormats)
{
    data.m_a_MessTypes[kMessMainsLost].MESS_TEXT = "Нет <220>";
    data.m_a_Colors[3].COLOR_CODE = 0x112233;
    CJournalElement row{.time = March(5, 9), .address = kShop, .code = kMessMainsLost, .kind = 'N', .colorIndex = 3};
    row.quitReason = kQuitAwaited;
    Add(row);
    row.Apply({.time = March(5, 9, 30), .reason = kQuitForced, .operatorNumber = 7});
    Add(row);
    settings.m_bUseColor = true;

    EXPECT_EQ(Write(ReportKind::Flexible),
              "\"Гибкий отчёт, объект 12/1\"\t\r\n\r\n\"Адрес:\"\t\r\n\"Мира & 1\"\t\r\n\r\n"
              "\"Описание:\"\t\r\n\"Магазин <script> \"\"Ёж\"\"\"\t\r\n\r\n"
              "\"дата\"\t\"время\"\t\"объект\"\t\"текст сообщения\"\t\"опер.\"\t\"время квит.\"\t\r\n"
              "\"05.03.2021\"\t\"09:00:00\"\t\"12\\1\"\t\"Нет <220>\"\t\"7\"\t\"09:30:00 (прин)\"\t\r\n"
              "\"05.03.2021\"\t\"09:00:00\"\t\"12\\1\"\t\"Нет <220>\"\t\"\"\t\"не квит!\"\t\r\n");
    EXPECT_EQ(path, ReportsFolder() + "/Гибкий отчёт, объект 00012_01.xls");

    settings.m_nFileFormat = ReportFormat::Html;
    const QString rowStart =
        "<tr><td>05.03.2021</td><td><span style=\"color: #FF0080\">09:00:00</span></td><td>12/1</td>"
        "<td><span style=\"color: #332211\">Нет &lt;220&gt;</span></td>";
    EXPECT_EQ(Write(ReportKind::Flexible),
              "<html>\r\n<head>\r\n<meta http-equiv=\"Content-Type\" content=\"text/html; charset=windows-1251\">\r\n"
              "<title>Гибкий отчёт, объект 00012_01</title>\r\n</head>\r\n<body>\r\n<left>"
              "<h3>Гибкий отчёт, объект 12/1</h3><h3>Адрес:</h3><h3>Мира &amp; 1</h3><h3>Описание:</h3>"
              "<h3>Магазин &lt;script&gt; \"Ёж\"</h3></left>\r\n<left>\r\n"
              "<table cellpadding=\"3\" cellspacing=\"0\" border=\"1\">\r\n"
              "<tr><td>дата</td><td>время</td><td>объект</td><td>текст сообщения</td><td>опер.</td>"
              "<td>время квит.</td></tr>" +
                  rowStart + "<td>7</td><td><span style=\"color: #FF0000\">09:30:00 (прин)</span></td></tr>" +
                  rowStart + "<td>&nbsp</td><td><span style=\"color: #FF0000\">не квит!</span></td></tr>");
}

TEST_F(Reports, TellWhenALateAlarmHappened)
{
    CJournalElement late{.time = March(5, 9), .address = kShop, .code = kMessZoneAlarm, .kind = 'N', .wasArmed = true};
    late.deviceTimeUtc = VariantTimeToTimeKey(March(4, 23).toUTC());
    const QString happened = "(по часам прибора 04.03.2021 23:00:00)";
    for (const bool deviceHadNoLink : {true, false}) {
        late.deviceTimeWasOld = deviceHadNoLink;
        rows.Clear();
        Add(late);
        settings.m_Period = {true, March(4, 18), March(5, 8)};
        EXPECT_TRUE(Write(ReportKind::Flexible).contains(happened)) << "it belongs to the night";
        settings.m_Period = {true, March(5, 8), March(5, 18)};
        EXPECT_TRUE(Write(ReportKind::Flexible).contains(happened));
        EXPECT_TRUE(Write(ReportKind::ArmedTime).contains(happened));
    }
}

TEST_F(Reports, TellTheDayOfAnAcknowledgementThatCameOnAnother)
{
    CJournalElement row{.time = March(5, 3, 12), .address = kShop, .code = kMessZoneAlarm, .kind = 'N'};
    row.Apply({.time = March(7, 3, 20), .operatorNumber = 7});
    Add(row);
    EXPECT_TRUE(Write(ReportKind::Flexible).contains("\"07.03.2021 03:20:00\""));
}

TEST_F(Reports, HoldTheRowsOfANamedObjectThatTheJournalDoesNotShow)
{
    Add({.time = March(5, 3), .address = kShop, .code = kMessZoneAlarm, .kind = 'N'});
    rows.SetFilterObject(kGarage, true);
    EXPECT_EQ(Ids(ReportKind::Flexible), "1");
    settings.m_ObjNumbers.m_bUse = false;
    EXPECT_EQ(Ids(ReportKind::Flexible), "");
}

TEST_F(Reports, HoldTheRowsThatEachSettingAsksFor)
{
    TestClock clock;
    clock.SetWallTime(March(5, 12));
    CObjectCondition& garage = *data.m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(kGarage);
    garage.bObjectIsIgnored = true;
    garage.DEVICE_TYPE = kDeviceType4p2;
    garage.F_4P2 = {{0x31, {.filterType = 2}}, {0x99, {.action = 9}}};
    Add({.time = March(2, 11), .address = kShop, .code = kMessArmed, .kind = 'N', .user = 5});
    Add({.time = March(2, 12), .address = kShop, .code = kMessZoneAlarm, .kind = 'N', .quitReason = 1, .user = 5});
    Add({.time = March(3, 0), .address = kShop, .code = kSysTestLost, .kind = 'A'});
    Add({.time = March(3, 1), .address = kShop, .code = kOperZoneSwitchedOff, .kind = 'U', .operatorNumber = 2});
    Add({.time = March(4, 0), .address = kGarage, .code = kMessCode4p2, .kind = 'N', .dataWord = 0x31});
    Add({.time = March(4, 1), .address = kGarage, .code = kMessCode4p2, .kind = 'N', .dataWord = 0x99});
    Add({.time = March(4, 2), .address = {12, 2}, .code = kMessContactId, .kind = 'N', .dataWord = 0x0301});
    Add({.time = March(4, 3), .address = kGarage, .code = kOperObjectAdded, .kind = 'U', .operatorNumber = 1});

    using enum ReportKind;
    const auto useFilter = [](ReportSettings& s) {
        s.m_bUseMessFilter = true;
        s.m_MessFilter.classes.set(kMessCode4p2 - 1).set(kMessContactId - 1);
    };
    const struct {
        const char* name;
        ReportKind kind;
        std::function<void(ReportSettings&)> change;
        const char* ids;
    } cases[] = {
        {"objects chosen", Simple, [](auto& s) { s.m_ObjNumbers.m_bUse = true; }, "7 6 5 2"},
        {"everything", Flexible, [](auto&) {}, "7 5 2 1"},
        {"objects by number", Flexible,
         [](auto& s) {
             s.m_ObjNumbers = {true, "12-13", 1};
         },
         "5 2 1"},
        {"no object number", Flexible,
         [](auto& s) {
             s.m_ObjNumbers = {true, "", 1};
         },
         ""},
        {"period", Flexible,
         [](auto& s) {
             s.m_Period = {true, March(2, 12), March(4, 0)};
         },
         "5 2"},
        {"with periodics", Flexible, [](auto& s) { s.m_bAddPeriodics = true; }, "7 6 5 3 2 1"},
        {"without ignored objects", Flexible, [](auto& s) { s.m_bAllowOffedObjects = false; }, "7 2 1"},
        {"waiting rows", Flexible, [](auto& s) { s.m_bOnlyNeedQuit = true; }, "2"},
        {"user", Flexible, [](auto& s) { s.m_dwOnlyWithUser = true, s.m_byUserNumber = 5; }, "1"},
        {"fragment of the description", Flexible,
         [](auto& s) { s.m_bUseDescrFragment = true, s.m_csDescrFragment = "Ё\u00ADЖ"; }, "2 1"},
        {"message classes", Flexible, [&](auto& s) { useFilter(s), s.m_MessFilter.classOption = true; }, "8 7 4"},
        {"message kinds", Flexible, [&](auto& s) { useFilter(s), s.m_MessFilter.kinds.set(1); }, "7 5"},
        {"Contact ID parts", Flexible,
         [&](auto& s) { useFilter(s), MessFilter_SetCidTexts(s.m_MessFilter, "", "1-2"); }, ""},
        {"operators", OperatorActions, [](auto&) {}, "8 4"},
        {"one operator", OperatorActions, [](auto& s) { s.m_bOnlyOperator = true; }, "8"},
    };
    settings.m_ObjNumbers.m_bUse = false;
    const ReportSettings allObjects = settings;
    for (const auto& c : cases) {
        settings = allObjects;
        c.change(settings);
        EXPECT_EQ(Ids(c.kind), c.ids) << c.name;
    }
}

TEST_F(Reports, AreNamedAfterTheirObjectsAndSplitOnRequest)
{
    settings.m_nFileFormat = ReportFormat::Html;
    settings.m_ObjNumbers.SetOneAddr(kControlPanelAddr);
    Write(ReportKind::OperatorActions);
    settings.m_ObjNumbers = {true, "12-13", 1};
    Write(ReportKind::SmsCount);
    settings.m_bFilePerObject = true;
    Write(ReportKind::Simple);
    Write(ReportKind::Flexible);
    EXPECT_EQ(path, ReportsFolder());

    EXPECT_EQ(QDir(ReportsFolder()).entryList(QDir::Files, QDir::Name),
              (QStringList{"Гибкий отчёт, объект 00012_01.htm", "Гибкий отчёт, объект 00013_01.htm",
                           "Отчёт за количество дней 3.htm", "Отчёт о количестве отправленных СМС, разные объекты.htm",
                           "Отчёт по действиям оператора, объект ПКП.htm"}));
}

TEST_F(Reports, GetANumberWhileLibreOfficeHasTheLastOneOpen)
{
    Write(ReportKind::Flexible);
    QFile shown(path);
    ASSERT_TRUE(shown.open(QIODevice::ReadWrite));
    Write(ReportKind::Flexible);
    EXPECT_EQ(path, ReportsFolder() + "/Гибкий отчёт, объект 00012_01 (2).xls");
}

TEST_F(Reports, LetTheJournalMoveOnMeanwhileAndCanBeStopped)
{
    const CJournalElement alarm{.time = March(5, 9), .address = kShop, .code = kMessZoneAlarm, .kind = 'N'};
    for (int row = 0; row < 1000; ++row)
        Add(alarm);
    const auto meanwhile = [&](auto event) { QMetaObject::invokeMethod(&rows, event, Qt::QueuedConnection); };
    const QString undisturbed = Ids(ReportKind::Flexible);

    meanwhile([&] { rows.Clear(); });
    EXPECT_EQ(Ids(ReportKind::Flexible), undisturbed);
    EXPECT_EQ(rows.Count(), 0);

    Add(alarm);
    const QByteArray older = *platform::ReadFile(path);
    for (const ReportKind kind : {ReportKind::Flexible, ReportKind::SentSms}) {
        std::stop_source stop;
        meanwhile([&] { stop.request_stop(); });
        ASSERT_FALSE(FlexReport_Write(kind, settings, {state, data, rows}, stop.get_token()));
    }
    for (int row = 0; row < 1000; ++row)
        Add(alarm);
    meanwhile([&] {
        QCoreApplication::exit();
        EXPECT_FALSE(FlexReport_Write(ReportKind::Flexible, settings, {state, data, rows}));
    });
    QCoreApplication::exec();
    EXPECT_EQ(QDir(ReportsFolder()).entryList(QDir::Files).size(), 1);
    EXPECT_EQ(*platform::ReadFile(path), older);
}

TEST_F(Reports, AddUpTheArmedTimeFromTheStateBeforeThePeriod)
{
    const std::pair<QDateTime, bool> history[] = {
        {March(1, 20), true}, {March(2, 9), false},     {March(2, 12), false}, {March(2, 20), true},
        {March(3, 3), true},  {March(3, 8, 30), false}, {March(3, 22), true},  {March(4, 7), false},
    };
    Add({.time = March(1, 0), .address = kGarage});
    for (const auto& [time, armed] : history) {
        Add({.time = time, .address = kShop, .wasArmed = armed});
        Add({.time = time, .address = kGarage, .wasArmed = !armed});
    }

    settings.m_Period = {true, March(2, 0), March(4, 0)};
    EXPECT_EQ(
        Write(ReportKind::ArmedTime),
        "\"Отчёт о времени охраны, объект 12/1\"\t\r\n\r\n\"Адрес:\"\t\r\n\"Мира & 1\"\t\r\n\r\n"
        "\"Описание:\"\t\r\n\"Магазин <script> \"\"Ёж\"\"\"\t\r\n\r\n"
        "\"за промежуток времени\"\t\r\n\"от 02.03.2021 0:00:00 по 04.03.2021 0:00:00\"\t\r\n\r\n"
        "\"начало\"\t\"конец\"\t\"время охраны\"\t\r\n"
        "\"под охраной от начала периода\"\t\"снят ID=4, 02.03.2021 9:00:00\"\t\"9ч 00м 00с (9.00 часов)\"\t\r\n"
        "\"охрн ID=8, 02.03.2021 20:00:00\"\t\"снят ID=12, 03.03.2021 8:30:00\"\t\"12ч 30м 00с (12.50 часов)\"\t\r\n"
        "\"охрн ID=14, 03.03.2021 22:00:00\"\t\"под охраной до конца периода\"\t\"2ч 00м 00с (2.00 часов)\"\t\r\n"
        "\"ОБЩЕЕ время охраны\"\t\"\"\t\"23ч 30м 00с (23.50 часов)\"\t\r\n");

    const auto totalHours = [&](const s_RepPeriod& period) {
        settings.m_Period = period;
        return TotalHours();
    };
    EXPECT_EQ(totalHours({true, March(2, 13), March(3, 5)}), "9.00") << "disarmed until the first row";
    EXPECT_EQ(totalHours({true, March(1, 18), March(2, 10)}), "15.00") << "no earlier row: the first one decides";
    EXPECT_EQ(totalHours({true, March(3, 4), March(3, 8)}), "4.00") << "armed throughout";
    EXPECT_EQ(totalHours({true, March(3, 9), March(3, 21)}), "0.00") << "disarmed throughout";
    EXPECT_EQ(totalHours({false, March(2, 0), March(2, 1)}), "1.00") << "the calendar counts though it is switched off";

    settings.m_ObjNumbers.SetText("12-13");
    EXPECT_FALSE(FlexReport_Write(ReportKind::ArmedTime, settings, {state, data, rows}));
}

TEST_F(Reports, CountNoArmedTimeOfWhichTheJournalHasNoRows)
{
    TestClock clock;
    clock.SetWallTime(March(10, 12));
    // An earlier save has left the first row behind because it waited.
    Add({.time = March(1, 8), .address = kShop, .quitReason = kQuitByOperator, .wasArmed = true});
    Add({.time = March(6, 0), .address = kGarage, .quitReason = kQuitAutomatic});
    Add({.time = March(8, 0), .address = kShop, .quitReason = kQuitAutomatic});
    Add({.time = March(9, 12), .address = kShop, .quitReason = kQuitAutomatic, .wasArmed = true});
    rows.SetFilterObject(kShop, true);
    settings.m_Period = {true, March(1, 0), March(20, 0)};
    const QString report = Write(ReportKind::ArmedTime);
    EXPECT_TRUE(report.contains("от 06.03.2021 0:00:00 по 10.03.2021 12:00:00")) << report.toStdString();
    EXPECT_EQ(TotalHours(), "24.00");

    // Joined files are in no order, and what came after the newest row is unknown.
    CSavedLogArray archive;
    QByteArray records;
    for (const int row : {3, 1, 0, 2})
        records += JournalElementToRecord(*rows.ItemAt(row, false));
    archive.SetRecords(records);
    const Result<QString> file = FlexReport_Write(ReportKind::ArmedTime, settings, {state, data, archive});
    ASSERT_TRUE(file) << file.Reason().toStdString();
    EXPECT_TRUE(QString::fromUtf8(*platform::ReadFile(*file)).contains("от 06.03.2021 0:00:00 по 09.03.2021 12:00:00"));

    settings.m_Period = {true, March(2, 0), March(5, 0)};
    EXPECT_FALSE(FlexReport_Write(ReportKind::ArmedTime, settings, {state, data, rows}));
    settings.m_bFilePerObject = true;
    Write(ReportKind::ArmedTime);
    const QByteArray ofShop = *platform::ReadFile(path + "/Отчёт о времени охраны, объект 00012_01.xls");
    EXPECT_TRUE(QString::fromUtf8(ofShop).contains("журнал есть только от 06.03.2021 0:00:00"));
}

TEST_F(Reports, SayWhenTheJournalHasOnlyAPartOfThePeriod)
{
    TestClock clock;
    clock.SetWallTime(March(10, 12));
    Add({.time = March(6, 0), .address = kGarage, .quitReason = kQuitAutomatic});
    const QString notice = "журнал есть только\"\t\r\n\"от 06.03.2021 0:00:00";
    settings.m_Period = {true, March(1, 0), March(7, 0)};
    EXPECT_TRUE(Write(ReportKind::Flexible).contains(notice));
    EXPECT_FALSE(Write(ReportKind::Simple).contains(notice)) << "it has a period of its own";
    settings.m_Period = {true, March(7, 0), March(10, 23)};
    EXPECT_FALSE(Write(ReportKind::Flexible).contains(notice)) << "the rest of today is yet to come";

    CSavedLogArray archive;
    archive.SetRecords(JournalElementToRecord(*rows.ItemAt(0, false)));
    const Result<QString> file = FlexReport_Write(ReportKind::Flexible, settings, {state, data, archive});
    ASSERT_TRUE(file) << file.Reason().toStdString();
    EXPECT_TRUE(QString::fromUtf8(*platform::ReadFile(*file)).contains(notice)) << "newer rows are elsewhere";
}

TEST_F(Reports, TellTheStateBeforeAnObjectsFirstRowFromItsMessage)
{
    constexpr quint16 kContactIdType = 100;
    data.m_EventCodes.Put({.key = {401}, .action = 2}, kContactIdType, true);
    data.m_EventCodes.Put({.key = {402}, .action = 3}, kContactIdType, true);
    shop.F_4P2[0x41].action = 2;
    const struct {
        quint16 deviceType;
        CJournalElement at20;
        const char* hours;
    } cases[] = {
        {10, {.code = kMessArmed, .wasArmed = true}, "4.00"},
        {10, {.code = kOperArmed, .wasArmed = true}, "4.00"},
        {kContactIdType, {.code = kMessContactId, .contactId = 401, .wasArmed = true}, "4.00"},
        {kContactIdType, {.code = kMessContactId, .contactId = 1403, .wasArmed = true}, "4.00"},
        {kContactIdType, {.code = kMessContactId, .contactId = 1403}, "0.00"}, // of an earlier version
        {kDeviceType4p2, {.code = kMessCode4p2, .dataWord = 0x41, .wasArmed = true}, "4.00"},
        {10, {.code = kMessDisarmed}, "20.00"},
        {kContactIdType, {.code = kMessContactId, .contactId = 402}, "20.00"},
        {10, {.code = kMessZoneAlarm, .wasArmed = true}, "24.00"},
        {5, {.code = kMessArmed, .user = 32, .wasArmed = true}, "24.00"},
        {10, {.code = kMessMainsLost}, "0.00"},
        {10, {.code = kOperObjectDeleted, .wasArmed = true}, "0.00"},
    };
    settings.m_Period = {true, March(2, 0), March(3, 0)};
    for (const auto& test : cases) {
        shop.DEVICE_TYPE = test.deviceType;
        CJournalElement row = test.at20;
        row.time = March(2, 20);
        row.address = kShop;
        rows.Clear();
        Add({.time = March(2, 0), .address = kGarage});
        Add(row);
        EXPECT_EQ(TotalHours(), test.hours) << "message " << row.code << " of device type " << test.deviceType;
    }
}

TEST_F(Reports, ListAndCountSmsInLocalTime)
{
    const auto restoreZone =
        qScopeGuard([zone = qgetenv("TZ")] { zone.isEmpty() ? qunsetenv("TZ") : qputenv("TZ", zone); });
    qputenv("TZ", "MSK-3");
    s_SendWay way;
    way.m_GUID = QUuid::createUuid();
    way.m_defaultness = e_defaultness_UserSet;
    way.SetCaption("Модем");
    data.m_a_SendWays[way.m_GUID] = way;
    AddSms(1, kShop, 20210304205959999, 1, way.m_GUID);
    AddSms(2, kShop, 20210304210000000, -5, way.m_GUID);
    AddSms(3, kGarage, 20210305100000000, 2, way.m_GUID);
    AddSms(4, {12, 2}, 20210305100000000, 2, way.m_GUID);
    AddSms(5, {14, 1}, 20210305205959500, 7, QUuid::createUuid());

    settings.m_ObjNumbers.SetText("12,14");
    settings.m_Period = {true, March(6, 0).addSecs(-1), March(5, 0)};
    const QString head = "\"Дата\"\t\"Время\"\t\"Номер объекта\"\t\"Текст сообщения\"\t\"Статус\"\t"
                         "\"Способ отправки\"\t\"Ответ устройства\"\t\r\n";
    const QString first = "\"2021.03.05\"\t\"00:00:00\"\t\"12 / 1\"\t\"Пожар\"\t\"Отправлено\"\t"
                          "\"Модем: 89031234567\"\t\"\"\t\r\n";
    EXPECT_EQ(Write(ReportKind::SentSms),
              head + first +
                  "\"2021.03.05\"\t\"23:59:59\"\t\"14 / 1\"\t\"Пожар\"\t\"7\"\t\"---: 89031234567\"\t\"\"\t\r\n");
    settings.m_guidSendWay = way.m_GUID;
    EXPECT_EQ(Write(ReportKind::SentSms), head + first);

    db.Execute("execute block as declare I integer = 0; begin while (I < 40000) do begin I = I + 1; "
               "insert into SMSHTTPSERV (UID, NOMER, RAZDEL, CREATED_DATETIME_UTC) "
               "values (:I + 10, 14, 1, 20210305205900000); end end");
    settings.m_guidSendWay = {};
    settings.m_Period.m_bUse = false;
    EXPECT_EQ(Write(ReportKind::SmsCount), "\"Номер объекта\"\t\"Дата\"\t\"Количество\"\t\r\n"
                                           "\"12 / 1\"\t\"04 мар 23:59 - 05 мар 00:00\"\t\"2\"\t\r\n"
                                           "\"14 / 1\"\t\"05 мар 23:59\"\t\"40001\"\t\r\n");
}

} // namespace
