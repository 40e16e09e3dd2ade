#pragma once

#include <QString>
#include <QTemporaryDir>

/// An empty installation folder that is the process's own while this object lives. Every test starts inside one;
/// make another to play a second workstation.
class TempInstallation {
public:
    TempInstallation();
    ~TempInstallation();

    QString Folder() const { return m_folder.path(); }
    QString Path(const QString& relativePath) const { return m_folder.filePath(relativePath); }

private:
    QTemporaryDir m_folder;
    QByteArray m_previous;
};
