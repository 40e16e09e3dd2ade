#pragma once

#include <QString>

#include <optional>
#include <vector>

class FullDatabase;

/// One line of the table.
struct Figure {
    QString what;
    QString measured;
    QString target;
    QString floor;
    std::optional<bool> reached; ///< Nothing for a figure that has no target.
};

using Figures = std::vector<Figure>;

// Each starts the programs anew on its own copy of the database. docs/performance.md tells the method.
Figures MeasureRate(const FullDatabase& database);
Figures MeasureDelay(const FullDatabase& database);
Figures MeasureConnections(const FullDatabase& database);
Figures MeasureStart(const FullDatabase& database);
Figures MeasureIdling(const FullDatabase& database);
Figures MeasureMemory(const FullDatabase& database);
Figures MeasureSave(const FullDatabase& database);
