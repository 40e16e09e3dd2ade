#pragma once

#include "station/notify/fire_monitoring.h"
#include "station/notify/notifier.h"
#include "station/runtime/hub.h"

class GsmModem;

/// Mail, SMS and the fire-monitoring service. Construct it after the modem's part: at the stop it takes back the SMS
/// that the stopped modem has not sent.
class OutsideServices : public StationPart {
public:
    OutsideServices(const StationContext& station, GsmModem& modem, bool withFireMonitoring);

    Notifier& Notifications() { return m_notifier; }
    FireMonitoring& Fire() { return m_fireMonitoring; }

    void BeginWork() override;
    void EndWork() override;

private:
    bool IsClientConnected(quint8 workstation) const;
    void TellClients(const QString& text) const;
    void JournalRefusals();

    const bool m_withFireMonitoring;
    Notifier m_notifier;
    FireMonitoring m_fireMonitoring;
    s_TickTimer m_cardPause = s_TickTimer::Expired(std::chrono::minutes(1));
};
