#pragma once

#include <QSocketNotifier>

#include <functional>
#include <memory>

namespace platform {

/// Turns SIGTERM, SIGINT and SIGHUP into a call on this thread's event loop, so that the program can leave in good
/// order. A program has one at a time. Once it has had one, these signals no longer end the process, however late in
/// its exit they come, and neither does a write to a closed connection. Under `nohup` SIGHUP stays ignored.
class QuitSignals {
public:
    explicit QuitSignals(std::function<void()> onQuit);
    Q_DISABLE_COPY_MOVE(QuitSignals)

private:
    QSocketNotifier m_notifier;
};

/// Does what one of those signals does. From any thread.
void AskToQuit();
/// Also when no event loop has run since.
bool WasAskedToQuit();

/// Runs `work` and then puts back the handling of those signals, for a library that installs its own.
void KeepQuitSignalHandlers(const std::function<void()>& work);

/// The last step of main, in a program that has stopped its work and saved everything: destroys the application object.
/// Qt and other libraries would wait there, and again after main, for each thread that hangs in a silent name server or
/// desktop service; instead the process then ends at once with `exitCode`.
void DestroyOrExit(std::unique_ptr<QObject> application, int exitCode);

} // namespace platform
