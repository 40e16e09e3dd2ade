#pragma once

#include "station/objects/lamps/lamp_snapshot.h"
#include "tests/support/system/running_program.h"

#include <QTemporaryDir>

struct s_ProgramSettings;

/// The station program as a client, in an installation folder of its own. Nobody sits at it: the chief worked last, and
/// must have no password.
class ClientWorkstation {
public:
    /// Gives these workstations their accounts, and the objects of every group.
    static void Admit(Database& serverDatabase, const std::vector<int>& numbers);

    ClientWorkstation(int number, const s_ProgramSettings& server);
    ~ClientWorkstation();

    RunningProgram& Program() { return *m_program; }
    /// Whether the program has opened the siren's file since the last call.
    bool TakeSiren();
    /// The lamps as the program saved them when it last stopped.
    LampSnapshot SavedLamps() const;

private:
    const quint8 m_number;
    QTemporaryDir m_folder;
    int m_sirenWatch;
    std::optional<RunningProgram> m_program;
};
