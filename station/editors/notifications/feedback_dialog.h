#pragma once

#include "common/obj_addr.h"
#include "station/notify/feedback_commands.h"
#include "station/widgets/form_dialog.h"

class CZV3ObjectsList;
class PanelFeedback;

/// Sends the operator's commands to an object's panel. Modeless: made once, then shown and hidden.
/// It takes the console's current object when it opens and on F10, and commands only the object that it shows.
class CSendFeedbackMessDialog : public FormDialog {
    Q_OBJECT

public:
    /// `currentOperator` is the live record of the station's state.
    CSendFeedbackMessDialog(QWidget* parent, const CZV3ObjectsList& objects, const s_OperatorRecord& currentOperator,
                            std::function<s_ObjAddr()> currentObject, PanelFeedback& feedback);

    /// Takes the current object anew.
    void FillCommandButtons();

    void done(int result) override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    QLayout* MakeHeading();
    QGroupBox* MakeNumberedCommands();
    QGroupBox* MakeZones();
    QPushButton* MakeCommandButton(const QString& name, const QString& caption, OperatorCommand command,
                                   quint8 number = 0);
    void Send(OperatorCommand command, quint8 number);
    quint16 ZoneMask() const;

    const CZV3ObjectsList& m_objects;
    const s_OperatorRecord& m_operator;
    const std::function<s_ObjAddr()> m_currentObject;
    PanelFeedback& m_feedback;

    s_ObjAddr m_shown;
    QLabel* m_caption = nullptr;
    QLabel* m_name = nullptr;
    QLabel* m_comment = nullptr;
    std::vector<QCheckBox*> m_zones;
    std::vector<std::pair<QPushButton*, OperatorCommand>> m_commandButtons;
};
