#include "station/network/system_time.h"

#include "common/byte_io.h"

#include <QDateTime>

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
