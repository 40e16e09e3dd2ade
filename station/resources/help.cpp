#include "station/resources/help.h"

#include <QFile>

QString ConsoleHelpText()
{
    Q_INIT_RESOURCE(help);
    QFile file(":/console_help.txt");
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}
