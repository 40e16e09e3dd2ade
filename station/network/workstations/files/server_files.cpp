/*
 * Answers the file requests of clients and stores the pictures they send. Each round takes at most
 * one request and one pushed picture from the server's inbox, and leaves them there while too many
 * jobs are unfinished. Lamps are compared and packed on the calling thread, whereas picture work
 * and object commands go through RunAside to a single worker. That worker replies through the
 * server itself, and the job counter is the state it shares with the calling thread.
 */
#include "station/network/workstations/files/server_files.h"

#include "common/bytes/crc16.h"
#include "station/core/codec/lz.h"
#include "station/core/object_pictures.h"
#include "station/core/operator_interface.h"
#include "station/core/pictures/picture_store.h"
#include "station/network/workstations/station_server.h"
#include "station/objects/lamps/lamp_sync.h"
#include "station/objects/reference_data.h"

namespace {

constexpr char kExampleFileByte = 0x11;
constexpr int kLargestPackedPicture = 2 * 1024 * 1024;
constexpr int kPackingSample = 64 * 1024;

// Beyond this the requests stay with the link, which keeps one for each client.
constexpr int kMaxUnfinishedJobs = 4;

/// The client waits only five seconds for an answer. Packing is slowest for a picture that is compressed already.
bool IsWorthPacking(const QByteArray& picture)
{
    // Only the first 64 KiB are tried, which keeps the test cheap for a large picture. A good
    // sample does not settle the matter: PutPicture still compares the whole sizes.
    ARCH::LZ sample;
    sample.PutVector(picture.left(kPackingSample));
    return picture.size() <= kLargestPackedPicture && sample.PackedSize(ARCH::LZ::Mode::Raw) < kPackingSample;
}

void PutPicture(s_netmsg_file_reply& reply, const QByteArray& picture)
{
    const QByteArray packed = IsWorthPacking(picture) ? ARCH::LZ::Compress(picture, ARCH::LZ::Mode::Raw) : picture;
    // A picture not worth packing comes back unchanged, so the sizes are equal and it is marked as
    // plain.
    reply.encoding = packed.size() < picture.size() ? FileEncoding::Packed : FileEncoding::Plain;
    reply.bytes = reply.encoding == FileEncoding::Packed ? packed : picture;
}

std::optional<s_netmsg_file_reply> ProvidePicture(s_netmsg_file_reply reply)
{
    const auto asked = s_netmsg_FromJson<s_netmsg_picture_info>(reply.request.m_ask_data_value);
    if (!asked)
        return std::nullopt;
    m_a_ObjPict_StoreReceived(asked->address, asked->byPictIndx_zb);
    const auto picture = m_a_ObjPict_ReadFileToVector(asked->address, asked->byPictIndx_zb);

    s_netmsg_picture_answer answer;
    // A picture above the size limit is reported as absent. The tests below rely on this flag,
    // because it also guards the access to an empty optional.
    answer.file_exists_on_server = picture && picture->size() <= kMaxNetFileSize;
    // Length and CRC are those of the unpacked picture, so the client must compute them before any
    // packing.
    answer.file_is_similar = answer.file_exists_on_server && asked->m_crc_filled &&
                             asked->m_pic_len == quint32(picture->size()) && asked->m_crc_all == Crc16Ccitt(*picture);
    // Otherwise the reply keeps its empty bytes, and the opening record alone carries the answer.
    if (answer.file_exists_on_server && !answer.file_is_similar)
        PutPicture(reply, *picture);
    reply.request.m_answer_data_value = s_netmsg_ToJson(answer);
    return reply;
}

// Compares numbers instead of casting the peer's value to the enumeration, so an unknown command
// ends as Failed.
PictureCommand::Outcome Run(const s_netmsg_np_command& command)
{
    using enum PictureCommand::Kind;
    if (command.m_command == qint32(DeleteAll))
        return ObjPict_RunObjectCommand({DeleteAll, command.Delete_NP});
    if (command.m_command == qint32(MoveAll))
        return ObjPict_RunObjectCommand({MoveAll, command.Rename_NP_old, command.Rename_NP_new});
    return PictureCommand::Outcome::Failed;
}

} // namespace

ServerFiles::ServerFiles(CThread_server_of_ZV2plus& server, const ReferenceData& data, OperatorInterface& ui)
    : m_server(server), m_data(data), m_ui(ui)
{
    m_worker.Start();
}

void ServerFiles::RunAside(std::function<void()> work)
{
    // Counted before posting, so that jobs still waiting in the queue count towards the limit too.
    ++m_unfinishedJobs;
    m_worker.Post([this, work = std::move(work)] {
        work();
        --m_unfinishedJobs;
    });
}

void ServerFiles::s_netmsg_ServePendingAsks()
{
    auto reply = m_unfinishedJobs < kMaxUnfinishedJobs ? m_server.Files().TakePendingAsk() : std::nullopt;
    // No request gives the index none, which matches no branch. A request for an index without a
    // branch is taken from the inbox and gets no reply.
    const e_filename_index index = reply ? reply->request.m_fileindex : e_filename_index_none;
    if (index == e_filename_index_fileExample1) {
        reply->bytes = QByteArray(kExampleFileSize, kExampleFileByte);
        m_server.StartFileReply(*reply);
    } else if (index == e_filename_index_lamp_image_shot) {
        ProvideLamps(*reply);
    } else if (index == e_filename_index_object_picture) {
        RunAside([this, reply] {
            if (const auto picture = ProvidePicture(*reply))
                m_server.StartFileReply(*picture);
        });
    }
}

void ServerFiles::ProvideLamps(s_netmsg_file_reply reply)
{
    // Noted before any check, so a client counts as working even when its lamps are current or its
    // digest is unreadable.
    m_connectionsAtWork.insert(reply.connection);
    const quint8 client = m_server.WsNumOfConnection(reply.connection);
    const auto theirs = s_netmsg_FromJson<s_netmsg_base_digest>(reply.request.m_ask_data_value);
    const auto ours = m_a_ConditionsNP_lampsyncro_bin_Make_CRC_list(m_data.m_Objects, m_data.m_a_ObjGroups, client);
    // Both have values by the third test, so it compares the digests themselves. Equal digests end
    // here without a reply.
    if (!theirs || !ours || theirs == ours)
        return;
    const QByteArray lamps =
        m_a_ConditionsNP_lampsyncro_bin_MakeObjectsList(m_data.m_Objects, m_data.m_a_ObjGroups, client);
    reply.bytes = ARCH::LZ::Compress(lamps, ARCH::LZ::Mode::Raw);
    reply.encoding = FileEncoding::Packed;
    m_server.StartFileReply(reply);
}

std::set<quint8> ServerFiles::ClientsAtWork()
{
    std::set<quint8> clients;
    // Erases and collects in one pass. A connection with the number 0 is dropped, and only another
    // request for lamps brings it back.
    std::erase_if(m_connectionsAtWork, [&](s_native_conn_key connection) {
        const quint8 client = m_server.WsNumOfConnection(connection);
        if (client != 0)
            clients.insert(client);
        return client == 0;
    });
    return clients;
}

void ServerFiles::TakeClientPictures()
{
    if (const auto file = m_unfinishedJobs < kMaxUnfinishedJobs ? m_server.Files().TakePushedFile() : std::nullopt)
        RunAside([this, file] { StorePushedPicture(*file); });
}

void ServerFiles::StorePushedPicture(const s_netmsg_file_reply& file)
{
    // The target stands in the answer value, because s_file_send_state clears the ask value before
    // sending.
    const auto target = s_netmsg_FromJson<s_netmsg_new_picture>(file.request.m_answer_data_value);
    if (!target || target->client_sets_new_picture != 1 || !target->address.IsValid() ||
        target->byPictIndx_zb > kLastPictureIndex || file.encoding != FileEncoding::Packed)
        return;
    // Bytes that cannot be unpacked become an empty picture, which is dropped and so never
    // replaces a stored one.
    const QByteArray picture = file.Content().value_or(QByteArray());
    if (picture.isEmpty())
        return;
    // The client is never told what became of its picture, so somebody here must be.
    if (const Status stored = SaveObjectPictureFile(target->address, target->byPictIndx_zb, picture); !stored)
        m_ui.Notify({stored.Reason()});
}

void ServerFiles::RunObjectCommands()
{
    // Behind the pictures that are being stored: a command may concern one of them.
    for (const ClientObjectCommand& asked : m_server.ObjectCommands().Take()) {
        // The job limit is not tested here, so many commands can push the counter past it and hold
        // back picture work until they are done.
        RunAside([this, asked] {
            // A command without permission is not run, but its client still gets an answer, the
            // same as for a failed one.
            const auto outcome = asked.permitted ? Run(asked.command) : PictureCommand::Outcome::Failed;
            const s_netmsg_answer answer{qint32(outcome), asked.command.m_command};
            m_server.Send(asked.connection, e_netcmd_answer, s_netmsg_ToText(answer));
        });
    }
}
