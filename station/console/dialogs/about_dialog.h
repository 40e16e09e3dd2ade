#pragma once

#include "station/widgets/form_dialog.h"

class StationState;

/// "О программе": the edition and its build date. The red shield unfolds the rights of the workstation and of the
/// operator.
class CAboutDlg : public FormDialog {
public:
    CAboutDlg(QWidget* parent, const StationState& state);

private:
    void OnedRedShield();

    QWidget* m_rights = new QWidget;
};
