#pragma once

#include <QWidget>

#include <vector>

class QCheckBox;
class QComboBox;
class QGroupBox;
class QLayout;
class QLineEdit;
struct s_settings;

/// The tab "Общие": the device ports, the links other than the two protocol relays, and the limits.
class CommonPage : public QWidget {
public:
    CommonPage();

    void FillFromSettings(const s_settings& settings);
    void StoreToSettings(s_settings& settings) const;

private:
    struct PortRow {
        QCheckBox* on;
        QLineEdit* port;
        QComboBox* rule;
    };

    QWidget* MakePortsBox(const QString& transport, QChar letter, int count);
    QLayout* MakeLinksColumn();

    std::vector<PortRow> m_ports; ///< TCP, then UDP.
    QLineEdit* const m_stationHost;
    QLineEdit* const m_stationPort;
    QLineEdit* const m_toolPort;
    QGroupBox* const m_relayOn;
    QLineEdit* const m_relayHost;
    QLineEdit* const m_relayPort;
    QLineEdit* const m_maxMessages;
    QLineEdit* const m_repeatInterval;
};
