#pragma once

#include "station/core/codec/vector_crc_print.h"
#include "station/core/json.h"
#include "station/core/records/net_mess.h"
#include "station/network/workstations/net_packet.h"
#include "station/objects/feedback_packet.h"

#include <QDateTime>
#include <QUuid>

#include <chrono>

// The records that workstations send each other. Each travels as one JSON document.

/// With which a client logs in.
struct s_netmsg_ws_account {
    quint8 workstation = 0;
    QString name = {};
    QString login = {};
    QString password = {};
    QString buildDate = {};
    bool enabled = false; ///< Travels, but only the server's own table counts.
};

struct s_netmsg_base_path_answer {
    enum class Verdict : qint32 { None = 0, Accepted = 1, Refused = 2 };

    Verdict m_result = Verdict::None;
    QString decline_reason = {};
    QString m_BaseFullPath = {}; ///< The database file on the server.

    bool IsAccepted() const { return m_result == Verdict::Accepted; }
};

/// Files are asked for by these numbers: no text from a peer ever names one.
enum e_filename_index : qint32 {
    e_filename_index_none = 0,
    e_filename_index_fileExample1 = 1,
    e_filename_index_lamp_image_shot = 2,
    e_filename_index_get_zorvan_exe = 3, ///< Never served.
    e_filename_index_object_picture = 4,
};

constexpr bool IsFileIndex(e_filename_index index)
{
    return index >= e_filename_index_fileExample1 && index <= e_filename_index_object_picture;
}

QString FileIndexText(e_filename_index index);

struct s_netmsg_file_ask {
    QUuid file_uid = {};
    e_filename_index m_fileindex = e_filename_index_none;
    Json::Value m_ask_data_value = {};
    Json::Value m_answer_data_value = {};

    /// The request without its two values.
    s_netmsg_file_ask Bare() const { return {file_uid, m_fileindex}; }
    bool IsSameRequest(const s_netmsg_file_ask& other) const
    {
        return file_uid == other.file_uid && m_fileindex == other.m_fileindex;
    }
};

enum class FileEncoding : qint32 { Plain = 0, Packed = 1 };

struct s_netmsg_file_piece {
    enum class Mode : qint32 { None = 0, Piece = 1, Opening = 2 };

    Mode m_mode = Mode::None;
    s_netmsg_file_ask file_asker = {};
    quint32 filesize = 0;
    quint16 crc_of_full_file = 0;
    quint32 piece_index = 0;
    quint32 piecesize = 0;
    quint32 shift = 0;
    FileEncoding m_fileencoding = FileEncoding::Plain;
    quint32 pieces_count_need = 0;
};

using s_netmsg_obx_command = FeedbackCommand;

/// Deletes or renames all pictures of an object.
struct s_netmsg_np_command {
    qint32 m_command = 0; ///< A `PictureCommand::Kind`.
    s_ObjAddr Rename_NP_old = {};
    s_ObjAddr Rename_NP_new = {};
    s_ObjAddr Delete_NP = {};
};

/// To a picture command: its kind and a `PictureCommand::Outcome`. An operator's event or a command for a panel is
/// answered only when it is refused: with the code of its packet and the `Refusal`.
struct s_netmsg_answer {
    qint32 m_answer = 0;
    qint32 m_command_answered = 0;
};

/// Goes with a request for the lamps: the fingerprint of those that the client shows.
using s_netmsg_base_digest = s_VectorCrcPrint;

/// Goes with a request for a picture: which one, and the copy that the client already has.
struct s_netmsg_picture_info {
    bool m_crc_filled = false;
    quint32 m_pic_len = 0;
    quint16 m_crc_all = 0;
    s_ObjAddr address = {};
    quint8 byPictIndx_zb = 0;
};

/// Comes back with a requested picture.
struct s_netmsg_picture_answer {
    bool file_exists_on_server = false;
    bool file_is_similar = false; ///< The client's copy is current, so no bytes follow.
};

/// Goes with a picture that a client sends unasked.
struct s_netmsg_new_picture {
    qint32 client_sets_new_picture = 1;
    s_ObjAddr address = {};
    quint8 byPictIndx_zb = 0;
};

template <typename Record>
Json::Value s_netmsg_ToJson(const Record& record);

/// A missing key is 0 or the empty text. Nothing when a value is of another type or does not fit its field.
template <typename Record>
std::optional<Record> s_netmsg_FromJson(const Json::Value& value);

template <typename Record>
QByteArray s_netmsg_ToText(const Record& record)
{
    return WriteJson(s_netmsg_ToJson(record));
}

template <typename Record>
std::optional<Record> s_netmsg_FromText(const QByteArray& text)
{
    return s_netmsg_FromJson<Record>(ReadJson(text).value_or(Json::Value()));
}

QByteArray s_netmsg_MessToText(const s_NetMess& message);
/// Also nothing for a message that claims to come from another workstation than the packet does.
std::optional<s_NetMess> s_netmsg_MessFromPacket(const s_netpacket& packet);

QByteArray s_netmsg_ServerTimeToText(const QDateTime& localTime);
std::optional<QDateTime> s_netmsg_ServerTimeFromText(const QByteArray& text);

/// How far this workstation's clock is ahead of the server's, in whole seconds; 0 up to five seconds either way.
std::chrono::milliseconds s_netmsg_ClockDifference(const QDateTime& serverTime);
