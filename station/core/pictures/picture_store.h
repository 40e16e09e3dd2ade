#pragma once

#include "common/obj_addr.h"
#include "platform/result.h"
#include "platform/time/timer.h"

#include <QByteArray>

#include <deque>
#include <optional>

class OperatorInterface;
struct s_ProgramSettings;

constexpr int kLastPictureIndex = 99;
constexpr qint64 kMaxPictureSize = 256 * 1024 * 1024;

/// By these a client and its server tell whether they hold the same picture.
struct PictureInfo {
    qint64 length = 0;
    quint16 crc16 = 0;

    bool operator==(const PictureInfo&) const = default;
};

// This workstation's own files; nothing when the object has no such picture.
std::optional<QByteArray> m_a_ObjPict_ReadFileToVector(s_ObjAddr address, int index);
std::optional<PictureInfo> m_a_ObjPict_ReadFile(s_ObjAddr address, int index);

/// Replaces a picture file that is an lz chain container by its content. False when the file stays as it is.
bool m_a_ObjPict_StoreReceived(s_ObjAddr address, int index);

/// Concerns all pictures of an object. The numbers are those of the station network.
struct PictureCommand {
    enum class Kind : quint8 { DeleteAll = 1, MoveAll = 2 };
    enum class Outcome : quint8 { Done = 1, Failed = 2 };

    Kind kind = Kind::DeleteAll;
    s_ObjAddr address;
    s_ObjAddr newAddress = {}; ///< For `MoveAll`.
};

/// Carries a command out on this workstation's files, as the server does for a client.
PictureCommand::Outcome ObjPict_RunObjectCommand(const PictureCommand& command);

/// A client's way to the pictures on its server.
class PictureServerLink {
public:
    virtual ~PictureServerLink() = default;

    virtual bool IsConnected() const = 0;
    /// Packs the bytes and sends them as the object's new picture.
    virtual void PushPicture(s_ObjAddr address, int index, const QByteArray& bytes) = 0;
    /// Also forgets the answer to the previous command.
    virtual void SendPictureCommand(const PictureCommand& command) = 0;
    /// The server's answer to a command of that kind, once it has come.
    virtual std::optional<PictureCommand::Outcome> ClientAnswer_Get(PictureCommand::Kind kind) const = 0;
};

/// Changes objects' pictures: the server in its own folder, a client by asking the server. For the GUI thread.
class ObjectPictureStore {
public:
    ObjectPictureStore(const s_ProgramSettings& settings, OperatorInterface& ui);

    /// Null while there is none.
    void SetServerLink(PictureServerLink* link) { m_link = link; }

    /// With `push` a client sends the picture to the server; without it, it keeps a copy for itself.
    Status m_a_ObjPict_SetPicture(s_ObjAddr address, int index, const QByteArray& bytes, bool push);
    Status m_a_ObjPict_SetPictureFromFile(s_ObjAddr address, int index, const QString& sourcePath, bool push);

    // With `wait` a client waits up to ten seconds for the server's answer, under a progress window.
    bool m_a_ObjPict_DeleteAll(s_ObjAddr address, bool wait);
    /// The pictures that `to` had are deleted.
    bool m_a_ObjPict_MoveAll(s_ObjAddr from, s_ObjAddr to, bool wait);

private:
    struct WaitingPush {
        s_ObjAddr address;
        int index = 0;
        QByteArray bytes;
    };

    bool IsLinked() const { return m_link && m_link->IsConnected(); }
    bool Run(const PictureCommand& command, bool wait);
    void ApplyToWaitingPushes(const PictureCommand& command);
    bool WaitForAnswer(PictureCommand::Kind kind);
    void PushNext();

    const s_ProgramSettings& m_settings;
    OperatorInterface& m_ui;
    PictureServerLink* m_link = nullptr;
    std::deque<WaitingPush> m_pushes;
    platform::Timer m_pushPause;
};
