#include "tests/support/temp_installation.h"

#include "platform/storage/installation.h"

#include <QDir>

TempInstallation::TempInstallation()
    : m_folder(QDir::temp().filePath("zorvan-XXXXXX")), m_previous(qgetenv("ZORVAN_HOME"))
{
    qputenv("ZORVAN_HOME", QFile::encodeName(Folder()));
    if (!m_folder.isValid() || !platform::CreateInstallationFolder())
        qFatal("cannot create a temporary installation folder");
}

TempInstallation::~TempInstallation()
{
    qputenv("ZORVAN_HOME", m_previous);
}
