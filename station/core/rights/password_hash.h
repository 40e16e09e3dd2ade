#pragma once

#include <QString>

/// "pbkdf2-sha256$rounds$salt$hash" with a fresh random salt. The empty password has the empty hash.
/// It fits the 128 characters of the database columns. Takes some tens of milliseconds on purpose.
QString HashPassword(const QString& password);

/// Compares in constant time. The empty hash accepts only the empty password, a damaged one accepts nothing.
bool VerifyPassword(const QString& password, const QString& hash);
