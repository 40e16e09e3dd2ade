#pragma once

#include <QLocalServer>
#include <QLocalSocket>
#include <QPointer>

#include <functional>

/// The stand-in USB library, to give to CPKPUsbPort. A real program loads it when its folder is in LD_LIBRARY_PATH.
QString UsbStandInLibrary();

/// The far end of the stand-in USB library: a control panel's cable, in the current installation folder.
class UsbPanelLine {
public:
    /// Plugged in from the start.
    explicit UsbPanelLine(quint16 productId = 0x00DF);
    ~UsbPanelLine() { Unplug(); }

    void Plug();
    void Unplug();
    bool IsOpened() const { return m_station && m_station->state() == QLocalSocket::ConnectedState; }
    int TimesOpened() const { return m_timesOpened; }
    bool WasReset() const;

    void Write(const QByteArray& bytes);
    /// What has arrived since the last call; never waits.
    QByteArray ReadAvailable();

    /// Called from the event loop when bytes have arrived.
    std::function<void()> onReadable = [] {};

private:
    QString m_socketPath;
    QLocalServer m_server;
    QPointer<QLocalSocket> m_station;
    int m_timesOpened = 0;
};
