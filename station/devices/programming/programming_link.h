#pragma once

#include "station/devices/programming/device_status.h"

#include <QString>

#include <chrono>

class CPKPUsbPort;
class OperatorInterface;
class Progress;
struct RawRequest;

/// The steps of programming a control panel over the USB port's raw pipe. Each waits for the panel while the event
/// loop runs, is tried once, and fails quietly on a missing, short or wrong answer.
class s_fx2_link {
public:
    static constexpr quint32 kMaxMapSize = 1024 * 1024;

    s_fx2_link(CPKPUsbPort& usb, OperatorInterface& console) : m_usb(usb), m_console(console) {}

    const s_PackedDevId& Status() const { return m_status; }
    /// From now on a status with another device type or map size fails: the cable may have gone to another panel.
    void HoldToDevice() { m_heldDevice = m_status; }
    void ReleaseDevice() { m_heldDevice.reset(); }

    bool DetectSpeed();
    bool GetStatus();
    /// Without `force`, a panel that has already accepted a password is not asked again.
    bool CheckPassword(const QString& text, bool force = true);
    /// The map, only when its CRC and its device type are right.
    std::optional<QByteArray> ReadMap();
    /// The whole write, from a fresh status and password check to the closing request.
    bool WriteMap(const QByteArray& map, const QString& passwordText);
    bool ResetDevice();

private:
    bool IsOpen() const;
    bool MayAccessMap() const { return m_status.AllowsMapAccess() && m_status.IsPasswordAccepted(); }
    QByteArray PasswordRecord() const;
    bool WriteWhole(const QByteArray& image);
    bool WritePages(QByteArray image);
    bool WritePage(const QByteArray& page);
    bool ConfirmPage(int offset);
    bool FinishWrite();

    /// Starts a request: whatever is left of earlier answers is dropped.
    void Request(const RawRequest& request);
    void Send(const RawRequest& request);
    void Reply(char verdict);
    QByteArray Receive(int count, std::chrono::milliseconds timeout, Progress* progress = nullptr);
    bool ReceiveYes(std::chrono::milliseconds timeout);
    /// The panel names the seconds it needs, and then confirms.
    bool ReceiveDelayedYes();
    void Pause(std::chrono::milliseconds time) const;

    CPKPUsbPort& m_usb;
    OperatorInterface& m_console;
    s_PackedDevId m_status;
    std::optional<s_PackedDevId> m_heldDevice;
    quint32 m_password = 0;
};
