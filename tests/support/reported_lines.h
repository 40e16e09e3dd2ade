#pragma once

#include <QStringList>

/// Catches what the programs report, in the place of the terminal, for as long as it lives. One at a time.
class ReportedLines {
public:
    ReportedLines();
    ~ReportedLines();
    Q_DISABLE_COPY_MOVE(ReportedLines)

    /// Those that contain `part`, oldest first.
    QStringList With(const QString& part) const;

private:
    QtMessageHandler m_usual;
};
