#pragma once

#include "common/threads/locked_queue.h"
#include "station/core/outbox.h"
#include "station/core/records/send_status.h"

#include <QString>
#include <QUuid>

constexpr qint64 kNoIdInService = -1;

/// A notification on its way to a sender, or a question about one, with the row of SMSHTTPSERV that records it.
struct s_SendingMessageContentAndStatus {
    qint64 uid = 0;
    qint64 idInService = kNoIdInService;
    QString address = {};
    QString text = {};
    QUuid wayGuid = {};
    bool isEmergency = false;
};

/// What a sender has learnt about a row.
struct s_smshttp_result {
    qint64 uid = 0;
    int status = 0;
    qint64 idInService = kNoIdInService;

    bool operator==(const s_smshttp_result&) const = default;
};

/// Carries the senders' results to the GUI thread, which alone writes to the database.
class SendResultQueue : public VyxLib::CSTLTypesRING<s_smshttp_result> {
public:
    static constexpr std::size_t kMaxResults = 5000;

    SendResultQueue() : CSTLTypesRING(kMaxResults) {}
};
