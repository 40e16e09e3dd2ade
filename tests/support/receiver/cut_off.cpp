#include "tests/support/receiver/cut_off.h"

#include <QAbstractSocket>

#include <netinet/in.h>
#include <sys/socket.h>

void SetCutOff(const QAbstractSocket& connection, bool cutOff)
{
    // No packet arrives with so long a life left. Unlike a socket filter, this needs no privilege.
    const int leastTtl = cutOff ? 255 : 0;
    if (::setsockopt(static_cast<int>(connection.socketDescriptor()), IPPROTO_IP, IP_MINTTL, &leastTtl,
                     sizeof leastTtl))
        qFatal("cannot filter the connection from port %d", connection.localPort());
}
