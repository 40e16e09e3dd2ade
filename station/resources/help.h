#pragma once

#include <QString>

/// The operator's help: the journal, the lamps, the keys and how an alarm is acknowledged.
QString ConsoleHelpText();
