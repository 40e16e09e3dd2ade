#pragma once

#include "common/obj_addr.h"

#include <functional>

class Database;

/// Prints how long `work` takes, and ends the program when it fails.
void Measure(const char* what, const std::function<bool()>& work);

/// Creates the installation's database and opens it.
bool CreateBenchDatabase(Database& db);
/// The objects lie in every partition, and the last has the highest address there is.
s_ObjAddr AddressOfObject(int number);
/// A supervised object with three persons.
void StoreObject(Database& db, int number);
/// As many as a station can have.
bool StoreAllObjects(Database& db);
