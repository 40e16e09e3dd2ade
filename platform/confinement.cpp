#include "platform/confinement.h"

#include <QFile>
#include <QFileInfo>

#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <utility>

namespace platform {
namespace {

// Newer than the headers of Debian 12.
constexpr quint64 kTruncate = 1 << 14;

constexpr quint64 kChangeFile = LANDLOCK_ACCESS_FS_WRITE_FILE | kTruncate;
constexpr quint64 kChangeFolder = LANDLOCK_ACCESS_FS_REMOVE_DIR | LANDLOCK_ACCESS_FS_REMOVE_FILE |
                                  LANDLOCK_ACCESS_FS_MAKE_CHAR | LANDLOCK_ACCESS_FS_MAKE_DIR |
                                  LANDLOCK_ACCESS_FS_MAKE_REG | LANDLOCK_ACCESS_FS_MAKE_SOCK |
                                  LANDLOCK_ACCESS_FS_MAKE_FIFO | LANDLOCK_ACCESS_FS_MAKE_BLOCK |
                                  LANDLOCK_ACCESS_FS_MAKE_SYM | LANDLOCK_ACCESS_FS_REFER;

/// A kernel refuses a rule about rights that it does not know.
quint64 RightsKnown()
{
    constexpr int kFirstWithRefer = 2;
    constexpr int kFirstWithTruncate = 3;
    const long version = ::syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION);
    if (version <= 0)
        return 0;
    return (kChangeFile | kChangeFolder) & ~(version < kFirstWithRefer ? LANDLOCK_ACCESS_FS_REFER : 0) &
           ~(version < kFirstWithTruncate ? kTruncate : 0);
}

bool Allow(int rules, const QString& place, quint64 rights)
{
    const int descriptor = ::open(QFile::encodeName(place).constData(), O_PATH | O_CLOEXEC);
    const landlock_path_beneath_attr rule{QFileInfo(place).isDir() ? rights : rights & kChangeFile, descriptor};
    const bool added =
        descriptor >= 0 && ::syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0) == 0;
    if (descriptor >= 0)
        ::close(descriptor);
    return added;
}

} // namespace

WriteConfinement::~WriteConfinement()
{
    Drop();
}

void WriteConfinement::Drop()
{
    if (const int rules = std::exchange(m_rules, -1); rules >= 0)
        ::close(rules);
}

Status WriteConfinement::Prepare(const QStringList& places)
{
    Drop();
    const landlock_ruleset_attr handled{RightsKnown()};
    if (handled.handled_access_fs == 0)
        return Failure{"в ядре нет Landlock"};
    m_rules = int(::syscall(SYS_landlock_create_ruleset, &handled, sizeof handled, 0));
    for (const QString& place : places) {
        if (!Allow(m_rules, place, handled.handled_access_fs)) {
            Drop();
            return Failure{"не удалось задать правило для " + place};
        }
    }
    return {};
}

void WriteConfinement::Apply() const
{
    if (m_rules >= 0 && ::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0)
        ::syscall(SYS_landlock_restrict_self, m_rules, 0);
}

} // namespace platform
