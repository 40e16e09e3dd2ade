#include "station/core/device_programmer.h"

#include "platform/instance_lock.h"
#include "platform/process.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"

#include <mutex>

namespace {

bool IsDeviceProgrammerRunning()
{
    // The test takes the lock for a moment; two port threads must not mistake each other for the tool.
    static std::mutex oneTestAtATime;
    const std::scoped_lock guard(oneTestAtATime);
    return platform::InstanceLock(kDeviceProgrammerLock).Acquire() == platform::InstanceLock::Outcome::HeldByAnother;
}

} // namespace

bool RunDeviceProgrammerOnce(bool start, OperatorInterface* console)
{
    if (IsDeviceProgrammerRunning()) {
        if (console)
            console->Notify({"Программатор уже открыт"});
        return true;
    }
    if (!start)
        return false;
    const Status started =
        platform::StartDetached(platform::InstallationPath(kDeviceProgrammerFile), {}, platform::InstallationFolder());
    if (!started && console)
        console->Notify({.text = started.Reason(), .severity = Severity::Error});
    return static_cast<bool>(started);
}
