#include "receiver/transport/received_message.h"

#include <QLoggingCategory>

namespace {

constexpr qint64 e_is_old_sec = 600;

// One line for every message, so it stays off until QT_LOGGING_RULES asks for it.
Q_LOGGING_CATEGORY(messageTrace, "zorlink.messages", QtInfoMsg)

} // namespace

void s_received_message_item::Correct_m_time_dev_was_old()
{
    // An invalid time on either side gives 0.
    const qint64 secondsPassed = BcdDateTimeToUtc(m_record.CONT.time_dev_utc).secsTo(m_receivedUtc);
    m_record.CONT.time_dev_was_old = secondsPassed >= e_is_old_sec;
    qCDebug(messageTrace) << "Correct_m_time_dev_was_old: time_dev_was_old=" << int{m_record.CONT.time_dev_was_old}
                          << " secs_passed=" << secondsPassed << "  e_is_old_sec=" << e_is_old_sec;
}
