#include "station/network/system_time.h"

#include "common/bytes/byte_io.h"

#include <array>

QByteArray SystemTimeImage(const QDateTime& moment)
{
    const QDate date = moment.date();
    const QTime time = moment.time();
    ByteWriter image;
    for (const int field : {date.year(), date.month(), date.dayOfWeek() % Qt::Sunday, date.day(), time.hour(),
                            time.minute(), time.second(), time.msec()})
        image.U16(quint16(field));
    return image.Data();
}

std::optional<QDateTime> SystemTimeFromImage(const QByteArray& image)
{
    ByteReader in(image);
    std::array<int, kSystemTimeSize / 2> fields{};
    for (int& field : fields)
        field = in.U16();
    const auto [year, month, weekday, day, hour, minute, second, millisecond] = fields;
    const QDate date(year, month, day);
    const QTime time(hour, minute, second, millisecond);
    if (image.size() != kSystemTimeSize || !date.isValid() || !time.isValid())
        return std::nullopt;
    return QDateTime(date, time);
}
