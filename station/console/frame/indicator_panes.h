#pragma once

#include "platform/lock_keys.h"
#include "station/runtime/supervision/indicators.h"

#include <QStatusBar>

#include <optional>

class QLabel;
struct RuntimeOptions;

/// The local time as "14:05:09".
QString ClockText();

/// The toolbar's clock. It turns red, and says by how much, when a client's time differs from the server's.
void ShowClock(QLabel& clock, std::chrono::milliseconds difference);

/// The status bar: one pane for each of the station's links, green while it works, and the keyboard's lock keys.
class IndicatorPanes : public QStatusBar {
public:
    IndicatorPanes(const RuntimeOptions& options, QWidget* parent);

    void PaintIndicators(const Indicators& indicators);

private:
    QLabel* AddPane(const QString& name, int width, const QString& tooltip);
    void AddLockKeyPanes();

    const bool m_plusEdition;
    QLabel* m_receiver;
    QLabel* m_cabinet;
    QLabel* m_server;
    QLabel* m_client;
    QLabel* m_modem;
    QLabel* m_fireMonitoring;
    std::optional<platform::LockKeysWatch> m_lockKeys;
};
