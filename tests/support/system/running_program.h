#pragma once

#include "platform/storage/installation.h"

#include <QProcess>

#include <optional>

/// One of the built programs, running without a display. It is killed when this object goes, and what it has printed
/// is shown if the test has failed by then. Every wait keeps the test's event loop running.
class RunningProgram {
public:
    /// `name` is a file in build/bin. The installation folder is the test's own, or that of another TempInstallation.
    explicit RunningProgram(const QString& name, const QString& folder = platform::InstallationFolder(),
                            const QStringList& arguments = {});
    ~RunningProgram();

    bool IsRunning() const { return m_process.state() != QProcess::NotRunning; }
    qint64 Id() const { return m_process.processId(); }
    /// All that it has printed so far, on both channels.
    QString Output();

    void SendSignal(int number);
    /// Its exit code; nothing when it crashed, was killed or did not end in time.
    std::optional<int> AwaitExit();
    /// SIGTERM, then its exit code.
    std::optional<int> Stop();
    /// As in a power cut: it gets no chance to tidy up.
    void Kill();

private:
    /// A test that crashes or times out must not leave a program behind that holds its ports.
    class TetheredProcess : public QProcess {
    public:
        TetheredProcess();
    };

    TetheredProcess m_process;
    QByteArray m_output;
};
