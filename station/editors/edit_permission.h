#pragma once

class Database;
class QWidget;
class StationState;

/// The connection for a change of the configuration. Null, after telling the operator, when none may be made here.
Database* DatabaseForEdit(QWidget* parent, StationState& state);
