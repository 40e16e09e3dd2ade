#include "station/database/database_error.h"

#include <ibase.h>

#include <algorithm>

DatabaseError::DatabaseError(const QString& text, std::vector<long> codes)
    : std::runtime_error(text.toStdString()), m_codes(std::move(codes))
{
}

bool DatabaseError::HasCode(long code) const
{
    return std::ranges::find(m_codes, code) != m_codes.end();
}

bool DatabaseError::IsConnectionLost() const
{
    static constexpr long kFatalCodes[] = {isc_network_error,      isc_net_read_err,  isc_net_write_err,
                                           isc_lost_db_connection, isc_conn_lost,     isc_shutdown,
                                           isc_att_shutdown,       isc_bad_db_handle, isc_bug_check};
    return std::ranges::any_of(kFatalCodes, [this](long code) { return HasCode(code); });
}

bool DatabaseError::IsLockConflict() const
{
    return HasCode(isc_lock_conflict) || HasCode(isc_deadlock) || HasCode(isc_update_conflict);
}

bool DatabaseError::IsDatabaseUnwritable() const
{
    return HasCode(isc_read_only_database) || HasCode(isc_read_only_trans) || HasCode(isc_io_error);
}
