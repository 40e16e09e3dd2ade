#pragma once

#include "platform/time/clock.h"
#include "station/core/records/net_mess.h"
#include "station/core/rights/operator_record.h"
#include "station/events/journal/journal_element.h"

#include <optional>

struct DecodedMessage;

/// One message on its way through processing. Of the fields that travel between workstations:
/// - `m_wValue8` is the response team of event 548 (GBR_NUM_ZN);
/// - `m_byValue10` is the kind that message filters test (TYPEFOR_CLIENTFILTER);
/// - `m_wValue16` is an event's parameter (DATAWORD): the minutes of 547, the command number of 274, the variant
///   1..6 of 526 and 527, 1 for a 548 without an SMS;
/// - `kMessFlagRepeat` on a system event marks a repeated loss that needs no acknowledgement.
struct s_MessForProcessing : s_MessBody {
    quint8 m_byZone = 0; ///< Of the operator events 764..766.
    std::optional<s_OperatorRecord> m_Operator;
    std::optional<Acknowledgement> m_Quit; ///< Of kind 'Q'.
    QString m_Text;                        ///< MESS_COMMENT.
    QDateTime m_Received;                  ///< Only of another workstation's message.

    // Set by processing.
    DecodedMessage* m_pDevState = nullptr; ///< Of kind 'N', and only while it is being processed.
    bool m_bProtectionWasDue = false;      ///< The object's protection interval, before this message touched it.
    bool m_bNeedsQuit = false;             ///< The row that was written waits for acknowledgement.
    qint64 m_NewId = 0;                    ///< Of that row; 0 when there is none or it waits for the end of a pass.

    s_MessForProcessing() = default;
    explicit s_MessForProcessing(MessKind kind, quint16 code = 0, s_ObjAddr address = {});
    static s_MessForProcessing FromRecord(const s_NetMess& message);
    /// The copy for other workstations, sent in the name of `workstation`.
    s_NetMess ToNetMessage(quint8 workstation) const;

    bool Has(MessFlag flag) const { return (m_byFlags & flag) != 0; }
    void Set(MessFlag flag, bool on = true) { m_byFlags = on ? m_byFlags | flag : m_byFlags & ~flag; }
    bool AroseHere() const { return m_bySourceWs == 0; }
    QDateTime Arrival() const { return m_Received.isValid() ? m_Received : platform::LocalNow(); }
    /// 0 without an operator.
    quint16 OperatorNumber() const { return m_Operator ? m_Operator->number : 0; }
};
