#pragma once

#include <QSocketNotifier>

#include <functional>
#include <memory>

namespace platform {

/// Turns SIGTERM and SIGINT into a call on this thread's event loop, so that the program can leave in good order.
/// A program has one. It also makes a write to a closed connection an error instead of the end of the process.
class QuitSignals {
public:
    explicit QuitSignals(std::function<void()> onQuit);
    ~QuitSignals();
    Q_DISABLE_COPY_MOVE(QuitSignals)

private:
    std::unique_ptr<QSocketNotifier> m_notifier;
};

/// Runs `work` and then puts back the handling of SIGTERM and SIGINT, for a library that installs its own.
void KeepQuitSignalHandlers(const std::function<void()>& work);

} // namespace platform
