#pragma once

#include "station/objects/record/feedback_props.h"
#include "station/widgets/form_dialog.h"

/// Which commands the station may send to an object's panel, and by which route. Changes `props` only when saved.
class CEditListDlg_OBJZ_FEEDBACK : public FormDialog {
    Q_OBJECT

public:
    /// `udpPort`, on which the devices listen, is only shown.
    CEditListDlg_OBJZ_FEEDBACK(QWidget* parent, s_ObjFeedbackProps& props, int objectNumber, quint16 udpPort);

private:
    /// The SMS that carries one kind of command.
    struct SmsRow {
        QCheckBox* used = nullptr;
        QLineEdit* text = nullptr;
        QWidget* fields = nullptr; ///< The text with its two buttons.
    };

    QCheckBox* FlagBox(FeedbackFlag flag, const QString& name, const QString& caption);
    QCheckBox* RouteBox(bool s_ObjFeedbackProps::*route, const QString& name, const QString& caption);
    QLayout* MakeSmsRow(int index);
    QGroupBox* MakeStateGroup();
    QGroupBox* MakeArmingGroup();
    QGroupBox* MakeOutletsGroup();
    QGroupBox* MakeRoutesGroup(quint16 udpPort);
    QPushButton* MakeHelpButton(const QString& name, const QString& text);

    void EnableControls();
    void EnableRoutes(bool anyCommand);
    void ChooseSmsText(QLineEdit* text);
    bool Apply() override;

    s_ObjFeedbackProps& m_props;
    const int m_objectNumber;

    std::map<FeedbackFlag, QCheckBox*> m_flags;
    std::vector<std::pair<bool s_ObjFeedbackProps::*, QCheckBox*>> m_routes;
    std::array<SmsRow, 3> m_sms;
    QLineEdit* m_armingUsers;
    NumberField* m_outletsDevice;
    QCheckBox* m_obx;
    QCheckBox* m_passObxNumber;
    NumberField* m_obxNumber;
    QCheckBox* m_internet;
    QRadioButton* m_changingIp;
    QRadioButton* m_fixedIp;
    QCheckBox* m_dial;
    QCheckBox* m_receiver;
    QLineEdit* m_ip;
    QLineEdit* m_phone;
};
