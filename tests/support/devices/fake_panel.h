#pragma once

#include "tests/support/devices/usb_panel_line.h"

#include <vector>

// The control panel's side of its protocols. It shares no code with the station but the CRC, so each proves the other.

/// The line bytes of a message as it stands.
QByteArray PanelFrame(const QByteArray& message);
/// The line bytes of a message to which its CRC is added.
QByteArray PanelFrameWithCrc(const QByteArray& message);
/// Line bytes as they travel over TCP.
QByteArray PanelTcpBlock(const QByteArray& lineBytes);

/// A control panel on the stand-in USB library that lets itself be programmed. It answers from the event loop.
class FakePanel {
public:
    /// With a `pageSize` of 0 it takes its map in one piece.
    FakePanel(quint16 deviceType, QByteArray map, int pageSize = 0);

    UsbPanelLine line;
    quint16 deviceType;
    QByteArray map; ///< Replaced by a complete write whose image has the right CRC.
    int pageSize;
    std::vector<quint32> passwords = {902119};
    quint8 statusFlags = 0;
    QByteArray oldestProgrammer = QByteArray::fromHex("140312"); ///< Year, month and day.
    /// Changes the answer to the request with this command byte on its way.
    std::function<void(quint8 command, QByteArray& answer)> tamper = [](quint8, QByteArray&) {};

    QByteArray commands; ///< The first byte of every request.
    QByteArray replies;  ///< The station's verdicts: 'Y', 'N' and 'O'.
    QByteArray image;    ///< What the last write brought.
    std::vector<int> pageOffsets;

private:
    void ServeRequests();
    int RequestSize(quint8 command) const;
    QByteArray Answer(const QByteArray& request);
    QByteArray Status() const;
    bool KnowsPassword(const QByteArray& request) const;
    bool TakeImage();

    QByteArray m_input;
    QByteArray m_page;
};
