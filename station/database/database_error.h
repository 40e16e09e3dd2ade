#pragma once

#include <QString>

#include <stdexcept>
#include <vector>

/// Anything that the database refused, with Firebird's own (English) text.
class DatabaseError : public std::runtime_error {
public:
    explicit DatabaseError(const QString& text, std::vector<long> codes = {});

    QString Text() const { return QString::fromUtf8(what()); }

    /// Whether `code` (such as 335544349) is among the Firebird error codes of this failure.
    bool HasCode(long code) const;
    /// The connection is of no further use: the server went away or the database was shut down.
    bool IsConnectionLost() const;
    /// A unique index or key refused the row.
    bool IsDuplicate() const;
    /// Another workstation is changing the same row; a later attempt may succeed.
    bool IsLockConflict() const;

private:
    std::vector<long> m_codes;
};
