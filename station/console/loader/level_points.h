#pragma once

#include "common/obj_addr.h"

#include <QString>

#include <functional>
#include <limits>
#include <vector>

class CLoaderGridArray;
class JournalRowArray;

/// The signal levels, 0..15, with which one message came.
struct s_LevelPoint {
    qint64 id = 0; ///< Of the Loader's line or the journal's row.
    QString label = {};
    quint8 direct = 0;
    quint8 repeater = 0;
};

struct LevelIdRange {
    qint64 first = 0;
    qint64 last = std::numeric_limits<qint64>::max();
};

/// Where the levels diagram takes an object's points from, oldest first.
struct LevelSource {
    QString caption;
    std::function<std::vector<s_LevelPoint>(s_ObjAddr, LevelIdRange)> points;
};

// The lines or rows must outlive the source.
LevelSource LevelsOfLoader(const CLoaderGridArray& lines);
LevelSource LevelsOfJournal(const JournalRowArray& rows);
