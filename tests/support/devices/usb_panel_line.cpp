#include "tests/support/devices/usb_panel_line.h"

#include "platform/storage/installation.h"

#include <QFile>

#include <gtest/gtest.h>

QString UsbStandInLibrary()
{
    return USB_STAND_IN_LIBRARY;
}

UsbPanelLine::UsbPanelLine(quint16 productId)
    : m_socketPath(platform::InstallationPath("usb-" + QString::number(productId, 16)))
{
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this] {
        // One connection at a time: a new opening drops the one before.
        delete m_station;
        m_station = m_server.nextPendingConnection();
        ++m_timesOpened;
        QObject::connect(m_station, &QLocalSocket::readyRead, &m_server, [this] { onReadable(); });
    });
    Plug();
}

void UsbPanelLine::Plug()
{
    EXPECT_TRUE(m_server.listen(m_socketPath));
}

void UsbPanelLine::Unplug()
{
    m_server.close();
    // The QPointer turns null, so IsOpened() is false and a second Unplug does no harm.
    delete m_station;
}

bool UsbPanelLine::WasReset() const
{
    return QFile::exists(platform::InstallationPath("usb-reset"));
}

void UsbPanelLine::Write(const QByteArray& bytes)
{
    ASSERT_TRUE(IsOpened());
    m_station->write(bytes);
    m_station->flush();
}

QByteArray UsbPanelLine::ReadAvailable()
{
    return IsOpened() ? m_station->readAll() : QByteArray();
}
