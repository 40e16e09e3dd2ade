#pragma once

#include "station/events/archive/saved_log_array.h"
#include "station/widgets/form_dialog.h"

#include <stop_token>

class CSavedLogGridModel;
class OperatorInterface;
class QtLikeQAbstractItemView;
class ReferenceData;
class ReportLauncher;
class StationState;

/// The modeless window for saved journals. It deletes itself when it is closed: hold it in a QPointer, and end it with
/// `close()`.
class CSavedLogViewDialog : public FormDialog {
    Q_OBJECT

public:
    CSavedLogViewDialog(QWidget* parent, const StationState& state, const ReferenceData& data, OperatorInterface& ui,
                        ReportLauncher& reports);
    ~CSavedLogViewDialog() override;

    void done(int result) override;
    /// After a reload, during which its cells are empty.
    void Repaint() { emit m_rows.RowsChanged(); }

private:
    /// For a command that runs the event loop, in which the station may close this window.
    QPushButton* MakeWaitingButton(const QString& name, const QString& caption, std::function<void()> command);
    void OnLoad();
    void OnSortByObject();
    void ShowCaption();

    const StationState& m_state;
    OperatorInterface& m_ui;
    CSavedLogArray m_rows;
    bool m_inCommand = false;
    std::stop_source m_closed;

    QWidget* m_commands = new QWidget;
    NumberField* m_number = new NumberField("number", 0, 65535);
    NumberField* m_partition = new NumberField("partition", 0, 99);
    QtLikeQAbstractItemView* m_grid;
    CSavedLogGridModel* m_model;
};
