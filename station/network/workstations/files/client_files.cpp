#include "station/network/workstations/files/client_files.h"

#include "station/core/codec/lz.h"
#include "station/core/object_pictures.h"
#include "station/core/operator_interface.h"
#include "station/network/workstations/files/file_asker.h"
#include "station/network/workstations/station_client.h"

#include <QScopedValueRollback>

namespace {

constexpr auto kDigestServedWithin = 1s;
constexpr char kExampleFileByte = 0x55;

s_netmsg_picture_info OwnCopy(s_ObjAddr address, int index)
{
    const auto file = m_a_ObjPict_ReadFile(address, index);
    const PictureInfo info = file.value_or(PictureInfo{});
    return {file.has_value(), quint32(info.length), info.crc16, address, quint8(index)};
}

} // namespace

ClientFiles::ClientFiles(CThread_client_of_ZV2plus& client, OperatorInterface& ui) : m_client(client), m_ui(ui)
{
    m_packer.Start();
}

void ClientFiles::SendBaseDigestToServer(const s_netmsg_base_digest& digest)
{
    if (!IsConnected() || m_downloading)
        return;
    m_client.s_netmsg_SendFileAsk(m_client.Connection(), e_filename_index_lamp_image_shot, s_netmsg_ToJson(digest));
    m_sinceDigest.Start(kDigestServedWithin);
}

std::optional<QByteArray> ClientFiles::TakeServerLamps()
{
    const auto file =
        m_client.Files().s_netmsg_TakeReceivedFile(m_client.Connection(), e_filename_index_lamp_image_shot);
    return file && file->encoding == FileEncoding::Packed ? std::optional(file->bytes) : std::nullopt;
}

Status ClientFiles::DownloadPicture(s_ObjAddr address, int index)
{
    const Failure failure{"Не удалось скачать файл с сервера"};
    if (!IsConnected() || index < 0 || index > kLastPictureIndex)
        return failure;
    const auto progress = m_ui.StartProgress({.caption = "Скачивание файла с сервера"});
    const QScopedValueRollback downloading(m_downloading, true);
    if (!progress->WaitForFlag(kDigestServedWithin, [this] { return m_sinceDigest.IsExpired(); }))
        return failure;
    const s_netmsg_picture_info ownCopy = OwnCopy(address, index);
    const auto [outcome, file] = s_netmsg_AskFile(m_client, m_client.Connection(), e_filename_index_object_picture,
                                                  s_netmsg_ToJson(ownCopy), *progress);
    const auto answer = s_netmsg_FromJson<s_netmsg_picture_answer>(file.request.m_answer_data_value);
    if (outcome != AskedFile::Outcome::Received || !answer)
        return failure;
    // A copy of what the server no longer has is the plan of an object that has been deleted or renumbered since.
    if (!answer->file_exists_on_server)
        return ownCopy.m_crc_filled ? Status(failure) : Status();
    if (answer->file_is_similar)
        return {};
    const auto picture = file.Content();
    return picture ? SaveObjectPictureFile(address, index, *picture) : Status(failure);
}

void ClientFiles::s_netmsg_ServePendingAsks()
{
    auto reply = m_client.Files().TakePendingAsk();
    if (!reply || reply->request.m_fileindex != e_filename_index_fileExample1)
        return;
    reply->bytes = QByteArray(kExampleFileSize, kExampleFileByte);
    m_client.StartFileReply(*reply);
}

bool ClientFiles::IsConnected() const
{
    return m_client.IsAuthorised();
}

void ClientFiles::PushPicture(s_ObjAddr address, int index, const QByteArray& bytes)
{
    const s_netmsg_new_picture target{.address = address, .byPictIndx_zb = quint8(index)};
    const s_netmsg_file_ask request{QUuid::createUuid(), e_filename_index_object_picture, {}, s_netmsg_ToJson(target)};
    // Packing a large picture takes seconds.
    m_packer.Post([this, request, bytes] {
        const auto send = [&](const QByteArray& packed) {
            return m_client.s_netmsg_SendFileReply({m_client.Connection(), request, packed, FileEncoding::Packed});
        };
        if (bytes.size() > kMaxNetFileSize || !send(ARCH::LZ::Compress(bytes, ARCH::LZ::Mode::Raw)))
            m_ui.Notify({"Файл схемы слишком велик для передачи на сервер"});
        else if (!IsConnected())
            m_ui.Notify({"Схема не передана: нет связи с сервером"});
    });
}

void ClientFiles::SendPictureCommand(const PictureCommand& command)
{
    const auto number = qint32(command.kind);
    m_client.SendObjectCommand(command.kind == PictureCommand::Kind::DeleteAll
                                   ? s_netmsg_np_command{.m_command = number, .Delete_NP = command.address}
                                   : s_netmsg_np_command{number, command.address, command.newAddress});
}

std::optional<PictureCommand::Outcome> ClientFiles::ClientAnswer_Get(PictureCommand::Kind kind) const
{
    using enum PictureCommand::Outcome;
    const auto answer = m_client.LastAnswer();
    if (answer && answer->m_command_answered == qint32(kind))
        return answer->m_answer == qint32(Done) ? Done : Failed;
    return IsConnected() ? std::nullopt : std::optional(Failed);
}
