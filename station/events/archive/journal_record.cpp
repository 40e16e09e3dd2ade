#include "station/events/archive/journal_record.h"

#include "common/bytes/byte_io.h"
#include "common/text/cp1251.h"

namespace {

constexpr int kTimeSize = 7;
constexpr int kAddressOffset = 11;
constexpr quint32 kRegionCharacters = 0x00FFFFFF;
constexpr quint8 kArmedFlag = 0x01;
enum TimeFlag : quint8 { kFromReceiver = 0x01, kNoDeviceTime = 0x02, kOldDeviceTime = 0x04 };

void WriteTime(ByteWriter& out, const QDateTime& moment)
{
    const QDate date = moment.date();
    const QTime time = moment.time();
    if (date.isValid())
        out.U16(date.year()).U8(date.month()).U8(date.day()).U8(time.hour()).U8(time.minute()).U8(time.second());
    else
        out.Fill(kTimeSize);
}

QDateTime ReadTime(ByteReader& in)
{
    const QDate date{in.U16(), in.U8(), in.U8()};
    const QTime time{in.U8(), in.U8(), in.U8()};
    return date.isValid() && time.isValid() ? QDateTime(date, time) : QDateTime();
}

quint8 TimeFlags(const CJournalElement& element)
{
    return (element.fromReceiver ? kFromReceiver : 0) | (element.deviceTimeWasNull ? kNoDeviceTime : 0) |
           (element.deviceTimeWasOld ? kOldDeviceTime : 0);
}

} // namespace

QByteArray JournalElementToRecord(const CJournalElement& element)
{
    ByteWriter out;
    WriteTime(out, element.time);
    out.U16(element.code).U8(element.kind).U8(element.colorIndex);
    out.U16(element.address.NOMER).U8(element.address.RAZDEL);
    out.U8(element.user).U8(element.operatorNumber);
    out.U8(element.oldIsQuited).U8(element.oldAutoQuited);
    WriteTime(out, element.quitTime);
    out.U8(element.channelPri).U16(element.dataWord);
    out.Bytes(ToCp1251(QString(element.levelLetter) + element.levelDigit));
    out.U8(element.newCoding ? kNewCodingMark : 0).U8(element.wasArmed ? kArmedFlag : 0);
    out.U32(element.contactId).Fill(1).U8(element.quitReason);
    out.U8(element.channelPer).U8(element.gsmLevel);
    out.U16(static_cast<quint16>(element.realNumber)).U32(element.region & kRegionCharacters).U32(element.regionGroup);
    out.U8(element.busSubAddress.has_value()).U8(element.busSubAddress.value_or(0)).U16(element.teamNumber);
    out.I64(element.timeUtc).U8(TimeFlags(element)).I64(element.deviceTimeUtc);
    return out.PadTo(kJournalRecordSize).Data();
}

CJournalElement JournalElementFromRecord(const QByteArray& record)
{
    ByteReader in(record);
    CJournalElement element;
    element.time = ReadTime(in);
    element.code = in.U16();
    element.kind = static_cast<char>(in.U8());
    element.colorIndex = in.U8();
    element.address = {in.U16(), in.U8()};
    element.user = in.U8();
    element.operatorNumber = in.U8();
    element.oldIsQuited = in.U8();
    element.oldAutoQuited = in.U8();
    element.quitTime = ReadTime(in);
    element.channelPri = in.U8();
    element.dataWord = in.U16();
    element.SetLevel(FromCp1251(in.Bytes(2)));
    element.newCoding = in.U8() == kNewCodingMark;
    element.wasArmed = in.U8() & kArmedFlag;
    element.contactId = in.U32();
    in.Skip(1);
    element.quitReason = in.U8();
    element.channelPer = in.U8();
    element.gsmLevel = in.U8();
    element.realNumber = in.U16();
    element.region = in.U32() & kRegionCharacters;
    element.regionGroup = in.U32();
    const bool hasSubAddress = in.U8() != 0;
    if (const quint8 subAddress = in.U8(); hasSubAddress)
        element.busSubAddress = subAddress;
    element.teamNumber = in.U16();
    element.timeUtc = in.I64();
    const quint8 timeFlags = in.U8();
    element.fromReceiver = timeFlags & kFromReceiver;
    element.deviceTimeWasNull = timeFlags & kNoDeviceTime;
    element.deviceTimeWasOld = timeFlags & kOldDeviceTime;
    element.deviceTimeUtc = in.I64();

    element.ConvertOldQuitFlags();
    return element;
}

s_ObjAddr JournalRecordAddress(ByteReader& records, int index)
{
    records.Seek(qint64{index} * kJournalRecordSize + kAddressOffset);
    return {records.U16(), records.U8()};
}

quint64 JournalRecordStamp(ByteReader& records, int index)
{
    records.Seek(qint64{index} * kJournalRecordSize);
    quint64 stamp = records.U16();
    for (int field = 2; field < kTimeSize; ++field)
        stamp = stamp << 8 | records.U8();
    return stamp;
}

QByteArray FitJournalRecord(const QByteArray& record)
{
    static const QByteArray empty = JournalElementToRecord({.levelLetter = {}, .levelDigit = {}});
    return record.left(kJournalRecordSize) + empty.mid(record.size());
}
