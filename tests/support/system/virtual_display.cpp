#include "tests/support/system/virtual_display.h"

#include <gtest/gtest.h>

VirtualDisplay::VirtualDisplay()
{
    // It picks a free number and prints it when it is ready.
    m_server.start("Xvfb", {"-displayfd", "1", "-nolisten", "tcp", "-noreset", "-screen", "0", "1280x1024x24"});
    while (!m_server.canReadLine() && m_server.waitForReadyRead()) {
    }
    EXPECT_TRUE(m_server.canReadLine()) << "Xvfb: " << qPrintable(m_server.errorString());
    qputenv("DISPLAY", ':' + m_server.readLine().trimmed());
    qputenv("ZORVAN_TEST_DISPLAY", "xcb");
}

VirtualDisplay::~VirtualDisplay()
{
    End();
    for (const char* name : {"DISPLAY", "ZORVAN_TEST_DISPLAY"}) {
        if (m_before.contains(name))
            qputenv(name, m_before.value(name).toLocal8Bit());
        else
            qunsetenv(name);
    }
}

void VirtualDisplay::End()
{
    m_server.terminate();
    m_server.waitForFinished();
}
