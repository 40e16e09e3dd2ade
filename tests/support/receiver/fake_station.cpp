#include "tests/support/receiver/fake_station.h"

#include "common/link_envelope.h"

#include <QJsonDocument>

#include <gtest/gtest.h>
#include <openssl/evp.h>

namespace {

constexpr int kAlarmFrame = 1;
constexpr int kStatusFrame = 0x8000;

QByteArray Decipher(QByteArray bytes, QByteArray key)
{
    --*key.data();
    auto* const data = reinterpret_cast<uchar*>(bytes.data());
    int size = 0;
    EVP_CIPHER_CTX* const cipher = EVP_CIPHER_CTX_new();
    EVP_DecryptInit(cipher, EVP_aes_128_ecb(), reinterpret_cast<const uchar*>(key.constData()), nullptr);
    EVP_CIPHER_CTX_set_padding(cipher, 0);
    EVP_DecryptUpdate(cipher, data, &size, data, bytes.size());
    EVP_CIPHER_CTX_free(cipher);
    return bytes;
}

int SwappedXmodemCrc(const QByteArray& bytes)
{
    quint16 crc = 0;
    for (const uchar byte : bytes) {
        crc ^= byte << 8;
        for (int bit = 0; bit < 8; ++bit)
            crc = crc << 1 ^ (crc & 0x8000 ? 0x1021 : 0);
    }
    return (crc & 0xFF) << 8 | crc >> 8;
}

} // namespace

FakeStation::FakeStation(bool listening, QByteArray key)
    : TcpPeer(listening, EncodeLinkJson("{}", {LinkDirection::ToReceiver, LinkPayload::HeadersTable}, key)),
      m_key(std::move(key))
{
}

const std::vector<QJsonObject>& FakeStation::Alarms()
{
    ReadFrames();
    return m_alarms;
}

const std::vector<QJsonObject>& FakeStation::Statuses()
{
    ReadFrames();
    return m_statuses;
}

std::vector<int> FakeStation::Objects()
{
    std::vector<int> objects;
    for (const QJsonObject& alarm : Alarms())
        objects.push_back(AddressOf(alarm)["n"].toInt());
    return objects;
}

bool FakeStation::AwaitAlarms(std::size_t count)
{
    // Tens of thousands take long under a sanitizer.
    return WaitFor([&] { return Alarms().size() >= count; }, 20s + count * 2ms);
}

void FakeStation::ReadFrames()
{
    m_input += ReadAvailable();
    int start = 0;
    for (int end = 0; (end = m_input.indexOf('\0', start + 1)) >= 0; start = end + 1)
        OpenFrame(m_input.mid(start, end - start));
    m_input.remove(0, start);
}

void FakeStation::OpenFrame(const QByteArray& frame)
{
    ASSERT_TRUE(frame.startsWith('\0')) << "bytes between frames";
    const QJsonObject envelope = QJsonDocument::fromJson(frame.mid(1)).object();
    const QByteArray padded = Decipher(QByteArray::fromBase64(envelope["raw="].toString().toLatin1()), m_key);
    const int length = envelope["len="].toInt();
    ASSERT_EQ(envelope["crc="].toInt(-1), SwappedXmodemCrc(padded));
    ASSERT_EQ(padded.mid(length), QByteArray(-length & 15, ' '));

    const QJsonValue header = envelope["s_encode_info"];
    const int kind = header["typ="].toInt();
    ASSERT_EQ(header, QJsonObject({{"dir=", 1}, {"typ=", kind}}));
    ASSERT_TRUE(kind == kAlarmFrame || kind == kStatusFrame) << kind;
    (kind == kAlarmFrame ? m_alarms : m_statuses).push_back(QJsonDocument::fromJson(padded.left(length)).object());
}
