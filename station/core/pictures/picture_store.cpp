#include "station/core/pictures/picture_store.h"

#include "common/bytes/crc16.h"
#include "platform/storage/files.h"
#include "station/core/object_pictures.h"
#include "station/core/operator_interface.h"
#include "station/core/pictures/lz_chain.h"
#include "station/core/settings/program_settings.h"

#include <QDir>
#include <QFileInfo>

namespace {

using namespace std::chrono_literals;

/// The server takes one file at a time from a client.
constexpr std::chrono::milliseconds kPushPause = 2s;
constexpr std::chrono::milliseconds kAnswerTimeout = 10s;

bool IsPictureAddress(s_ObjAddr address, int index)
{
    return address.IsValid() && index >= 0 && index <= kLastPictureIndex;
}

QFileInfoList PictureFiles(s_ObjAddr address)
{
    const QFileInfo first(ObjectPicturePath(address, 0));
    return first.dir().entryInfoList({first.fileName().section('#', 0, 0) + "#*"}, QDir::Files);
}

bool DeletePictureFiles(s_ObjAddr address)
{
    bool all = address.IsValid();
    for (const QFileInfo& file : PictureFiles(address))
        all = QFile::remove(file.filePath()) && all;
    return all;
}

bool MovePictureFiles(s_ObjAddr from, s_ObjAddr to)
{
    if (!from.IsValid() || from == to || !DeletePictureFiles(to))
        return false;
    bool all = true;
    for (const QFileInfo& file : PictureFiles(from)) {
        bool isIndex = false;
        const int index = file.fileName().section('#', 1).toInt(&isIndex);
        if (isIndex)
            all = platform::RenameOver(file.filePath(), ObjectPicturePath(to, index)) && all;
    }
    return all;
}

} // namespace

std::optional<QByteArray> m_a_ObjPict_ReadFileToVector(s_ObjAddr address, int index)
{
    if (!IsPictureAddress(address, index))
        return std::nullopt;
    const auto bytes = platform::ReadFile(ObjectPicturePath(address, index), kMaxPictureSize);
    return bytes ? std::optional(*bytes) : std::nullopt;
}

std::optional<PictureInfo> m_a_ObjPict_ReadFile(s_ObjAddr address, int index)
{
    const auto bytes = m_a_ObjPict_ReadFileToVector(address, index);
    return bytes ? std::optional(PictureInfo{bytes->size(), Crc16Ccitt(*bytes)}) : std::nullopt;
}

bool m_a_ObjPict_StoreReceived(s_ObjAddr address, int index)
{
    const auto packed = m_a_ObjPict_ReadFileToVector(address, index);
    const auto content = packed ? s_LzChainUnpacker::Unpack(*packed, kMaxPictureSize) : std::nullopt;
    return content && SaveObjectPictureFile(address, index, *content);
}

PictureCommand::Outcome ObjPict_RunObjectCommand(const PictureCommand& command)
{
    using enum PictureCommand::Kind;
    const bool done = (command.kind == DeleteAll && DeletePictureFiles(command.address)) ||
                      (command.kind == MoveAll && MovePictureFiles(command.address, command.newAddress));
    return done ? PictureCommand::Outcome::Done : PictureCommand::Outcome::Failed;
}

ObjectPictureStore::ObjectPictureStore(const s_ProgramSettings& settings, OperatorInterface& ui)
    : m_settings(settings), m_ui(ui), m_pushPause([this] { PushNext(); })
{
}

Status ObjectPictureStore::m_a_ObjPict_SetPicture(s_ObjAddr address, int index, const QByteArray& bytes, bool push)
{
    const quint8 workstation = m_settings.GetWorkStation();
    if (!IsPictureAddress(address, index))
        return Failure{"Неверный номер объекта или схемы"};
    if (WsNum_IsStandalone(workstation))
        return Failure{"Автономная рабочая станция не хранит схемы объектов"};
    if (WsNum_IsServer(workstation) || !push)
        return SaveObjectPictureFile(address, index, bytes);

    if (!IsLinked())
        return Failure{"Нет связи с сервером"};
    if (bytes.isEmpty())
        return Failure{"Файл схемы пуст"};
    m_pushes.push_back({address, index, bytes});
    if (!m_pushPause.IsActive())
        PushNext();
    return {};
}

Status ObjectPictureStore::m_a_ObjPict_SetPictureFromFile(s_ObjAddr address, int index, const QString& sourcePath,
                                                          bool push)
{
    const auto bytes = platform::ReadFile(sourcePath, kMaxPictureSize);
    if (!bytes)
        return Failure{bytes.Reason()};
    return m_a_ObjPict_SetPicture(address, index, *bytes, push);
}

bool ObjectPictureStore::m_a_ObjPict_DeleteAll(s_ObjAddr address, bool wait)
{
    return Run({PictureCommand::Kind::DeleteAll, address}, wait);
}

bool ObjectPictureStore::m_a_ObjPict_MoveAll(s_ObjAddr from, s_ObjAddr to, bool wait)
{
    return Run({PictureCommand::Kind::MoveAll, from, to}, wait);
}

bool ObjectPictureStore::Run(const PictureCommand& command, bool wait)
{
    const quint8 workstation = m_settings.GetWorkStation();
    if (WsNum_IsServer(workstation))
        return ObjPict_RunObjectCommand(command) == PictureCommand::Outcome::Done;
    if (!WsNum_IsClient(workstation) || !IsLinked())
        return false;
    ApplyToWaitingPushes(command);
    m_link->SendPictureCommand(command);
    return !wait || WaitForAnswer(command.kind);
}

/// Pictures that still wait reach the server after the command, and must not appear under an address that is gone.
void ObjectPictureStore::ApplyToWaitingPushes(const PictureCommand& command)
{
    if (command.kind == PictureCommand::Kind::DeleteAll)
        std::erase_if(m_pushes, [&](const WaitingPush& push) { return push.address == command.address; });
    for (WaitingPush& push : m_pushes) {
        if (push.address == command.address)
            push.address = command.newAddress;
    }
}

bool ObjectPictureStore::WaitForAnswer(PictureCommand::Kind kind)
{
    const auto progress = m_ui.StartProgress({.caption = "Ожидание ответа от сервера"});
    const auto start = platform::MonotonicNow();
    std::optional<PictureCommand::Outcome> answer;
    progress->WaitForFlag(kAnswerTimeout, [&] {
        progress->SetPercent(int(100 * (platform::MonotonicNow() - start) / kAnswerTimeout));
        answer = m_link ? m_link->ClientAnswer_Get(kind) : PictureCommand::Outcome::Failed;
        return answer.has_value();
    });
    return answer == PictureCommand::Outcome::Done;
}

void ObjectPictureStore::PushNext()
{
    if (m_pushes.empty())
        return;
    // While the link is down the pictures wait for it.
    if (IsLinked()) {
        const WaitingPush next = std::move(m_pushes.front());
        m_pushes.pop_front();
        m_link->PushPicture(next.address, next.index, next.bytes);
    }
    m_pushPause.StartOnce(kPushPause);
}
