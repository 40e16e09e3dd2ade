#include "tests/support/pseudo_terminal.h"

#include "platform/storage/installation.h"
#include "tests/support/wait_for.h"

#include <QFile>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <termios.h>
#include <unistd.h>

#include <cstdlib>

PseudoTerminal::PseudoTerminal(const QString& name)
    // A serial port is locked machine-wide by its base name, so the name must differ between tests.
    : m_link(platform::InstallationPath(QString("%1-%2").arg(name).arg(::getpid())))
{
    Plug();
}

void PseudoTerminal::Plug()
{
    m_deviceEnd = ::posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (m_deviceEnd < 0 || ::grantpt(m_deviceEnd) != 0 || ::unlockpt(m_deviceEnd) != 0)
        qFatal("cannot create a pseudo-terminal");
    const char* path = ::ptsname(m_deviceEnd);

    // Holding the port's end open keeps the line raw and free of hang-ups while the code under test has it closed.
    m_portEnd = ::open(path, O_RDWR | O_NOCTTY | O_CLOEXEC);
    termios mode{};
    ::tcgetattr(m_portEnd, &mode);
    ::cfmakeraw(&mode);
    ::tcsetattr(m_portEnd, TCSANOW, &mode);
    QFile::link(path, m_link);
}

void PseudoTerminal::Unplug()
{
    if (m_deviceEnd < 0)
        return;
    QFile::remove(m_link);
    ::close(std::exchange(m_portEnd, -1));
    ::close(std::exchange(m_deviceEnd, -1));
}

void PseudoTerminal::Write(const QByteArray& bytes)
{
    qint64 written = 0;
    const bool complete = WaitFor([&] {
        written += std::max<qint64>(0, ::write(m_deviceEnd, bytes.constData() + written, bytes.size() - written));
        return written == bytes.size();
    });
    EXPECT_TRUE(complete) << "nobody reads the serial line";
}

QByteArray PseudoTerminal::ReadAvailable()
{
    QByteArray bytes;
    char block[4096];
    for (ssize_t count = 0; (count = ::read(m_deviceEnd, block, sizeof block)) > 0;)
        bytes.append(block, static_cast<int>(count));
    return bytes;
}
