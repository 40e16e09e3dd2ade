#pragma once

#include "common/threads/event_thread.h"
#include "station/network/workstations/files/file_pieces.h"

#include <atomic>
#include <set>

class CThread_server_of_ZV2plus;
class OperatorInterface;
class ReferenceData;

/// What the server does with files for its clients: gives them lamps and pictures, and changes pictures as they ask.
/// For the GUI thread. Pictures are read, packed and written on a thread of its own, so that no alarm waits for them.
class ServerFiles {
public:
    ServerFiles(CThread_server_of_ZV2plus& server, const ReferenceData& data, OperatorInterface& ui);

    /// Answers one request.
    void s_netmsg_ServePendingAsks();
    /// The clients that have asked for lamps since they logged in, as each does once it works.
    std::set<quint8> ClientsAtWork();
    /// Stores one picture that a client has sent.
    void TakeClientPictures();
    /// Carries out and answers all waiting commands.
    void RunObjectCommands();

private:
    void ProvideLamps(s_netmsg_file_reply reply);
    void StorePushedPicture(const s_netmsg_file_reply& file);
    void RunAside(std::function<void()> work);

    CThread_server_of_ZV2plus& m_server;
    const ReferenceData& m_data;
    OperatorInterface& m_ui;
    std::set<s_native_conn_key> m_connectionsAtWork;
    std::atomic<int> m_unfinishedJobs = 0;
    EventThread m_worker{"server pictures"};
};
