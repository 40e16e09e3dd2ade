#include "station/objects/lamps/lamp_positions.h"

#include "common/bytes/byte_io.h"
#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/database/station_state.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/object_rows.h"

namespace {

constexpr int kSlotCount = 0x10000;

/// Hands out free slots.
class SlotMap {
public:
    void Take(quint16 slot) { m_taken[slot] = true; }
    bool IsTaken(quint16 slot) const { return m_taken[slot]; }

    std::optional<quint16> FirstFreeFrom(quint16 start) const
    {
        for (int i = 0; i < kSlotCount; ++i) {
            if (const auto slot = quint16(start + i); !m_taken[slot])
                return slot;
        }
        return std::nullopt;
    }

    /// The lowest free slot. Slots are never given back, so the search goes on where the last one ended.
    std::optional<quint16> TakeLowest()
    {
        const auto slot = FirstFreeFrom(m_searched);
        if (slot) {
            Take(*slot);
            m_searched = *slot;
        }
        return slot;
    }

private:
    std::vector<bool> m_taken = std::vector<bool>(kSlotCount);
    quint16 m_searched = 0;
};

LampPositions CurrentPositions(const CZV3ObjectsList& objects)
{
    LampPositions positions;
    objects.ForEach([&](s_ObjAddr key, const CObjectCondition& object, const s_ObjTimers&) {
        if (object.LAMPOS)
            positions[key] = *object.LAMPOS;
    });
    return positions;
}

SlotMap SlotsOf(const LampPositions& positions)
{
    SlotMap map;
    for (const auto& [key, position] : positions)
        map.Take(position);
    return map;
}

/// Adds the lowest free slots for the objects that stand nowhere, or on a slot that `moves` gives to another.
LampPositions WithEveryObjectPlaced(const ReferenceData& data, quint8 workstation, LampPositions moves)
{
    SlotMap used = SlotsOf(moves);
    const std::vector<s_ObjAddr> keys = data.m_Objects.m_a_ConditionsNP_GetSortedNPs_notfast();
    // The lamps on the panel choose first, or a new one would land behind all objects of the other workstations.
    for (const bool shown : {true, false}) {
        std::vector<s_ObjAddr> unplaced;
        for (const s_ObjAddr key : keys) {
            if (moves.contains(key) || data.IsObjectOfWorkstation(key, workstation) != shown)
                continue;
            const auto position = data.m_Objects.m_a_ConditionsNP_GetRawPtr(key)->LAMPOS;
            if (position && !used.IsTaken(*position))
                used.Take(*position);
            else
                unplaced.push_back(key);
        }
        for (const s_ObjAddr key : unplaced) {
            if (const auto slot = used.TakeLowest())
                moves[key] = *slot;
        }
    }
    return moves;
}

void SetInMemory(CZV3ObjectsList& objects, const LampPositions& positions)
{
    for (const auto& [key, position] : positions) {
        if (CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key))
            object->LAMPOS = position;
    }
}

TimeKey ChangeTime(const ReferenceData& data)
{
    return data.m_db_changes_list[WatchedTable::LampPositions].NextChangeTime();
}

Status MoveLamps(ReferenceData& data, StationState& state, const LampPositions& moves)
{
    const Status saved = SaveLampPositionsInTransaction(state.m_db, state.Workstation(), moves, ChangeTime(data));
    if (saved)
        SetInMemory(data.m_Objects, moves);
    return saved;
}

/// In one statement: deleted objects leave their markers for ever, and each start finds them all.
void DeletePositionsOfDeletedObjects(Database& db, quint8 workstation)
{
    db.Execute("delete from WS_LAM_POS L where WS = ? and exists (select 1 from OBJECTS O "
               "where O.NOMER = L.NOMER and O.RAZDEL = L.RAZDEL and O.DELETED_MARK <> 0)",
               {workstation});
}

/// LAMPS holds three numbers of five digits for each: the object, its partition, its slot.
constexpr auto kReplacePositions = R"(
    execute block (LAMPS varchar(7500) character set ascii = ?, STATION smallint = ?, CHANGED bigint = ?) as
    declare I integer = 1;
    declare NUMBER integer;
    declare PART integer;
    declare SLOT integer;
    begin
        while (I < char_length(LAMPS)) do begin
            NUMBER = substring(LAMPS from I for 5);
            PART = substring(LAMPS from I + 5 for 5);
            SLOT = substring(LAMPS from I + 10 for 5);
            I = I + 15;
            delete from WS_LAM_POS where LAMPOS = :SLOT and WS = :STATION;
            update or insert into WS_LAM_POS (NOMER, RAZDEL, WS, LAMPOS, LASTCHANGETIME_UTC, DELETED_MARK)
                values (:NUMBER, :PART, :STATION, :SLOT, :CHANGED, 0) matching (NOMER, RAZDEL, WS);
        end
    end)";

/// Many at once: a client in another town waits for each statement, and at its first start it places every object.
void ReplacePositions(Database& db, TimeKey changeTime, quint8 workstation, const LampPositions& positions)
{
    constexpr int kLongestList = 500 * 15;
    QString lamps;
    for (const auto& [address, position] : positions)
        lamps += QString::asprintf("%05d%05d%05d", address.NOMER, address.RAZDEL, position);
    for (int at = 0; at < lamps.size(); at += kLongestList)
        db.Execute(kReplacePositions, {lamps.mid(at, kLongestList), workstation, changeTime});
}

/// Stores `moves`, unless the table gives the new slot of `address` to an object that is not among them.
Status StoreMoveToFreeSlot(Database& db, TimeKey now, quint8 workstation, s_ObjAddr address, const LampPositions& moves)
{
    bool isFree = false;
    const Status written = TryDatabase([&] {
        Transaction transaction(db);
        LampPositions others = moves;
        others.erase(address);
        ReplacePositions(db, now, workstation, others);
        isFree = CNewLampDialog_SaveObjectLAMPOS_to_base__notrans_THROWS(db, now, address, workstation,
                                                                         moves.at(address), false);
        if (isFree)
            transaction.Commit();
    });
    if (written && !isFree)
        return Failure{"Это место занято другой лампой"};
    return written;
}

} // namespace

std::optional<quint16> CNewLampDialog_GetFstEmptyLampPosFromX__notfast(const ReferenceData& data, quint8 workstation,
                                                                       quint16 start)
{
    LampPositions shown = CurrentPositions(data.m_Objects);
    std::erase_if(shown, [&](const auto& lamp) { return !data.IsObjectOfWorkstation(lamp.first, workstation); });
    return SlotsOf(shown).FirstFreeFrom(start);
}

Status m_a_LampPoses_SetObjectPos(ReferenceData& data, StationState& state, s_ObjAddr address, quint16 target,
                                  bool save)
{
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object)
        return Failure{"Объект не найден"};
    if (object->LAMPOS == target)
        return {};
    const auto slot = CNewLampDialog_GetFstEmptyLampPosFromX__notfast(data, state.Workstation(), target);
    if (!slot)
        return Failure{"Нет свободного места для лампы"};

    const LampPositions moves = WithEveryObjectPlaced(data, state.Workstation(), {{address, *slot}});
    const Status stored =
        save ? StoreMoveToFreeSlot(state.m_db, ChangeTime(data), state.Workstation(), address, moves) : Status();
    if (stored)
        SetInMemory(data.m_Objects, moves);
    return stored;
}

Status LampsMenu_ExchangeLampsPoses(ReferenceData& data, StationState& state, quint16 first, quint16 second)
{
    LampPositions moves;
    for (const auto& [key, position] : CurrentPositions(data.m_Objects)) {
        if (position == first || position == second)
            moves[key] = position == first ? second : first;
    }
    if (moves.empty())
        return Failure{"На этих местах нет ламп"};
    return MoveLamps(data, state, moves);
}

Status CNewLampDialog_SortLampPosesAscending(ReferenceData& data, StationState& state)
{
    LampPositions moves;
    for (const s_ObjAddr key : data.m_Objects.m_a_ConditionsNP_GetSortedNPs_notfast()) {
        const int next = int(moves.size());
        if (next < kSlotCount && data.IsObjectOfWorkstation(key, state.Workstation()))
            moves[key] = quint16(next);
    }
    return MoveLamps(data, state, WithEveryObjectPlaced(data, state.Workstation(), moves));
}

Status LampsMenu_AskLampsPositionsFromServer(ReferenceData& data, StationState& state)
{
    if (state.IsServer())
        return {};
    LampPositions moves;
    const Status read = TryDatabase([&] {
        state.m_db.ForEach("select NOMER, RAZDEL, LAMPOS from WS_LAM_POS where WS = ? and DELETED_MARK = 0",
                           {kServerWorkstation}, [&](const Row& row) {
                               const s_ObjAddr key = ValidAddressOfRow(row);
                               if (data.m_Objects.m_a_ConditionsNP_contains(key))
                                   moves[key] = quint16(row.Int("LAMPOS"));
                           });
    });
    return read ? MoveLamps(data, state, WithEveryObjectPlaced(data, state.Workstation(), moves)) : read;
}

Status m_a_LampPoses_SetNewDataLoadedFromDB_correctPoses(ReferenceData& data, StationState& state,
                                                         const ReloadedLamps& loaded)
{
    CZV3ObjectsList& objects = data.m_Objects;
    for (const s_ObjAddr key : loaded.deletedPositions) {
        if (CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key))
            object->LAMPOS.reset();
    }
    SetInMemory(objects, loaded.positions);

    // An object without a lamp could raise an alarm unseen, so memory does not wait for the database here.
    LampPositions placed = WithEveryObjectPlaced(data, state.Workstation(), {});
    SetInMemory(objects, placed);
    for (const s_ObjAddr key : loaded.renumberedObjects) {
        if (const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(key); object && object->LAMPOS)
            placed[key] = *object->LAMPOS;
    }

    if (placed.empty() && !loaded.anyObjectDeleted)
        return {};
    return TryTransaction(state.m_db, [&] {
        if (loaded.anyObjectDeleted)
            DeletePositionsOfDeletedObjects(state.m_db, state.Workstation());
        ReplacePositions(state.m_db, ChangeTime(data), state.Workstation(), placed);
    });
}

bool CNewLampDialog_SaveObjectLAMPOS_to_base__notrans_THROWS(Database& db, TimeKey changeTime, s_ObjAddr address,
                                                             quint8 workstation, quint16 position, bool replace)
{
    if (address.IsNull())
        return false;
    if (!replace && db.QueryRow("select 1 from WS_LAM_POS where LAMPOS = ? and WS = ? and (NOMER <> ? or RAZDEL <> ?)",
                                {position, workstation, address.NOMER, address.RAZDEL}))
        return false;
    ReplacePositions(db, changeTime, workstation, {{address, position}});
    return true;
}

Status SaveLampPositionsInTransaction(Database& db, quint8 workstation, const LampPositions& positions,
                                      TimeKey changeTime)
{
    return TryTransaction(db, [&] { ReplacePositions(db, changeTime, workstation, positions); });
}

LampPositions m_a_LampPoses_FrFileOld(ObjectNumbering numbering)
{
    constexpr quint16 kNoPosition = 0xFFFF;
    constexpr quint32 kArrayLength = ObjectNumbering::kSlots * sizeof(quint16);

    const auto file = platform::ReadFile(platform::InstallationPath("lampposes.sso"));
    if (!file)
        return {};
    ByteReader reader(*file);
    if (reader.U8() == 0 || reader.U32() != kArrayLength)
        return {};

    LampPositions positions;
    for (int slot = 0; slot < ObjectNumbering::kSlots; ++slot) {
        if (const quint16 position = reader.U16(); position != kNoPosition)
            positions[numbering.AddressOfSlot(slot)] = position;
    }
    return reader.Ok() ? positions : LampPositions();
}
