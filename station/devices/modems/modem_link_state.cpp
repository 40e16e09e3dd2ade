#include "station/devices/modems/modem_link_state.h"

void s_ModemLinkState::SetConfiguredPort(const QString& name)
{
    if (m_configuredPort.Exchange(name) != name)
        WakeThreads();
}

void s_ModemLinkState::RequestReopen()
{
    closeportonce = true;
    WakeThreads();
}

void s_ModemLinkState::SetError(const QString& text)
{
    lastError.Set(text);
    journalError.Set(text);
    errorFlag = true;
}

void s_ModemLinkState::WakeThreads()
{
    portChanges.Notify();
    exchangeWakeup.Wake();
}
