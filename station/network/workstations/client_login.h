#pragma once

#include "station/network/workstations/net_messages.h"

#include <functional>

class CThread_client_of_ZV2plus;
class Progress;

/// One attempt of a client to reach its server: connects afresh and sends the account up to five times, waiting longer
/// the later the `attempt` (from 0) is. The progress window shows how it goes, and why the server refuses.
///
/// Gives the path of the server's database; nothing after a failure, and once the operator has pressed stop or the
/// program `isClosing`.
std::optional<QString> LogInToServer(CThread_client_of_ZV2plus& client, const s_netmsg_ws_account& account, int attempt,
                                     Progress& progress, const std::function<bool()>& isClosing);
