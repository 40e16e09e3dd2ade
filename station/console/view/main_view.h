#pragma once

#include "station/console/view/commands.h"
#include "station/console/view/view_tool.h"

#include <QWidget>

class CLoaderDialog;
class CNewLampDialog;
class CWatcherGridModel;
class JournalGridModel;
class JournalPanes;
class ObjectPane;
class StationRuntime;

/// What the operator works in: the journal, the open alarms and the selected object's description, with the lamp
/// panel, the Loader and the tool windows around them. It draws and takes commands; the station itself is the runtime.
class CZorvanNView : public QWidget {
    Q_OBJECT

public:
    /// `runtime` must outlive the view.
    CZorvanNView(StationRuntime& runtime, QWidget* frame);
    ~CZorvanNView() override;

    StationRuntime& Runtime() const { return m_runtime; }
    CommandTable& Commands() { return m_commands; }
    /// The commands that need the database are available.
    bool IsReady() const;

    JournalPanes& Panes() const { return *m_panes; }
    ObjectPane& Description() const;
    CNewLampDialog& Lamps() const { return *m_lamps; }
    CLoaderDialog& Loader() const { return *m_loader; }

    /// The registered object whose description is shown; otherwise the null address.
    s_ObjAddr SelectedObject() const { return m_selected; }
    void ShowObjectDescription(s_ObjAddr address);
    /// Shows the description and puts the lamp cursor on the object.
    void SelectObject(s_ObjAddr address);
    /// Brings up the picture window, for an object that need not be the selected one.
    void ShowObjectPicture(s_ObjAddr address);

    /// Keeps the lamp panel out of the way while `ask` shows a dialog. Returns its answer.
    bool AskWithLampsHidden(const std::function<bool()>& ask);

    void OnHotKey(HotKey key);
    /// The tool window in which something is being edited; null when there is none.
    QWidget* EditingWindow() const;
    /// Asks whether to leave the program. After a Yes it is for the caller to close the runtime.
    bool CloseProgram();

    /// The technician's code was given on the command line. Only the clock's status sheet shows it.
    bool IsServiceView() const { return m_serviceView; }
    void SetServiceView(bool on) { m_serviceView = on; }

signals:
    /// The Loader was closed while it was all that worked.
    void ExitRequested();

private:
    void BindCommands();
    void ConnectJournal();
    void ConnectRowActions(JournalGridModel& model);
    void ConnectLamps();
    void ConnectRuntime();

    void OnWorkStarted();
    void OnWorkStopping();
    void PlaceLamps();
    void BringLampsBack();

    StationRuntime& m_runtime;
    CommandTable m_commands{this};
    JournalPanes* m_panes;
    std::unique_ptr<CNewLampDialog> m_lamps;
    std::unique_ptr<CLoaderDialog> m_loader;
    std::vector<std::unique_ptr<ViewTool>> m_tools;

    s_ObjAddr m_selected;
    bool m_lampsPlaced = false;
    bool m_serviceView = false;
};
