#include "station/runtime/parts/links/port_notice.h"

#include "station/core/operator_interface.h"
#include "station/network/engine/link_thread.h"

void PortNotice::Check(const CThread_link& link, const QString& port, bool isNeeded)
{
    if (!isNeeded || !link.IsPortRefused()) {
        m_refused.Restart();
        m_told = false;
    } else if (m_refused.IsExpired() && !std::exchange(m_told, true)) {
        m_station.ui.Notify({.text = QString("Порт %1 занят другой программой или не разрешён. %2\n\n"
                                             "Станция откроет его, как только сможет.")
                                         .arg(port, m_loss),
                             .severity = Severity::Error});
    }
}
