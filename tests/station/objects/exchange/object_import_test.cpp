#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/maintenance.h"
#include "station/objects/exchange/object_export.h"
#include "station/objects/exchange/object_import.h"
#include "station/objects/storage/send_ways_storage.h"
#include "tests/station/objects/sample_object.h"
#include "tests/support/objects/test_station.h"
#include "tests/support/temp_installation.h"

namespace {

using testing::HasSubstr;
using testing::Not;

bool Import(TestStation& station, const QByteArray& content)
{
    qputenv("ZORVAN_OPENER", "true");
    const auto chooseFile = [&content](const QString& offered) {
        EXPECT_TRUE(platform::ReplaceFile(offered, content));
        return offered;
    };
    return CZorvanNView_MakeImport_new_FrJson(station.data, station.state, station.ui,
                                              {chooseFile, [&station](Progress&) { station.Reload(); }});
}

QByteArray Export(const TestStation& station)
{
    const QString path = platform::InstallationPath("export.obj_json");
    EXPECT_TRUE(ExportObjectsToFile(station.data, {}, path));
    return *platform::ReadFile(path);
}

TEST(ObjectImportTest, ExportOfTheImportedObjectsEqualsTheFile)
{
    TestStation source;
    ObjectConfig object = SampleObject(source.data.m_a_SendWays);
    object.WORKSTATION = 7;
    source.AddObject({20, 1}, object);
    source.AddObject(kControlPanelAddr, object);
    object.JOINED_OBJECTZ = "20";
    source.AddObject({12, 1}, object, kSampleIntervals);
    const QByteArray file = Export(source);

    const TempInstallation otherComputer;
    TestStation target;
    ASSERT_TRUE(m_a_SendWays_SaveToBase(target.db, source.data.m_a_SendWays));
    ASSERT_TRUE(Objects_TouchOrDeleteInBase(target.db, kControlPanelAddr));
    target.Reload();
    target.state.m_workstations.GetOrInsert(2)->enabledToConnect = true;

    ASSERT_TRUE(Import(target, file));
    EXPECT_EQ(Export(target), file);
    ASSERT_TRUE(Import(target, FromCp1251(file).toUtf8())) << "as some editors save it";
    EXPECT_EQ(Export(target), file);
    EXPECT_EQ(target.Object({20, 1})->m_ParentObject, (s_ObjAddr{12, 1}));
    EXPECT_EQ(target.data.m_Objects.m_a_ObjTimers_GetRawPtr({12, 1})->Intervals(), kSampleIntervals);
    EXPECT_EQ(*platform::ReadFile(ImportReportPath()), "");
    EXPECT_TRUE(target.ui.WasTold("Группа 7 не назначена ни одной рабочей станции: её объекты (3) показывает сервер."));
    EXPECT_FALSE(target.state.m_msgKindHold.GetByLetter(kMessKindDevice));
}

TEST(ObjectImportTest, AsksBeforeOtherCustomersTakeTheNumbersOfItsOwn)
{
    TestStation server;
    ObjectConfig own;
    own.NAME = "Аптека";
    own.ADDRESS = "ул. Ленина, 12";
    server.AddObject({12, 1}, own);

    server.ui.WillAnswer(Answer::No);
    EXPECT_FALSE(Import(server, R"([{"N": 12, "P": 1, "CutName": "Школа", "Address": "ул. Мира, 3"},)"
                                R"({"N": 13, "P": 1}])"));
    EXPECT_TRUE(server.ui.questions.back().text.contains("\n\n12 / 1 Аптека → Школа\n\n"));
    EXPECT_FALSE(server.Object({13, 1}));

    // The name was corrected after the export.
    EXPECT_TRUE(Import(server, R"([{"N": 12, "P": 1, "CutName": "Атпека", "Address": "ул. Ленина, 12"}])"));
    EXPECT_EQ(server.ui.questions.size(), 1);

    server.ui.WillAnswer(Answer::No);
    EXPECT_FALSE(Import(server, R"([{"N": 12, "P": 1, "CutName": "Атпека", "Address": "ул. Мира, 3"}])"));
    EXPECT_TRUE(server.ui.questions.back().text.contains("12 / 1 ул. Ленина, 12 → ул. Мира, 3"));
}

TEST(ObjectImportTest, RefusedObjectKeepsItsRowsAndIsReported)
{
    TestStation server;
    const ObjectConfig old = server.AddObject({12, 1}, SampleObject(server.data.m_a_SendWays)).Config();
    server.AddObject({13, 1}, {}, kSampleIntervals);
    server.AddObject({14, 1});
    const QByteArray tooLong = R"(, "P": 1, "CutName": ")" + QByteArray(101, 'x') + R"("},)";

    server.ui.WillAnswer(Answer::Yes);
    ASSERT_TRUE(Import(
        server,
        R"([{"N": 12)" + tooLong + R"({"N": 30)" + tooLong +
            R"({"N": 13, "P": 1, "DevType": 10, "CutName": "new"}, {"N": 14, "P": 1, "bIdDeleted": 1}, {"N": 0}, 7,)"
            R"({"N": 15, "P": 1, "DevType": 105}])"));
    EXPECT_EQ(TestStation(server, 2).Object({12, 1})->Config(), old);
    EXPECT_EQ(server.Object({13, 1})->NAME, "new");
    EXPECT_EQ(server.data.m_Objects.m_a_ObjTimers_GetRawPtr({13, 1})->Intervals(), kSampleIntervals);

    const std::string report = QString::fromUtf8(*platform::ReadFile(ImportReportPath())).toStdString();
    EXPECT_THAT(report, HasSubstr("объект 12 / 1 \tошибка\r\nобъект 30 / 1 \tошибка\r\n"));
    EXPECT_THAT(report, HasSubstr("объект 14 / 1 \tоставлен без изменения\r\n"));
    EXPECT_THAT(report, HasSubstr("объект 15 / 1 \tтип 105\r\n"));
    EXPECT_THAT(report, Not(HasSubstr("13 / 1")));
}

TEST(ObjectImportTest, StopOrABadFileImportsNothing)
{
    TestStation server;
    const QByteArray file = R"([{"N": 1, "P": 1}, {"N": 2, "P": 1}, {"N": 3, "P": 1}])";
    server.ui.stopAtPercent = 100;
    EXPECT_FALSE(Import(server, file));

    for (const auto& [content, complaint] : {std::pair{QByteArray(), "Не удалось открыть файл"},
                                             {file.chopped(1), "(1)\r\n\r\n* Line 1"},
                                             {QByteArray(5000, '['), "из файла (2)"}}) {
        EXPECT_FALSE(Import(server, content));
        EXPECT_TRUE(server.ui.WasTold(complaint)) << complaint;
    }

    TestStation client(server, 2);
    EXPECT_FALSE(Import(client, file));
    EXPECT_TRUE(client.ui.WasTold("только на сервере"));
    EXPECT_EQ(server.db.QueryInt("select count(*) from OBJECTS where NOMER < 4"), 0);
}

TEST(ObjectImportTest, ReachesAClientAfterAnEditFromAFastClock)
{
    TestStation server;
    server.AddObject({12, 1});
    server.AddObject({13, 1});
    const QByteArray file = Export(server);
    ASSERT_TRUE(Objects_TouchOrDeleteInBase(server.db, {13, 1}));
    // The server has not polled since, and the import overwrites this very row.
    server.db.Execute("update OBJECTS set NAME = 'Склад', LASTCHANGETIME_UTC = 29990101000000000 where NOMER = 12");
    TestStation client(server, 2);

    ASSERT_TRUE(Import(server, file));
    ASSERT_TRUE(DB_InitTables_TouchAll(server.db));
    client.Reload();
    EXPECT_TRUE(client.Object({13, 1}));
    EXPECT_EQ(client.Object({12, 1})->NAME, "");
}

TEST(ObjectImportTest, TheFireMonitoringServiceLearnsOfWhatTheImportChanged)
{
    constexpr TimeKey kLastSent = 29990101000000000;
    ObjectConfig monitored;
    monitored.m_bFireMonAbsent = false;
    monitored.FIREMON_ISON = true;
    monitored.FIREMON_LASTSENT_SERV_UTC = kLastSent;
    TestStation server;
    server.AddObject({12, 1}, monitored);
    server.AddObject({13, 1}, monitored);

    ASSERT_TRUE(Import(server, R"([{"N": 12, "P": 1, "FIREMON": {"on": 1}}, {"N": 13, "P": 1}, {"N": 14, "P": 1}])"));
    const auto changed = [&](int number) {
        return server.db.QueryInt("select FIREMON_LASTSENT_SERV_UTC from OBJECTS where NOMER=?", {number}) > kLastSent;
    };
    EXPECT_TRUE(changed(12));
    EXPECT_TRUE(changed(13)) << "it is monitored no longer";
    EXPECT_FALSE(changed(14));
}

} // namespace
