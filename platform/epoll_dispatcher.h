#pragma once

class QThread;

namespace platform {

/// For a thread with thousands of sockets, before each start: its event loop then visits only those that have news.
/// Qt's own loops hand every socket to the system again for each wait, which is milliseconds a packet.
/// That loop always serves sockets and timers, whatever QEventLoop flags would exclude. Should the system refuse to
/// make it, the thread keeps Qt's.
void PrepareForManySockets(QThread& thread);

} // namespace platform
