#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/console/reports/picture_window.h"
#include "station/core/object_pictures.h"
#include "station/objects/objects_list.h"
#include "station/objects/reference_data.h"
#include "tests/support/widgets/widget_driver.h"

#include <QBuffer>
#include <QFile>
#include <QTest>

#include <gtest/gtest.h>

namespace {

constexpr s_ObjAddr kShop{12, 3};

QByteArray RedJpeg(QSize size)
{
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QBuffer buffer;
    EXPECT_TRUE(picture.save(&buffer, "JPEG"));
    return buffer.data();
}

class PictureWindow : public testing::Test {
protected:
    PictureWindow()
    {
        data.m_Objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(kShop)->NAME = "Магазин";
        window.resize(400, 300);
        ShowWindow(window);
    }

    QRect RedArea()
    {
        const QImage shot = window.grab().toImage();
        QRect area;
        for (int y = 0; y < shot.height(); ++y) {
            for (int x = 0; x < shot.width(); ++x) {
                if (qRed(shot.pixel(x, y)) > 200 && qGreen(shot.pixel(x, y)) < 50)
                    area |= QRect(x, y, 1, 1);
            }
        }
        return area;
    }

    ReferenceData data;
    std::function<Status()> download = [] { return Status(); };
    CShowPictureDialog window{nullptr, data.m_Objects, [this](s_ObjAddr, int) { return download(); }};
};

TEST_F(PictureWindow, ShrinksButNeverEnlargesAndCentres)
{
    const std::pair<QSize, QRect> cases[] = {
        {{1600, 400}, {0, 100, 400, 100}}, {{300, 900}, {150, 0, 100, 300}}, {{100, 50}, {150, 125, 100, 50}}};
    for (const auto& [size, shown] : cases) {
        ASSERT_TRUE(SaveObjectPictureFile(kShop, 0, RedJpeg(size)));
        window.ShowPicture(kShop);
        EXPECT_EQ(RedArea(), shown);
    }
    EXPECT_EQ(window.windowTitle(), "[для выхода - ESC]   Схема объекта 12 / 3 #0 (Магазин)");
    window.resize(50, 300);
    EXPECT_EQ(RedArea(), QRect(0, 137, 50, 25));

    QTest::mouseDClick(&window, Qt::RightButton);
    EXPECT_FALSE(window.isVisible());
}

TEST_F(PictureWindow, ShrinksThinLinesOfABlackAndWhitePlanToGrey)
{
    ASSERT_TRUE(SaveObjectPictureFile(kShop, 0, "P4\n800 620\n" + QByteArray(800 / 8 * 620, 0x55)));
    window.ShowPicture(kShop);
    EXPECT_NEAR(qGray(window.grab().toImage().pixel(200, 150)), 128, 20);
}

TEST_F(PictureWindow, ShowsWhatWasDownloadedAndNeverAnEarlierPictureInPlaceOfAMissingOne)
{
    const auto showDownloaded = [&] {
        download = [] { return SaveObjectPictureFile(kShop, 0, RedJpeg({10, 10})); };
        window.ShowPicture(kShop);
        EXPECT_FALSE(RedArea().isEmpty());
    };
    showDownloaded();
    download = [] { return Failure{"нет связи"}; };
    window.ShowPicture(kShop);
    EXPECT_TRUE(RedArea().isEmpty());
    EXPECT_EQ(window.windowTitle(), "[для выхода - ESC]   Не удалось скачать файл с сервера");

    showDownloaded();
    window.ShowPicture({13, 1});
    EXPECT_TRUE(RedArea().isEmpty());

    showDownloaded();
    ASSERT_TRUE(SaveObjectPictureFile(kShop, 0, "not a picture"));
    window.ShowPicture(kShop, 0, false);
    EXPECT_TRUE(RedArea().isEmpty());
    EXPECT_TRUE(window.windowTitle().endsWith("(Магазин)"));
}

TEST_F(PictureWindow, TakesTheScratchFileAwayAndNoOtherPicture)
{
    const QString scratch = platform::InstallationPath("PICT/Nxxxxx_Rxx_#xx");
    ASSERT_TRUE(SaveObjectPictureFile(kShop, 0, "plan") && platform::ReplaceFile(scratch, "plan"));
    {
        const CShowPictureDialog another(nullptr, data.m_Objects, {});
        EXPECT_FALSE(QFile::exists(scratch));
        ASSERT_TRUE(platform::ReplaceFile(scratch, "plan"));
    }
    EXPECT_FALSE(QFile::exists(scratch));
    EXPECT_TRUE(QFile::exists(ObjectPicturePath(kShop, 0)));
}

} // namespace
