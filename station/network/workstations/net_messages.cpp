/*
 * Turns the records that workstations exchange into JSON and back. Each record has one Fields
 * function that lists its keys, and it is run with a FieldWriter to build a document or with a
 * FieldReader to fill a record, so the two directions cannot drift apart. The reader goes on after
 * a bad value and only remembers it, and s_netmsg_FromJson then rejects the whole record. Messages
 * and the server's time travel differently, as one encoded text under a single key.
 */
#include "station/network/workstations/net_messages.h"

#include "common/bytes/base64.h"
#include "platform/time/clock.h"
#include "station/core/codec/lz.h"
#include "station/core/guid.h"
#include "station/core/text/hex_text.h"
#include "station/network/system_time.h"

#include <array>
#include <cmath>
#include <concepts>
#include <utility>

namespace {

constexpr auto kClockTolerance = 5s;

template <typename T>
concept Enumeration = std::is_enum_v<T>;

// The type of the field picks the overload, so the Fields functions need not name any types.
class FieldWriter {
public:
    Json::Value document{Json::objectValue};

    // A bool also lands here and travels as 0 or 1. The braces make a type that may exceed Int64,
    // such as quint64, a compile error.
    void operator()(const char* key, std::integral auto number) { document[key] = Json::Int64{number}; }
    void operator()(const char* key, Enumeration auto value) { document[key] = qint32(value); }
    void operator()(const char* key, const QString& text) { document[key] = JsonString(text); }
    void operator()(const char* key, const QUuid& guid) { document[key] = JsonString(GuidToText(guid)); }
    void operator()(const char* key, const s_netmsg_file_ask& ask) { document[key] = s_netmsg_ToJson(ask); }
    void operator()(const char* key, const Json::Value& value)
    {
        // A null value leaves no key behind, so a bare request stays short. The reader turns the
        // missing key into null again.
        if (!value.isNull())
            document[key] = value;
    }
};

// Mirrors FieldWriter. Every field is assigned even when its value is bad, and Ok stays false from
// the first bad one on.
class FieldReader {
public:
    explicit FieldReader(const Json::Value& document) : m_document(document) {}
    bool Ok() const { return m_ok; }

    template <std::integral T>
    void operator()(const char* key, T& number)
    {
        const Json::Value& value = m_document[key];
        // A missing key reads as null and gives 0. For a quint8 field 255 fits, while 300 or -1
        // gives 0 and clears m_ok.
        const bool fits = value.isNull() || (value.isInt64() && std::in_range<T>(value.asInt64()));
        number = fits ? T(value.asInt64()) : T{};
        m_ok = m_ok && fits;
    }
    // Needs its own overload, since std::in_range does not accept bool. Any number other than 0
    // counts as true.
    void operator()(const char* key, bool& flag) { flag = Read<qint32>(key) != 0; }
    template <Enumeration T>
    void operator()(const char* key, T& value)
    {
        // Only the range of qint32 is checked, not whether an enumerator has this number. Whoever
        // uses the value must test it, as FilePiece::IsValid does with the mode and the file
        // index.
        value = T{Read<qint32>(key)};
    }
    void operator()(const char* key, QString& text)
    {
        text = JsonText(m_document[key]);
        m_ok = m_ok && (m_document[key].isString() || m_document[key].isNull());
    }
    // Only a value that is not text clears m_ok. A text that is no GUID has to be caught later,
    // for example by the null test in FilePiece::IsValid.
    void operator()(const char* key, QUuid& guid) { guid = GuidFromText(Read<QString>(key)); }
    void operator()(const char* key, Json::Value& value) { value = m_document[key]; }
    void operator()(const char* key, s_netmsg_file_ask& ask)
    {
        // Unlike a plain field, a nested request must be present: a missing key is null, not an
        // object, and so fails the outer record.
        const auto read = s_netmsg_FromJson<s_netmsg_file_ask>(m_document[key]);
        ask = read.value_or(s_netmsg_file_ask{});
        m_ok = m_ok && read;
    }

private:
    template <typename T>
    T Read(const char* key)
    {
        // Goes back through the overloads above, so that a bad value clears m_ok here as well.
        T value{};
        (*this)(key, value);
        return value;
    }

    // Only a reference, so the document must outlive the reader.
    const Json::Value& m_document;
    bool m_ok = true;
};

// The keys of each record, listed once for both directions.

void Fields(auto& field, s_ObjAddr& address, const std::string& prefix = {})
{
    // The prefix makes flat keys such as "Delete_NP.n", not a nested object. Without one, the keys
    // are just "n" and "p".
    field((prefix + "n").c_str(), address.NOMER);
    field((prefix + "p").c_str(), address.RAZDEL);
}

void Fields(auto& field, s_netmsg_ws_account& account)
{
    field("WS", account.workstation);
    field("WS_name", account.name);
    field("WS_login", account.login);
    field("WS_passw", account.password);
    field("WS_compile_data", account.buildDate);
    field("WS_enabled", account.enabled);
}

void Fields(auto& field, s_netmsg_base_path_answer& answer)
{
    field("m_result", answer.m_result);
    field("decline_reason", answer.decline_reason);
    field("m_BaseFullPath", answer.m_BaseFullPath);
}

void Fields(auto& field, s_netmsg_file_ask& ask)
{
    field("file_uid", ask.file_uid);
    field("m_fileindex", ask.m_fileindex);
    field("m_ask_data_value", ask.m_ask_data_value);
    field("m_answer_data_value", ask.m_answer_data_value);
}

void Fields(auto& field, s_netmsg_file_piece& piece)
{
    field("m_mode", piece.m_mode);
    field("file_asker", piece.file_asker);
    field("filesize", piece.filesize);
    field("crc_of_full_file", piece.crc_of_full_file);
    field("piece_index", piece.piece_index);
    field("piecesize", piece.piecesize);
    field("shift", piece.shift);
    field("m_fileencoding", piece.m_fileencoding);
    field("pieces_count_need", piece.pieces_count_need);
}

void Fields(auto& field, s_netmsg_obx_command& command)
{
    Fields(field, command.address);
    field("byOBXCommand0Bsub_touse", command.command);
    field("byOutlet", command.value);
    field("mask16", command.extra);
}

void Fields(auto& field, s_netmsg_np_command& command)
{
    field("m_command", command.m_command);
    // The three addresses share one object, and without prefixes they would overwrite each other's
    // keys.
    Fields(field, command.Rename_NP_old, "Rename_NP_old.");
    Fields(field, command.Rename_NP_new, "Rename_NP_new.");
    Fields(field, command.Delete_NP, "Delete_NP.");
}

void Fields(auto& field, s_netmsg_answer& answer)
{
    field("m_answer", answer.m_answer);
    field("m_command_answered", answer.m_command_answered);
}

void Fields(auto& field, s_netmsg_base_digest& digest)
{
    field("m_NPs_in_base_count", digest.count);
    field("m_crc_all", digest.whole);
    field("m_crc_00_50", digest.firstHalf);
    field("m_crc_25_75", digest.middleHalf);
    field("m_crc_50_100", digest.secondHalf);
}

void Fields(auto& field, s_netmsg_picture_info& info)
{
    field("m_crc_filled", info.m_crc_filled);
    field("m_pic_len", info.m_pic_len);
    field("m_crc_all", info.m_crc_all);
    Fields(field, info.address);
    field("byPictIndx_zb", info.byPictIndx_zb);
}

void Fields(auto& field, s_netmsg_picture_answer& answer)
{
    field("file_exists_on_server", answer.file_exists_on_server);
    field("file_is_similar", answer.file_is_similar);
}

void Fields(auto& field, s_netmsg_new_picture& picture)
{
    field("client_sets_new_picture", picture.client_sets_new_picture);
    Fields(field, picture.address);
    field("byPictIndx_zb", picture.byPictIndx_zb);
}

QByteArray DocumentOfOneText(const char* key, const QString& text)
{
    // Starts as null and becomes an object with the first key.
    Json::Value document;
    document[key] = JsonString(text);
    return WriteJson(document);
}

QString TextOfDocument(const QByteArray& text, const char* key)
{
    // Looking up a key in something that is not an object would be an error in JsonCpp, hence the
    // test. Every failure gives the empty text, which the callers then try to decode.
    const auto document = ReadJson(text);
    return document && document->isObject() ? JsonText((*document)[key]) : QString();
}

} // namespace

template <typename Record>
Json::Value s_netmsg_ToJson(const Record& record)
{
    FieldWriter writer;
    // Fields takes its record by mutable reference because the reader fills it, so writing works
    // on a copy.
    Record copy = record;
    Fields(writer, copy);
    return writer.document;
}

template <typename Record>
std::optional<Record> s_netmsg_FromJson(const Json::Value& value)
{
    // Also catches text that is not JSON, which s_netmsg_FromText passes on as a null value.
    if (!value.isObject())
        return std::nullopt;
    FieldReader reader(value);
    Record record;
    // Overwrites the defaults of all listed fields. A missing "client_sets_new_picture" therefore
    // reads as 0, not as the 1 in the declaration.
    Fields(reader, record);
    return reader.Ok() ? std::optional(record) : std::nullopt;
}

// The template bodies are visible only here, so other files can link only against the
// instantiations listed below. A new record needs both a Fields function and a line in this list.
#define NET_RECORD(Record)                                                                                             \
    template Json::Value s_netmsg_ToJson(const Record&);                                                               \
    template std::optional<Record> s_netmsg_FromJson(const Json::Value&)

NET_RECORD(s_netmsg_ws_account);
NET_RECORD(s_netmsg_base_path_answer);
NET_RECORD(s_netmsg_file_ask);
NET_RECORD(s_netmsg_file_piece);
NET_RECORD(s_netmsg_obx_command);
NET_RECORD(s_netmsg_np_command);
NET_RECORD(s_netmsg_answer);
NET_RECORD(s_netmsg_base_digest);
NET_RECORD(s_netmsg_picture_info);
NET_RECORD(s_netmsg_picture_answer);
NET_RECORD(s_netmsg_new_picture);

QString FileIndexText(e_filename_index index)
{
    // The position is the number, so the order must follow e_filename_index. A negative index
    // becomes a huge unsigned number and takes the second branch.
    constexpr std::array kNames{"none", "fileExample1", "lamp_image_shot", "get_zorvan_exe", "object_picture"};
    const auto number = quint32(index);
    return number < kNames.size() ? QString("e_filename_index_") + kNames[number]
                                  : QString("ee_filename_index==%1").arg(number);
}

QByteArray s_netmsg_MessToText(const s_NetMess& message)
{
    // Packed first and then put into Base64, since JSON text cannot hold raw bytes.
    // s_netmsg_MessFromPacket undoes the steps in reverse order.
    const QByteArray packed = ARCH::LZ::Compress(message.ToImage(), ARCH::LZ::Mode::Packed);
    return DocumentOfOneText("raw", QString::fromLatin1(Base64EncodeStd(packed)));
}

std::optional<s_NetMess> s_netmsg_MessFromPacket(const s_netpacket& packet)
{
    const QByteArray packed = Base64VectorConvert(TextOfDocument(packet.payload, "raw").toLatin1());
    // A step that fails leaves an empty optional, which the following lines pass on instead of
    // using it.
    const auto image = ARCH::LZ::DecompressVector(packed, s_NetMess::kImageSize);
    const auto message = image ? s_NetMess::FromImage(*image) : std::nullopt;
    return message && message->body.m_bySourceWs == packet.sender_ws ? message : std::nullopt;
}

QByteArray s_netmsg_ServerTimeToText(const QDateTime& localTime)
{
    return DocumentOfOneText("m_st", BytesToHexText(SystemTimeImage(localTime)));
}

std::optional<QDateTime> s_netmsg_ServerTimeFromText(const QByteArray& text)
{
    const auto image = HexTextToVector(TextOfDocument(text, "m_st"), kSystemTimeSize, kSystemTimeSize + 1);
    return image ? SystemTimeFromImage(*image) : std::nullopt;
}

std::chrono::milliseconds s_netmsg_ClockDifference(const QDateTime& serverTime)
{
    // Positive when the local clock is ahead. Rounding comes before the comparison: 5400 ms
    // becomes 5 s and counts as 0, while 5500 ms becomes 6 s and is returned as 6000 ms.
    const std::chrono::seconds difference{std::llround(double(serverTime.msecsTo(platform::LocalNow())) / 1000)};
    return std::chrono::abs(difference) > kClockTolerance ? difference : 0s;
}
