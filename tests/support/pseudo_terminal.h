#pragma once

#include <QByteArray>
#include <QString>

/// The far end of a serial line. The code under test opens PortName(); the test plays the device.
class PseudoTerminal {
public:
    /// Plugged in from the start. The name stays the same when it is unplugged and plugged in again.
    explicit PseudoTerminal(const QString& name = "line");
    ~PseudoTerminal() { Unplug(); }
    Q_DISABLE_COPY_MOVE(PseudoTerminal)

    QString PortName() const { return m_link; }
    /// For a QSocketNotifier; -1 while unplugged.
    int Descriptor() const { return m_deviceEnd; }

    void Plug();
    void Unplug();

    /// Writes everything, running the event loop while the line is full.
    void Write(const QByteArray& bytes);
    /// What has arrived since the last call; never waits.
    QByteArray ReadAvailable();

private:
    QString m_link;
    int m_deviceEnd = -1;
    int m_portEnd = -1;
};
