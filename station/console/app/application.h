#pragma once

#include "station/console/app/command_line.h"
#include "station/core/edition.h"

#include <QApplication>

/// The station program from its command line to its exit code.
class CZorvanNApp : public QApplication {
public:
    CZorvanNApp(int& argc, char** argv, Edition edition);

    static int Main(int argc, char** argv, Edition edition);

private:
    enum class Ending { Exit, Restart };

    bool event(QEvent* event) override;

    int Run();
    /// What only one process of an installation may do at a time.
    int RunAlone();
    Ending RunStation();

    const Edition m_edition;
    const QStringList m_arguments;
    const CommandLine m_commandLine;
};
