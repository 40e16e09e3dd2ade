#pragma once

#include <QByteArray>

#include <optional>

/// A command for the panel of a monitored object.
struct AddressedCommand {
    QByteArray record; ///< The seven bytes that say what to do.
    quint16 district = 0;
    quint16 objectNumber = 0;
    quint32 group = 0;
    quint32 adminCode = 0; ///< Mixed into the CRCs, never sent.
};

/// Where a relay is to pass a command on.
struct RelayTarget {
    quint32 relayAddress = 0;
    quint16 relayPort = 0;
    quint32 objectAddress = 0; ///< Used, with the feedback port, when there is no relay address.
    quint16 feedbackPort = 0;
};

/// Builds and numbers the packets that carry commands to devices. The station has one, on the GUI thread.
/// Nothing is built with a key or a record of the wrong length.
class s_device_cmd_packet {
public:
    /// The relay form (0x27) when the target has an address, otherwise the direct ('&') one.
    std::optional<QByteArray> Make(const AddressedCommand& command, const QByteArray& deviceKey,
                                   const RelayTarget& target = {});

    /// Hides the command record; doing it again brings the record back.
    static QByteArray Scramble(QByteArray record, quint8 key, quint8 start);

private:
    std::optional<QByteArray> MakeDirect(const AddressedCommand& command, const QByteArray& deviceKey);
    QByteArray Build(const AddressedCommand& command);

    quint16 m_directCounter = 0;
    quint16 m_innerCounter = 0;
};
