#include "common/bytes/byte_io.h"
#include "station/core/pictures/lz_chain.h"
#include "station/widgets/widget_tools.h"
#include "tests/fuzz/fuzz_target.h"

#include <QBuffer>
#include <QImage>

namespace {

enum class Way { Container, Image, Count };

constexpr qint64 kMaxLength = 1 << 20;

/// Adds the signature and the length that a container begins with.
QByteArray Container(const QByteArray& rest)
{
    return ByteWriter().Bytes("lz\x10\x01").U32(8 + rest.size()).Bytes(rest).Data();
}

} // namespace

QByteArrayList Seeds()
{
    // One block of three nodes that unpacks to five zeros, whose check value is 0.
    ByteWriter container;
    container.U32(5).U8(3).U16(0).PadTo(24).U8(0).U16(2).U8(0).U16(1).U8(0).U16(2).U16(2).U16(2).U16(0);
    QByteArrayList seeds{Seed(Way::Container, container.Data())};

    // Qt's decoders give no coverage to follow. With one side long already, a single change claims a huge picture.
    for (const QSize size : {QSize(8, 8), QSize(20000, 1)}) {
        QImage picture(size, QImage::Format_Mono);
        picture.fill(0);
        for (const char* format : {"BMP", "PNG", "JPEG", "ICO", "XPM", "PPM"}) {
            QBuffer file;
            Require(picture.save(&file, format));
            seeds << Seed(Way::Image, file.data());
        }
    }
    return seeds;
}

void Fuzz(const QByteArray& input)
{
    const auto [way, bytes] = Choice<Way>(input);
    if (way == Way::Image) {
        LoadPictureFromFile(FileWith(bytes));
        return;
    }
    const auto content = s_LzChainUnpacker::Unpack(Container(bytes), kMaxLength);
    Require(!content || content->size() <= kMaxLength);
}
