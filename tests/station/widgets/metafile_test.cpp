#include "common/text/cp1251.h"
#include "platform/storage/files.h"
#include "station/widgets/widget_tools.h"

#include <QTemporaryDir>
#include <QtEndian>

#include <gtest/gtest.h>

// Both drawings are 200 by 100: a red square on the left and a Russian caption beside it. The WMF has a blue bitmap
// in its top right corner.

namespace {

template <class Word>
QByteArray Words(std::initializer_list<qsizetype> values)
{
    QByteArray bytes;
    for (const qsizetype value : values) {
        const Word word = qToLittleEndian(Word(value));
        bytes.append(reinterpret_cast<const char*>(&word), sizeof word);
    }
    return bytes;
}

QByteArray Wmf(const QString& caption = "Вход<&")
{
    const auto record = [](int function, const QByteArray& data) {
        return Words<quint32>({3 + data.size() / 2}) + Words<quint16>({function}) + data;
    };
    const auto words = Words<quint16>;
    const QByteArray text = ToCp1251(caption).leftJustified((caption.size() + 1) / 2 * 2, '\0');
    const QByteArray bluePixel = Words<quint32>({40, 1, 1, 0x180001, 0, 0, 0, 0, 0, 0, 0xFF});
    const QByteArray records =
        record(0x103, words({8})) + record(0x20B, words({0, 0})) + record(0x20C, words({100, 200})) +
        record(0x2FC, words({0, 0xFF, 0, 0})) + record(0x12D, words({0})) + record(0x41B, words({100, 100, 0, 0})) +
        record(0x2FB, words({-20, 0, 0, 0, 400, 0, 0xCC00, 0, 0}) + QByteArray("Arial").leftJustified(32, '\0')) +
        record(0x12D, words({1})) + record(0x521, words({caption.size()}) + text + words({40, 110})) +
        record(0xF43, words({0x20, 0xCC, 0, 1, 1, 0, 0, 20, 20, 0, 180}) + bluePixel) + record(0, {});
    return words({0xCDD7, 0x9AC6, 0, 0, 0, 200, 100, 96, 0, 0, 0x57DD}) +
           words({1, 9, 0x300, 9 + records.size() / 2, 0, 2, 40 + text.size() / 2, 0, 0}) + records;
}

QByteArray Emf()
{
    const auto words = Words<quint32>;
    const auto record = [&](int type, const QByteArray& data) { return words({type, 8 + data.size()}) + data; };
    const QByteArray font = words({2, -20, 0, 0, 0, 400, 0, 0}) + Words<quint16>({'A', 'r', 'i', 'a', 'l'});
    const QByteArray caption = words({0, 0, -1, -1, 1, 0, 0, 110, 40, 4, 76, 0, 0, 0, -1, -1, 84}) +
                               Words<quint16>({u'В', u'х', u'о', u'д'}) + words({11, 11, 11, 11});
    const QByteArray records = record(39, words({1, 0, 0xFF, 0})) + record(37, words({1})) +
                               record(43, words({0, 0, 100, 100})) + record(82, font.leftJustified(96, '\0')) +
                               record(37, words({2})) + record(84, caption) + record(14, words({0, 16, 20}));
    return record(1, words({0, 0, 200, 100, 0, 0,    5292, 2646, 0x464D4520, 0x10000, 88 + records.size(),
                            8, 3, 0,   0,   0, 1920, 1080, 508,  286})) +
           records;
}

TEST(Metafile, IsDrawnWithItsCaptionsAndADamagedOneIsRefused)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("N00012_R01_#00");
    for (const QByteArray& drawing : {Wmf(), Emf()}) {
        SCOPED_TRACE(drawing.left(4).toHex().toStdString());
        ASSERT_TRUE(platform::ReplaceFile(path, drawing));
        const auto picture = LoadPictureFromFile(path);
        ASSERT_TRUE(picture);
        ASSERT_EQ(picture->size(), QSize(200, 100));
        EXPECT_EQ(picture->pixelColor(50, 50), Qt::red);
        EXPECT_EQ(picture->pixelColor(150, 90), Qt::white);
        EXPECT_EQ(picture->pixelColor(190, 10), drawing == Wmf() ? Qt::blue : Qt::white);
        const QImage firstLetters = picture->copy(108, 35, 30, 30);
        EXPECT_NE(firstLetters, picture->copy(108, 70, 30, 30));

        ASSERT_TRUE(platform::ReplaceFile(path, drawing.left(45)));
        EXPECT_FALSE(LoadPictureFromFile(path));
    }
}

TEST(Metafile, APictureCannotBringInTheFilesThatItNames)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("N00012_R01_#00");
    QImage secret(8, 8, QImage::Format_RGB32);
    secret.fill(Qt::green);
    ASSERT_TRUE(secret.save(folder.filePath("secret.png")));
    const QString image = "<image width='200' height='100' xmlns:xlink='http://www.w3.org/1999/xlink' xlink:href='" +
                          folder.filePath("secret.png") + "'/>";

    ASSERT_TRUE(platform::ReplaceFile(path, "<svg width='200' height='100'>" + image.toUtf8() + "</svg>"));
    EXPECT_FALSE(LoadPictureFromFile(path));

    ASSERT_TRUE(platform::ReplaceFile(path, Wmf("</text>\n" + image + "<text >")));
    const auto picture = LoadPictureFromFile(path);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->pixelColor(5, 50), Qt::red); // The long caption has made the square narrow.
}

} // namespace
