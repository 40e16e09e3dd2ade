#pragma once

#include <QStringList>

#include <optional>

class QWidget;

// The file dialogs for saved journals. They start in the default log folder.

/// With `remember` it starts at, and stores, this workstation's last choice instead.
std::optional<QString> ChooseSavedJournal(QWidget* parent, bool remember);
QStringList ChooseSavedJournals(QWidget* parent);
