#pragma once

#include "common/obj_addr.h"

#include <functional>

class Database;

constexpr int kJournalRows = 500000;

/// Prints how long `work` takes, and ends the program when it fails.
void Measure(const char* what, const std::function<bool()>& work);

/// Creates the installation's database and opens it.
bool CreateBenchDatabase(Database& db);
/// The objects take turns through that many partitions. With all of them the last has the highest address there is.
s_ObjAddr AddressOfObject(int number, int partitions = s_ObjAddr::kMaxPartition);
quint64 ImeiOfObject(int number);
/// A supervised object with three persons, whose device has reported before.
void StoreObject(Database& db, int number, int partitions = s_ObjAddr::kMaxPartition);
/// As many as a station can have.
bool StoreAllObjects(Database& db, int partitions = s_ObjAddr::kMaxPartition);
/// kJournalRows alarms of those objects.
bool FillJournal(Database& db, int partitions = s_ObjAddr::kMaxPartition);
