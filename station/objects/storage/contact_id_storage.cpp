#include "station/objects/storage/contact_id_storage.h"

#include "platform/storage/files.h"
#include "station/core/json.h"
#include "station/core/time_key.h"
#include "station/core/xml/xml_document.h"
#include "station/database/connection.h"
#include "station/objects/reference_data.h"

namespace {

constexpr qint64 kLargestFile = 16 * 1024 * 1024;

enum class RowState { Present = 0, Deleted = 1 };

/// One edit may write both tables.
TimeKey ChangeTime(Database& db)
{
    return std::max(NextChangeTimeInBase(db, WatchedTable::EventCodes),
                    NextChangeTimeInBase(db, WatchedTable::UserDevices));
}

void WriteSignalRow(Database& db, quint16 deviceType, const s_EventCodeEntry& signal, RowState state, TimeKey changed)
{
    const quint16 key = signal.key.GetValue();
    db.Execute("delete from POINTID_ALT where TAG_PID_CODE=? and DEVTYPE=?", {key, deviceType});
    db.Execute(
        "insert into POINTID_ALT (DELETED_MARK, LASTCHANGETIME_UTC, TAG_PID_CODE, DEVTYPE, NEEDQUIT, COLOR_INDX, "
        "SOUND_ON, ACTION_PID, TEXT_1_2) values (?,?,?,?,?,?,?,?,?)",
        {state, changed, key, deviceType, signal.needQuit, signal.colorIndex, signal.soundOn, signal.action,
         SqlCut(signal.text, s_EventCodeEntry::kTextLength)});
}

void WriteTypeRow(Database& db, const s_DeviceTypeItem& device, RowState state, TimeKey changed)
{
    db.Execute("delete from DEVICESOFUSER where DEVICE_TYPE=?", {device.DEVICE_TYPE});
    db.Execute("insert into DEVICESOFUSER (DELETED_MARK, LASTCHANGETIME_UTC, DEVICE_TYPE, DEVICE_DESC, ZONES_NUM, "
               "DEV_BZ_MASK, DEV_ALW_EZ_MASK, DEV_ALW_SZ_MASK, DEV_ALW_FZ_MASK, DEV_ALW_ABZ_MASK, DEV_ALW_UZ_MASK, "
               "DEVICE_SUB_TYPE, DEVICE_ORDER_ZB, M_DECR_ZONE_NUM) values (?,?,?,?,?,?,?,?,?,?,?,?,?,?)",
               {state, changed, device.DEVICE_TYPE, SqlCut(device.DEVICE_DESC, s_DeviceTypeItem::kNameLength),
                device.ZONES_NUM, SqlMask(device.DEV_BZ_MASK), SqlMask(device.DEV_ALW_EZ_MASK),
                SqlMask(device.DEV_ALW_SZ_MASK), SqlMask(device.DEV_ALW_FZ_MASK), SqlMask(device.DEV_ALW_ABZ_MASK),
                SqlMask(device.DEV_ALW_UZ_MASK), device.DEVICE_SUB_TYPE, device.DEVICE_ORDER_ZB,
                device.M_DECR_ZONE_NUM});
}

std::optional<DeviceTypeFile> DeviceFromJson(const QByteArray& bytes)
{
    const auto json = ReadJson(bytes);
    return json && json->isObject() && json->isMember("signals") ? DevTypes_ReadFromJson(*json) : std::nullopt;
}

std::optional<DeviceTypeFile> DeviceFromXmlFile(const QString& path)
{
    CXmlDocument xml;
    // A file that was cut short would give a type with some of its signals missing.
    if (!xml.LoadFromFile(path) || !xml.FindNextElement("doc") || !xml.EnterChildLevel())
        return std::nullopt;
    return DevTypes_ReadFromXml(xml);
}

} // namespace

Status SaveContactIdSignal(Database& db, ReferenceData& data, quint16 deviceType, const s_EventCodeEntry& signal)
{
    const Status saved =
        TryTransaction(db, [&] { WriteSignalRow(db, deviceType, signal, RowState::Present, ChangeTime(db)); });
    if (saved)
        data.m_EventCodes.Put(signal, deviceType, true);
    return saved;
}

Status DeleteContactIdSignal(Database& db, ReferenceData& data, quint16 deviceType, const s_EventCodeEntry& signal)
{
    const Status deleted =
        TryTransaction(db, [&] { WriteSignalRow(db, deviceType, signal, RowState::Deleted, ChangeTime(db)); });
    if (deleted)
        data.m_EventCodes.EraseByKey(deviceType, signal.key);
    return deleted;
}

Status AddUserDeviceType(Database& db, ReferenceData& data, const DeviceTypeFile& type)
{
    const quint16 number = type.device.DEVICE_TYPE;
    const Status added = TryTransaction(db, [&] {
        const TimeKey now = ChangeTime(db);
        WriteTypeRow(db, type.device, RowState::Present, now);
        for (const auto& [key, signal] : type.codes)
            WriteSignalRow(db, number, signal, RowState::Present, now);
    });
    if (added) {
        s_DeviceTypeItem device = type.device;
        DevType_ApplyRangeDefaults(device);
        data.m_DevTypes.DevTypes_Put(device);
        data.m_EventCodes.SetTable(number, type.codes);
    }
    return added;
}

Status SaveUserDeviceTypeProperties(Database& db, ReferenceData& data, const s_DeviceTypeItem& device)
{
    int rows = 0;
    const Status saved = TryTransaction(db, [&] {
        rows = db.Execute("update DEVICESOFUSER set LASTCHANGETIME_UTC=?, M_DECR_ZONE_NUM=? "
                          "where DEVICE_TYPE=? and DELETED_MARK=0",
                          {ChangeTime(db), device.M_DECR_ZONE_NUM, device.DEVICE_TYPE});
    });
    if (!saved)
        return saved;
    if (rows == 0)
        return Failure{"Тип прибора не найден"};
    data.m_DevTypes.DevTypes_Put(device);
    return {};
}

Status CheckDeviceTypeIsUnused(const ReferenceData& data, quint16 deviceType)
{
    constexpr int kMostNamed = 20;
    QStringList users;
    for (const s_ObjAddr address : data.m_Objects.m_a_ConditionsNP_GetSortedNPs_notfast()) {
        if (data.m_Objects.m_a_ConditionsNP_GetRawPtr(address)->DEVICE_TYPE == deviceType)
            users << GetDisplayText(address, data.m_Objects);
    }
    if (users.isEmpty())
        return {};
    return Failure{QString("Этот тип прибора нельзя удалять: он выбран в карточках объектов (%1)\n%2%3")
                       .arg(users.size())
                       .arg(users.mid(0, kMostNamed).join(", "), users.size() > kMostNamed ? ", ..." : "")};
}

Status DeleteUserDeviceType(Database& db, ReferenceData& data, quint16 deviceType)
{
    if (const Status unused = CheckDeviceTypeIsUnused(data, deviceType); !unused)
        return unused;
    const Status deleted = TryTransaction(db, [&] {
        const TimeKey now = ChangeTime(db);
        // One row without a code stands for all of the type's signals.
        db.Execute("delete from POINTID_ALT where DEVTYPE=?", {deviceType});
        db.Execute("insert into POINTID_ALT (DELETED_MARK, LASTCHANGETIME_UTC, DEVTYPE) values (?,?,?)",
                   {RowState::Deleted, now, deviceType});
        WriteTypeRow(db, {.DEVICE_TYPE = deviceType}, RowState::Deleted, now);
    });
    if (deleted) {
        data.m_DevTypes.DevTypes_Erase(deviceType);
        data.m_EventCodes.SetTable(deviceType, {});
    }
    return deleted;
}

Status WriteDeviceTypeFile(const QString& path, const s_DeviceTypeItem& device, const CEventCodeDict& dictionary)
{
    return platform::ReplaceFile(path, WriteJson(DevTypeRec_ToJson(device, dictionary)));
}

Result<DeviceTypeFile> ReadDeviceTypeFile(const QString& path, DeviceFileFormat format)
{
    const auto bytes = platform::ReadFile(path, kLargestFile);
    if (!bytes)
        return Failure{"Не удалось открыть файл\n" + bytes.Reason()};
    const auto type = format == DeviceFileFormat::Json ? DeviceFromJson(*bytes) : DeviceFromXmlFile(path);
    if (!type)
        return Failure{"Ошибка в формате файла!"};
    return *type;
}
