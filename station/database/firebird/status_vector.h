#pragma once

#include <ibase.h>

/// Where a call of the client library leaves its outcome.
class StatusVector {
public:
    operator ISC_STATUS*() { return m_items; }

    bool Failed() const { return m_items[0] == isc_arg_gds && m_items[1] != 0; }
    /// Throws the DatabaseError of a failed call.
    void Check() const;

private:
    ISC_STATUS_ARRAY m_items{};
};
