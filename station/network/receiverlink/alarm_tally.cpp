#include "station/network/receiverlink/alarm_tally.h"

#include "common/text/json_fields.h"

#include <utility>

quint64 AlarmTally::NoteStatus(const QByteArray& json)
{
    JsonFields fields(JsonFields(ParseJsonVariant(json)).Member("alarmsSent"));
    const auto sent = fields.Optional<quint64>("count");
    const QString run = fields.Text("run");
    if (!sent || fields.IsMistyped())
        return 0;

    const bool isSameRun = std::exchange(m_receiverRun, run) == run;
    const quint64 known = std::exchange(m_accountedFor, *sent);
    return isSameRun && *sent > known ? *sent - known : 0;
}
