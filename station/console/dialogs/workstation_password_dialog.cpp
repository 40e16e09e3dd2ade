#include "station/console/dialogs/workstation_password_dialog.h"

#include "station/core/rights/workstation_record.h"

WorkstationPasswordDialog::WorkstationPasswordDialog(QWidget* parent, const QString& login)
    : FormDialog(parent, "workstationPassword", "Пароль рабочей станции"),
      m_password(MakePasswordEdit("password", kWorkstationPasswordLength))
{
    constexpr int kWidth = 440;
    QLineEdit* loginEdit = MakeEdit("login", 0, login);
    loginEdit->setReadOnly(true);
    Add(MakeNote("Сохранённый пароль защищён прежним компьютером, и здесь его не открыть. Введите его заново. Задан он "
                 "на сервере, в справочниках на странице \"Сетевые настр.\""));
    Add(FormRows({{"Логин", loginEdit}, {"Пароль", m_password}}));
    AddOkCancel();
    setMinimumWidth(kWidth);
    m_password->setFocus();
}

bool WorkstationPasswordDialog::Apply()
{
    return !m_password->text().isEmpty() || Refuse(m_password, "Введите пароль");
}
