#pragma once

#include "station/widgets/form_dialog.h"

/// Asks a client workstation for the password with which it logs in to its server.
class WorkstationPasswordDialog : public FormDialog {
public:
    WorkstationPasswordDialog(QWidget* parent, const QString& login);

    QString Password() const { return m_password->text(); }

private:
    bool Apply() override;

    QLineEdit* m_password;
};
