#include "tests/support/run_tests.h"

#include <QApplication>

int main(int argc, char** argv)
{
    // The windows are real but need no display. ZORVAN_TEST_DISPLAY=xcb shows them.
    qputenv("QT_QPA_PLATFORM", qEnvironmentVariable("ZORVAN_TEST_DISPLAY", "offscreen").toLatin1());
    const QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    return RunTests(argc, argv);
}
