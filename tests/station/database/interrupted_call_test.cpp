#include "tests/support/station/test_database.h"

#include <cerrno>

namespace {

using InterruptedCall = DatabaseTest;

TEST_F(InterruptedCall, ASignalJustBeforeDoesNotHangTheEngine)
{
    errno = EINTR;
    db.Close();
    errno = EINTR;
    db.Open(s_DBLocation::Default());
    EXPECT_EQ(db.QueryInt("select count(*) from OPERS"), 1);
}

} // namespace
