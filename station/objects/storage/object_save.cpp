#include "station/objects/storage/object_save.h"

#include "station/core/operator_interface.h"
#include "station/core/pictures/picture_store.h"
#include "station/core/text/number_lists.h"
#include "station/database/maintenance.h"
#include "station/database/station_state.h"
#include "station/objects/lamps/lamp_positions.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/object_rows.h"

namespace {

using enum ObjectEditOperation;

constexpr auto kCancelledText = "Не удалось обновить объект, изменения отменены.";
constexpr auto kGoneText = "Объект тем временем удалён или получил другой номер. Изменения не сохранены.";

Notice FailureNotice(const QString& text, int number)
{
    return {text, QString("Ошибка %1").arg(number), Severity::Error};
}

/// A renumbered object shares its change time with the deletion markers of its earlier numbers. They follow it through
/// further edits, for the workstations that have not polled in between.
void StampEarlierNumbers(Database& db, s_ObjAddr address, TimeKey changeTime)
{
    const TimeKey previous = db.QueryInt("select max(LASTCHANGETIME_UTC) from OBJECTS where NOMER = ? and RAZDEL = ?",
                                         {address.NOMER, address.RAZDEL});
    // An edit of all objects gives one time to rows that have nothing to do with each other.
    if (db.QueryInt("select count(*) from OBJECTS where LASTCHANGETIME_UTC = ? and DELETED_MARK = 0", {previous}) == 1)
        db.Execute("update OBJECTS set LASTCHANGETIME_UTC = ? where LASTCHANGETIME_UTC = ?", {changeTime, previous});
}

/// Whether another workstation has deleted or renumbered the object, even if it has given the address to another since.
/// From here on it cannot.
bool IsGone(Database& db, const s_ObjEditRequest& request)
{
    const auto row =
        db.QueryRow("select DELETED_MARK, NAME, ADDRESS from OBJECTS where NOMER = ? and RAZDEL = ? with lock",
                    {request.m_OldAddr.NOMER, request.m_OldAddr.RAZDEL});
    return row && (row->Bool(0) || !request.m_OldNames.AreOf(row->Text(1), row->Text(2)));
}

/// Whether the address is free, also of objects that this workstation has not loaded yet. From here on no other
/// workstation can take it, because the table admits one row for each address.
bool ClaimAddress(Database& db, s_ObjAddr address)
{
    db.Execute("update or insert into OBJZ_DATA (NOMER, RAZDEL) values (?, ?) matching (NOMER, RAZDEL)",
               {address.NOMER, address.RAZDEL});
    return !db.QueryRow("select 1 from OBJECTS where NOMER = ? and RAZDEL = ? and DELETED_MARK = 0",
                        {address.NOMER, address.RAZDEL});
}

/// One request on its way into the database and the objects list.
class ObjectSave {
public:
    ObjectSave(ReferenceData& data, StationState& state, const s_ObjEditRequest& request);

    /// What to tell the operator when the database has refused; nothing has changed then.
    std::optional<Notice> Store();
    void ApplyToList();

private:
    Status RenumberInBase();
    void UpdateParent();

    ReferenceData& m_data;
    StationState& m_state;
    CZV3ObjectsList& m_objects;
    const s_ObjEditRequest& m_request;
    ObjectConfig m_config;
    std::optional<quint16> m_lampPosition;
    s_ObjAddr m_parent;
    std::optional<QString> m_joinedToParent; ///< The parent's JOINED_OBJECTZ, when it has changed.
};

ObjectSave::ObjectSave(ReferenceData& data, StationState& state, const s_ObjEditRequest& request)
    : m_data(data), m_state(state), m_objects(data.m_Objects), m_request(request), m_config(request.m_Object.Config())
{
    const CObjectCondition* live = m_objects.m_a_ConditionsNP_GetRawPtr(request.m_OldAddr);
    if (!live || request.m_Operation == Add)
        return;
    m_lampPosition = live->LAMPOS;
    m_parent = live->m_ParentObject;
    if (request.m_Operation == Change && !m_parent.IsNull())
        m_config.JOINED_OBJECTZ.clear();
}

Status ObjectSave::RenumberInBase()
{
    Database& db = m_state.m_db;
    return Objects_RenumberInBase(db, m_request.m_OldAddr, m_request.m_Addr, [&](TimeKey changeTime) {
        if (m_lampPosition) {
            CNewLampDialog_SaveObjectLAMPOS_to_base__notrans_THROWS(db, changeTime, m_request.m_Addr,
                                                                    m_state.Workstation(), *m_lampPosition, true);
        }
    });
}

/// The parent names its joined objects by number, and only those of partition 1. A number that stayed behind would join
/// whoever gets it next.
void ObjectSave::UpdateParent()
{
    const CObjectCondition* parent = m_objects.m_a_ConditionsNP_GetRawPtr(m_parent);
    if (!parent || m_request.m_Addr.RAZDEL != 1)
        return;
    std::vector<quint32> numbers = ParseJoinedObjects(parent->JOINED_OBJECTZ);
    const quint32 oldNumber = m_request.m_OldAddr.NOMER;
    if (m_request.m_Operation == Delete)
        std::erase(numbers, oldNumber);
    else
        std::ranges::replace(numbers, oldNumber, quint32{m_request.m_Addr.NOMER});
    m_joinedToParent = FormatArrayAsNumberList(numbers, false);

    Database& db = m_state.m_db;
    db.Execute("update OBJZ_DATA set JOINED_OBJECTZ = ? where NOMER = ? and RAZDEL = ?",
               {*m_joinedToParent, m_parent.NOMER, m_parent.RAZDEL});
    // A time of its own, or the other workstations could not tell which of the two was renumbered.
    const TimeKey changeTime = NextChangeTimeInBase(db, WatchedTable::Objects);
    StampEarlierNumbers(db, m_parent, changeTime);
    db.Execute("update OBJECTS set LASTCHANGETIME_UTC = ? where NOMER = ? and RAZDEL = ?",
               {changeTime, m_parent.NOMER, m_parent.RAZDEL});
}

std::optional<Notice> ObjectSave::Store()
{
    Database& db = m_state.m_db;
    const ObjectEditOperation operation = m_request.m_Operation;
    try {
        Transaction transaction(db);
        if (operation != Add && IsGone(db, m_request))
            return Notice{.text = kGoneText, .severity = Severity::Error};
        if ((operation == Add || operation == Renumber) && !ClaimAddress(db, m_request.m_Addr))
            return Notice{.text = AddressTakenText(m_objects, m_request.m_Addr), .severity = Severity::Error};
        const TimeKey changeTime = NextChangeTimeInBase(db, WatchedTable::Objects);
        if (!m_config.m_bFireMonAbsent)
            m_config.FIREMON_LASTSENT_SERV_UTC = FireMonitoringChangeTime(db, GetUtcNowTimeKey());
        if (operation == Change || operation == Renumber)
            StampEarlierNumbers(db, m_request.m_OldAddr, changeTime);
        if ((operation == Add || operation == Delete) && !Objects_TouchOrDeleteInBase(db, m_request.m_Addr))
            return FailureNotice(kCancelledText, 2430);
        if (operation == Renumber && !RenumberInBase())
            return FailureNotice(kCancelledText, 2630);

        if (operation == Delete || operation == Renumber) {
            // The other workstations know a renumbering by the marker and the moved row having the same time.
            db.Execute("update OBJECTS set LASTCHANGETIME_UTC = ? where NOMER = ? and RAZDEL = ?",
                       {changeTime, m_request.m_OldAddr.NOMER, m_request.m_OldAddr.RAZDEL});
        }
        if (operation != Delete)
            WriteObjectToBase(db, m_request.m_Addr, m_config, m_request.m_Timers, changeTime);
        if (operation == Renumber || operation == Delete)
            UpdateParent();
        transaction.Commit();
        return std::nullopt;
    } catch (const DatabaseError& error) {
        qWarning("An object was not saved: %s", error.what());
        return FailureNotice("Не удалось обновить объект.", 2641);
    }
}

void ObjectSave::ApplyToList()
{
    const s_ObjAddr address = m_request.m_Addr;
    const ObjectEditOperation operation = m_request.m_Operation;
    if (m_joinedToParent)
        m_objects.m_a_ConditionsNP_GetRawPtr(m_parent)->JOINED_OBJECTZ = *m_joinedToParent;
    if (operation == Delete) {
        if (CObjectCondition* object = m_objects.m_a_ConditionsNP_GetRawPtr(address))
            static_cast<s_ObjLampState&>(*object) = {};
        return;
    }

    const bool isNewAddress = operation == Add || address != m_request.m_OldAddr;
    CObjectCondition& object = *m_objects.m_a_ConditionsNP_EnsureObjectToBeInArrays(address, isNewAddress);
    object.Config() = m_config;
    m_objects.m_a_ObjTimers_GetRawPtr(address)->SetIntervals(m_request.m_Timers, !isNewAddress);
    if (operation == Renumber)
        m_objects.Renumber(m_request.m_OldAddr, address);
    m_objects.ResolveJoinedObjects();

    // Should this fail, the next reload gives the object its lamp.
    if (!object.LAMPOS)
        std::ignore = m_a_LampPoses_SetObjectPos(m_data, m_state, address, 0);
}

OperatorEventCode EventOf(ObjectEditOperation operation)
{
    return operation == Add ? kOperObjectAdded : operation == Delete ? kOperObjectDeleted : kOperObjectChanged;
}

} // namespace

QString AddressTakenText(const CZV3ObjectsList& objects, s_ObjAddr address)
{
    return QString("объект %1  уже есть в базе данных").arg(GetDisplayText(address, objects));
}

std::optional<OperatorEventCode>
CZorvanNView_SafeDataBaseSluice__safe_EditObject_ID(ReferenceData& data, StationState& state, OperatorInterface& ui,
                                                    ObjectPictureStore& pictures, const s_ObjEditRequest& request)
{
    if (request.m_Operation == None || !request.m_Addr.IsValid() || !request.m_OldAddr.IsValid())
        return std::nullopt;
    if (!state.GetDatabaseForEdit()) {
        ui.Notify({"нет прав на эту операцию"});
        return std::nullopt;
    }

    ObjectSave save(data, state, request);
    if (const auto failure = save.Store()) {
        ui.Notify(*failure);
        return std::nullopt;
    }
    save.ApplyToList();

    // Last, because a client waits for its server here while alarms keep coming.
    if (request.m_Operation == Renumber && !pictures.m_a_ObjPict_MoveAll(request.m_OldAddr, request.m_Addr, true))
        ui.Notify({"Не удалось переименовать КАРТИНКУ объекта на сервере"});
    return EventOf(request.m_Operation);
}
