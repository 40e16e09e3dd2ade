#pragma once

#include "common/alarm_record.h"
#include "receiver/settings/common_settings.h"

#include <QDateTime>
#include <QHostAddress>
#include <QStringList>

/// What the hand-over has found out about a message.
enum e_message_flag : quint8 {
    e_flag_not_registered = 1, ///< Its object found no place in the registry. Only colours its row.
    e_flag_repeat = 2,
    e_flag_tmf_full = 4,  ///< The repeat filter had no room to remember it.
    e_flag_time_back = 8, ///< A repeat whose device time lies before that of the first one.
};

/// One decoded message with all that the receiver knows about its arrival.
struct s_received_message_item {
    quint64 m_messageNumber = 0; ///< Unique in the run; the first message is 1.
    s_decoded_six_bytes m_record;
    QByteArray m_raw16;      ///< The message's entry of a '(' packet, else empty.
    QByteArray m_raw8;       ///< The message's entry of a '&' packet, else empty.
    QStringList m_instList;  ///< The receivers that it has already passed.
    quint64 m_socketUid = 0; ///< 0 over UDP.
    QDateTime m_receivedUtc;
    QHostAddress m_senderHost;
    quint16 m_senderPort = 0;
    e_transport m_transport = e_transport::None;
    int m_serverNumber = 0;
    QByteArray m_packet; ///< As it was received; only the first message of a packet has it.
    QUuid m_ruleGuid;    ///< Of the rule that admitted it; null for a port without a rule.
    quint8 m_flags = 0;

    bool HasFlag(e_message_flag flag) const { return (m_flags & flag) != 0; }

    /// Marks the record as late when ten minutes or more lie between its device time and its receipt.
    void Correct_m_time_dev_was_old();
};
