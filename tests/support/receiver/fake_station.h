#pragma once

#include "common/default_keys.h"
#include "tests/support/receiver/tcp_peer.h"

#include <QJsonObject>

#include <vector>

/// The station's end of the receiver link. It opens frames without the programs' codec, so that each proves the other;
/// anything that it cannot open fails the test.
class FakeStation : public TcpPeer {
public:
    explicit FakeStation(bool listening = true, QByteArray key = kDefaultLinkKey);

    /// The payloads of all alarm frames and of all status frames so far.
    const std::vector<QJsonObject>& Alarms();
    const std::vector<QJsonObject>& Statuses();
    /// The object number of each alarm.
    std::vector<int> Objects();

    /// Runs the event loop until that many alarms have come in all.
    [[nodiscard]] bool AwaitAlarms(std::size_t count);

    /// What an alarm says, and the device's address in it.
    static QJsonObject EventOf(const QJsonObject& alarm) { return alarm["CONT"]["atr"].toObject(); }
    static QJsonObject AddressOf(const QJsonObject& alarm) { return EventOf(alarm)["uniqnum"].toObject(); }

private:
    void ReadFrames();
    void OpenFrame(const QByteArray& frame);

    const QByteArray m_key;
    QByteArray m_input;
    std::vector<QJsonObject> m_alarms;
    std::vector<QJsonObject> m_statuses;
};
