#include "station/core/operator_interface.h"

#include "common/threads/event_wait.h"
#include "platform/process.h"

bool Progress::WaitFor(std::chrono::milliseconds time, const std::function<bool()>& abort)
{
    bool aborted = false;
    return WaitForFlag(time, [&] { return aborted = aborted || (abort && abort()); }) && !aborted;
}

bool Progress::WaitForFlag(std::chrono::milliseconds time, const std::function<bool()>& flag)
{
    Show(true);
    bool stopped = false;
    WaitInEventLoop(
        [&] {
            stopped = PumpAndIsStopped();
            return stopped || flag();
        },
        time);
    return !stopped;
}

void OperatorInterface::Open(const QString& target)
{
    platform::OpenWithDefaultProgram(target,
                                     [=, this] { Notify({"Не нашлось программы, чтобы открыть\r\n" + target}); });
}
