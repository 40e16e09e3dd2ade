#pragma once

// The line code of the control panel. Every line byte is a data tetrad above a four-bit tag; a frame is a "first"
// byte, a high and a low tetrad for each message byte, and a "last" byte that brings the sum of the tetrads to 0.

#include <QByteArrayList>
#include <QString>

struct s_comport_counters;

constexpr char kFrameAccepted = 0x05;
constexpr char kFrameRejected = 0x07;

/// The frame of a message, which must bring its own CRC. The frame of an empty message is the probe.
QByteArray EncodeLineFrame(const QByteArray& message);

struct DecodedFrame {
    enum class Verdict { Accepted, Rejected, Unanswered };

    Verdict verdict = Verdict::Unanswered;
    QByteArray message = {}; ///< Of an accepted frame, CRC included.
    QString error = {};      ///< Why it was rejected.
};

/// The decoder of the serial and TCP lines. It skips flag bytes, and does not answer a frame that ends in half a byte
/// or holds one or two bytes.
DecodedFrame DecodeFrame(const QByteArray& frame, s_comport_counters& counters);
/// The decoder of the USB line. It rejects half a byte and accepts short messages.
DecodedFrame DecodeTetradFrame(const QByteArray& frame, s_comport_counters& counters);

/// Finds the frames in a stream, however the reads cut it.
class FrameFinder {
public:
    enum class Line {
        Serial, ///< Also TCP. Any "first" byte restarts a frame; flags stay in it for the decoder.
        Usb,    ///< Only 0x01 restarts a frame; flags are removed.
    };

    static constexpr int kMaxFrameSize = 1024 * 1024;

    explicit FrameFinder(Line line) : m_line(line) {}

    /// The frames that these bytes complete. An unfinished one is kept for the next call.
    QByteArrayList FindFrames(const QByteArray& bytes, s_comport_counters& counters);

private:
    void DropPending(s_comport_counters& counters);

    Line m_line;
    QByteArray m_pending;
};
