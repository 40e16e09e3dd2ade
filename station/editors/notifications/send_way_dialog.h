#pragma once

#include "station/core/records/send_way.h"
#include "station/widgets/form_dialog.h"

class Notifier;
class QButtonGroup;

/// Edits one user way, and sends test messages with the settings on the screen before they are saved.
class CSmsOrMailWay_Dialog : public FormDialog {
    Q_OBJECT

public:
    CSmsOrMailWay_Dialog(QWidget* parent, const s_SendWay& way, Notifier& notifier);

    /// The way as the screen has it. What the dialog does not offer keeps its value.
    s_SendWay Way() const;

    void done(int result) override;

protected:
    bool Apply() override;

private:
    QLayout* MakeGeneralRows();
    QGroupBox* MakeSmsGroup();
    QGroupBox* MakeMailGroup();
    void UpdateControls();
    void EnterMailPassword();
    void TestSms();
    void TestMail();
    void SendTest(const QString& address);
    bool CheckMailPort();

    s_SendWay m_way;
    Notifier& m_notifier;

    QLineEdit* m_name = nullptr;
    QCheckBox* m_on = nullptr;
    QButtonGroup* m_sendType = nullptr;

    QGroupBox* m_smsGroup = nullptr;
    QFormLayout* m_smsRows = nullptr;
    QComboBox* m_provider = nullptr;
    QLineEdit* m_naming = nullptr;
    QLineEdit* m_smsLogin = nullptr;
    QLineEdit* m_smsPassword = nullptr;
    QLineEdit* m_testPhone = nullptr;

    QGroupBox* m_mailGroup = nullptr;
    QButtonGroup* m_security = nullptr;
    QLineEdit* m_mailServer = nullptr;
    NumberField* m_mailPort = nullptr;
    QLineEdit* m_mailLogin = nullptr;
    QLineEdit* m_mailSubject = nullptr;
    QLineEdit* m_testAddress = nullptr;
};
