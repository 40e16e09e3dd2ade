#pragma once

#include <QStringList>
#include <QTime>

/// What the station's command line asks for.
struct CommandLine {
    enum class Task {
        RunStation,
        ShowNumberLimits, ///< "/maxnum"
        Nothing,          ///< "/COPYitselfTOworkFOLDER", with which installers call the program.
        StopFirebird,     ///< "/stopFireBird"
    };

    Task task = Task::RunStation;
    bool fireMonitoring = false; ///< "-sc"
    /// "/143417" between 14:30 and 14:39: the hour, the tens of the minute and a constant.
    bool serviceView = false;

    /// `arguments` are those after the program's path.
    static CommandLine Parse(const QStringList& arguments, QTime now);
};
