#pragma once

#include <QString>

#include <stdexcept>
#include <vector>

/// Anything that the database refused, with Firebird's own (English) text.
class DatabaseError : public std::runtime_error {
public:
    explicit DatabaseError(const QString& text, std::vector<long> codes = {});

    QString Text() const { return QString::fromUtf8(what()); }

    /// The connection is of no further use: the server went away or the database was shut down.
    bool IsConnectionLost() const;
    /// Another workstation is changing the same row; a later attempt may succeed.
    bool IsLockConflict() const;
    /// The database is read-only, or its disk is full or failing: nothing is wrong with the statement itself.
    bool IsDatabaseUnwritable() const;

private:
    bool HasCode(long code) const;

    std::vector<long> m_codes;
};
