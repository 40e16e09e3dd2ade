#pragma once

#include "station/editors/tools/while_visible.h"
#include "station/network/workstations/workstation_link.h"
#include "station/widgets/form_dialog.h"

/// Draws connections, a row for each: two traffic lamps, the workstation's number and three lines of text.
class CInOutIndicatorWidgetNew : public QWidget {
public:
    void SetRows(std::vector<ConnectionRow> rows);

private:
    void paintEvent(QPaintEvent* event) override;

    std::vector<ConnectionRow> m_rows;
};

/// "Сетевые подключения": the server's connections with its clients, or a client's with its server. Made once, hidden;
/// it stores its place when it is destroyed.
class CNetSpyDialog : public FormDialog {
public:
    using RowSource = std::function<std::vector<ConnectionRow>(ConnectionChoice)>;

    CNetSpyDialog(QWidget* parent, RowSource source);
    ~CNetSpyDialog() override;

private:
    QRadioButton* MakeChoice(ConnectionChoice choice, const QString& name, const QString& caption);
    void Refresh();

    const RowSource m_source;
    ConnectionChoice m_choice = ConnectionChoice::All;
    CInOutIndicatorWidgetNew* m_table;
    WhileVisible m_refresh;
};
