#include "tests/support/windows/screenshot.h"

#include <QCoreApplication>
#include <QDir>
#include <QWidget>

#include <gtest/gtest.h>

void SaveScreenshot(QWidget& window, const QString& name)
{
    QCoreApplication::processEvents();
    const QPixmap picture = window.grab();
    if (const QString folder = qEnvironmentVariable("ZORVAN_SCREENSHOTS"); !folder.isEmpty()) {
        EXPECT_TRUE(picture.save(QDir(folder).filePath(name + ".png")));
    }
}
