#pragma once

#include "station/devices/modems/gsm_modem.h"
#include "station/runtime/hub.h"

struct s_comport_shared;

/// Runs the GSM modem on the port of the settings.
class ModemLink : public StationPart {
public:
    /// A search for modems leaves the port of `panel` alone.
    ModemLink(const StationContext& station, const s_comport_shared& panel, int timeoutScale);

    GsmModem& Modem() { return m_modem; }

    void ApplySettings() override;
    void BeginWork() override { m_modem.Start(); }
    void EndWork() override { m_modem.Stop(); }

private:
    GsmModem m_modem;
};
