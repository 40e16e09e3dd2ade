#include "station/devices/modems/sms_queues.h"

void ModemSmsQueues::Push(const s_modem_sms_request& request)
{
    if (!m_requests.Push(request, WhenFull::Refuse))
        PostResult(request, false);
}

void ModemSmsQueues::FinishHead(bool sent)
{
    if (const auto request = m_requests.TakeOldest())
        PostResult(*request, sent);
}

void ModemSmsQueues::PostResult(const s_modem_sms_request& request, bool sent)
{
    if (request.sendRecord)
        m_results.Push({*request.sendRecord, sent ? "OK" : "ERROR"}, WhenFull::Refuse);
}
