#pragma once

#include "station/network/workstations/files/file_pieces.h"

class Progress;
class WorkstationLink;

struct AskedFile {
    enum class Outcome { NoSuchIndex, NoAnswer, Stopped, Received, BrokenOff };

    Outcome outcome = Outcome::NoAnswer;
    s_netmsg_file_reply file = {};
};

/// Asks the other end of a connection for a file, and waits for it while the event loop runs.
AskedFile s_netmsg_AskFile(WorkstationLink& link, s_native_conn_key connection, e_filename_index index,
                           const Json::Value& askValue, Progress& progress);
