#pragma once

#include "common/threads/event_thread.h"
#include "common/threads/tick_timer.h"
#include "station/core/pictures/picture_store.h"
#include "station/network/workstations/net_messages.h"

class CThread_client_of_ZV2plus;

/// What a client does with files: fetches lamps and pictures from the server, and sends it new pictures. For the GUI
/// thread.
class ClientFiles final : public PictureServerLink {
public:
    ClientFiles(CThread_client_of_ZV2plus& client, OperatorInterface& ui);

    /// The server answers, with all lamps, only when its own digest differs.
    void SendBaseDigestToServer(const s_netmsg_base_digest& digest);
    /// The packed lamps, once they have come.
    std::optional<QByteArray> TakeServerLamps();

    /// Brings this workstation's copy of a picture up to date, under a progress window. A failure leaves the old copy.
    Status DownloadPicture(s_ObjAddr address, int index);
    bool IsDownloading() const { return m_downloading; }

    /// Answers one request of the server.
    void s_netmsg_ServePendingAsks();

    bool IsConnected() const override;
    void PushPicture(s_ObjAddr address, int index, const QByteArray& bytes) override;
    void SendPictureCommand(const PictureCommand& command) override;
    std::optional<PictureCommand::Outcome> ClientAnswer_Get(PictureCommand::Kind kind) const override;

private:
    CThread_client_of_ZV2plus& m_client;
    OperatorInterface& m_ui;
    // Of two requests that wait together the server drops the one for the picture, so they are kept apart.
    bool m_downloading = false;
    s_TickTimer m_sinceDigest;
    EventThread m_packer{"client pictures"};
};
