#pragma once

#include "station/console/dialogs/console_dialogs.h"
#include "station/console/frame/main_frame.h"
#include "station/console/lamps/lamp_panel.h"
#include "station/console/loader/loader_dialog.h"
#include "station/console/view/journal_panes.h"
#include "station/console/view/main_view.h"
#include "station/widgets/grids/item_view.h"
#include "station/widgets/window_operator.h"
#include "tests/support/runtime/running_station.h"
#include "tests/support/wait_for.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QAction>

/// A step that logs in with the operator offered.
inline auto LogIn(const QString& password = "1")
{
    return [password](QWidget& dialog) {
        Type(dialog, "password", password);
        Click(dialog, "ok");
    };
}

/// The station with its real windows, wired as the program wires them.
struct OpenConsole {
    explicit OpenConsole(const RuntimeOptions& options = {}) : station(options, &ui, &dialogs)
    {
        ui.SetOwner(&frame);
        dialogs.SetFrame(frame);
        QObject::connect(&frame, &CMainFrame::ExitConfirmed, [this] { ++exits; });
        frame.resize(1280, 1000);
        ShowWindow(frame);
    }

    ~OpenConsole() { station.runtime.Close(); }

    /// The emergency chief logs in.
    void Start()
    {
        ModalScript script;
        script.Dialog(LogIn());
        station.Start();
    }

    QAction& Button(const QString& name) { return Find<QAction>(frame, name); }

    WindowOperator ui;
    ConsoleDialogs dialogs;
    RunningStation station;
    CMainFrame frame{station.runtime};
    CZorvanNView& view = frame.View();
    QtLikeQAbstractItemView& grid = view.Panes().TopGrid();
    int exits = 0;
};
