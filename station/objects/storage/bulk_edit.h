#pragma once

#include <QString>

class Database;

enum class BulkProperty {
    UsesTechnician,
    TechnicianNumber,
    NotifiesTechnician,
    Debtor,
    Importance,
    ShowsProtection,
    ShowsTests,
};

/// One value for one property of every object. A switch takes 0 or 1.
struct BulkEdit {
    BulkProperty property;
    int value;
};

/// What the edit does, for the question that confirms it.
QString BulkEditText(const BulkEdit& edit);
/// Also marks every object as changed. All or nothing; throws DatabaseError.
void ApplyBulkEdit(Database& db, const BulkEdit& edit);
