#pragma once

#include <QString>

#include <optional>

class Database;

/// Every right except view-only.
inline constexpr quint32 kFullOperatorRights = 0x0FFF0FFE;
inline constexpr int kEmergencyChiefNumber = 255;

/// The two values that OPERS and WS_RIGHTS keep of a password.
struct StoredPassword {
    /// For OPERPASSWORD or PASSW_FOR: random characters, as name and old password column form a unique key.
    /// Empty when there is no password.
    QString filler;
    /// For PASSWORD_HASH; none when there is no password.
    std::optional<QString> hash;
};

/// What to write for a password whose hash (empty for no password) is given.
StoredPassword StoredFormOfPasswordHash(const QString& hash);

/// Adds the emergency chief unless some operator can already log in and manage operators. True when he was added.
bool EnsureChiefOperator(Database& db, const QString& password);
