#pragma once

#include <ibase.h>

#include <cerrno>

/// Where a call of the client library leaves its outcome.
class StatusVector {
public:
    /// Every call begins here. Firebird 3 repeats a system call that has succeeded for as long as errno says
    /// "interrupted", so the trace of an earlier signal would hang it for good.
    operator ISC_STATUS*()
    {
        errno = 0;
        return m_items;
    }

    bool Failed() const { return m_items[0] == isc_arg_gds && m_items[1] != 0; }
    /// Throws the DatabaseError of a failed call.
    void Check() const;

private:
    ISC_STATUS_ARRAY m_items{};
};
