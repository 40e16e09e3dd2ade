#include "station/console/loader/level_points.h"

#include "station/console/loader/loader_lines.h"
#include "station/events/journal/journal_arrays.h"

namespace {

constexpr quint8 kTopLevel = 15;
constexpr QChar kDirectLetter = u'П';
constexpr QChar kRepeaterLetter = u'Р';

bool Contains(LevelIdRange range, qint64 id)
{
    return id >= range.first && id <= range.last;
}

/// A row holds one level only: that of whoever heard the device.
std::optional<s_LevelPoint> PointOfRow(const CJournalElement& row)
{
    bool isDigit = false;
    const auto level = static_cast<quint8>(QString(row.levelDigit).toUInt(&isDigit, 16));
    const QChar letter = row.levelLetter.toUpper();
    if (!isDigit || (letter != kDirectLetter && letter != kRepeaterLetter))
        return std::nullopt;
    s_LevelPoint point{row.id, QString("%1 (%2)").arg(row.TimeText(), row.DateText(true))};
    (letter == kDirectLetter ? point.direct : point.repeater) = level;
    return point;
}

} // namespace

LevelSource LevelsOfLoader(const CLoaderGridArray& lines)
{
    const auto collect = [&lines](s_ObjAddr address, LevelIdRange range) {
        std::vector<s_LevelPoint> points;
        for (const LoaderLine& line : lines.All()) {
            if (line.address == address && Contains(range, line.id)) {
                points.push_back({line.id, line.arrivalTime, std::min(line.panelLevel, kTopLevel),
                                  std::min(line.repeaterLevel, kTopLevel)});
            }
        }
        return points;
    };
    return {"номера строк Лоадера", collect};
}

LevelSource LevelsOfJournal(const JournalRowArray& rows)
{
    const auto collect = [&rows](s_ObjAddr address, LevelIdRange range) {
        std::vector<s_LevelPoint> points;
        for (int index = 0; index < rows.TotalCount(); ++index) {
            const CJournalElement& row = *rows.ItemAt(index, false);
            if (row.address != address || !Contains(range, row.id))
                continue;
            if (const auto point = PointOfRow(row))
                points.push_back(*point);
        }
        return points;
    };
    return {"идентификаторы журнала Rizezov", collect};
}
