#pragma once

#include <QProcess>

/// An X server of the test's own. The programs that are started while it exists put their windows on it.
class VirtualDisplay {
public:
    VirtualDisplay();
    ~VirtualDisplay();

    /// As at a logout. Returns once the server has gone.
    void End();

private:
    const QProcessEnvironment m_before = QProcessEnvironment::systemEnvironment();
    QProcess m_server;
};
