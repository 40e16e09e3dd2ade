#pragma once

#include "station/events/reports/reports.h"
#include "station/widgets/form_dialog.h"

class OperatorInterface;
class ReportPeriodPanel;

/// Sets up and starts the reports. The settings are stored before every action and however the window is closed.
/// Closing it breaks off a report that is under way.
class CFlexReportNewDialog : public FormDialog {
    Q_OBJECT

public:
    CFlexReportNewDialog(QWidget* parent, ReportSettings& settings, const ReportSources& sources,
                         OperatorInterface& ui);

    void done(int result) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QGroupBox* MakeFormatGroup();
    QGroupBox* MakeSimpleGroup();
    QLayout* MakeMessageConditions();
    QLayout* MakeObjectConditions();
    QGroupBox* MakeJournalGroup();
    QGroupBox* MakeSmsGroup();

    // Each of these controls shows and sets a member of the settings.
    QCheckBox* AddFlag(const QString& name, const QString& caption, bool& flag);
    NumberField* AddNumber(const QString& name, int maximum, quint8& number);
    QLayout* AddColumnFlags(const QString& name, s_RepColsList& columns);

    QPushButton* MakeReportButton(const QString& name, const QString& caption, ReportKind kind);
    void RunReport(ReportKind kind);

    void ContentToControls();
    void ControlsToContent();
    /// Stores the controls, runs `action` and shows the settings as they then are.
    void WithContent(const std::function<void()>& action);

    ReportSettings& m_settings;
    const ReportSources m_sources;
    OperatorInterface& m_ui;
    std::stop_source m_closed;

    std::vector<QPushButton*> m_reportButtons;
    std::vector<std::pair<QCheckBox*, bool*>> m_flags;
    std::vector<std::pair<NumberField*, quint8*>> m_numbers;
    QRadioButton* m_html = MakeRadio("html", "HTML");
    QRadioButton* m_excel = MakeRadio("excel", "Excel");
    QLineEdit* m_fragment = MakeEdit("fragment");
    QLineEdit* m_objectList = MakeEdit("objectList");
    QComboBox* m_sendWay = MakeCombo("sendWay");
    ReportPeriodPanel* m_period;
};

/// Opens the report window, one at a time, and keeps its settings for as long as the program runs.
class ReportLauncher {
public:
    ReportLauncher(StationState& state, const ReferenceData& data, OperatorInterface& ui)
        : m_state(state), m_data(data), m_ui(ui)
    {
    }

    /// Runs the window modally over the rows of a journal grid. Does nothing while it is open already, and
    /// says so on a workstation that may make no reports.
    void FlexReport_RunDialog(QWidget* parent, const JournalRowSource& rows);

private:
    StationState& m_state;
    const ReferenceData& m_data;
    OperatorInterface& m_ui;
    ReportSettings m_settings;
    bool m_open = false;
};
