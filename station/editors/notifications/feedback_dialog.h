#pragma once

#include "common/obj_addr.h"
#include "station/events/commands/panel_commands.h"
#include "station/objects/object_names.h"
#include "station/widgets/form_dialog.h"

/// Sends the operator's commands to an object's panel. Modeless: made once, then shown and hidden.
/// It takes the console's current object when it opens and on F10, and commands only the object that it shows.
class CSendFeedbackMessDialog : public FormDialog {
    Q_OBJECT

public:
    CSendFeedbackMessDialog(QWidget* parent, const EventContext& context, std::function<s_ObjAddr()> currentObject);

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

    const EventContext& m_context;
    const std::function<s_ObjAddr()> m_currentObject;

    s_ObjAddr m_shown;
    ObjectNames m_shownNames;
    QLabel* m_caption = nullptr;
    QLabel* m_name = nullptr;
    QLabel* m_comment = nullptr;
    std::vector<QCheckBox*> m_zones;
    std::vector<std::pair<QPushButton*, OperatorCommand>> m_commandButtons;
};
