#pragma once

#include "receiver/settings/relay_link_settings.h"

#include <QGroupBox>

class QButtonGroup;
class QComboBox;
class QGridLayout;
class QLineEdit;

/// How one protocol relay reaches the other monitoring software: not at all, by TCP or by a serial port.
class RelayLinkBox : public QGroupBox {
public:
    /// The object names of its controls begin with `prefix`.
    RelayLinkBox(const QString& prefix, std::initializer_list<int> rates);

    void AddSerialField(const QString& label, QWidget* field);
    /// Puts `details` under the three choices. From then on, what the chosen way does not use is greyed out.
    void AddDetailsAndGreyOutUnused(QWidget* details);

    void Show(const s_relay_link& link);
    void StoreTo(s_relay_link& link) const;

private:
    void AddChoice(e_relay_mode mode, const QString& objectName, const QString& text, QWidget* fields);
    void LayOutTcpFields();
    void LayOutSerialFields(const QString& prefix);
    void ChooseSerialPortName();

    QGridLayout* const m_grid;
    QButtonGroup* const m_modes;
    QGroupBox* const m_tcpFields;
    QLineEdit* const m_host;
    QLineEdit* const m_port;
    QGroupBox* const m_serialFields;
    QLineEdit* const m_serialName;
    QComboBox* const m_rate;
};
