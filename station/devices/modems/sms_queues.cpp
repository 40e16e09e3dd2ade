#include "station/devices/modems/sms_queues.h"

void ModemSmsQueues::Settle(Outbox<s_modem_sms_request>::Entry sms, SendOutcome outcome)
{
    if (outcome == SendOutcome::Sent)
        PostResult(sms.message, "OK");
    m_waiting.Settle(std::move(sms), outcome);
}

void ModemSmsQueues::PostResult(const s_modem_sms_request& request, const char* answer)
{
    if (request.sendRecord)
        m_results.Push({*request.sendRecord, answer}, WhenFull::Refuse);
}
