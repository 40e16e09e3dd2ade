#include "station/console/dialogs/operator_access_dialog.h"

#include "station/runtime/shift/operator_login.h"
#include "station/widgets/prompts.h"

#include <QAbstractItemView>

namespace {

constexpr auto kRefusalTime = 1s;
constexpr int kFieldWidth = 260;

QComboBox* MakeOperatorList(const OperatorLogin& login)
{
    std::vector<ComboEntry> entries;
    for (const s_OperatorRecord& record : login.Choices())
        entries.push_back({record.name, record.number});
    QComboBox* list = MakeCombo("operator", entries);
    // A new station has only its emergency chief, and nobody who worked last.
    if (entries.size() > 1)
        ComboSelectByItemData(list, login.Preselected().value_or(kNoOperator));
    return list;
}

} // namespace

COperAccessDialog::COperAccessDialog(QWidget* parent, const OperatorLogin& login)
    : FormDialog(parent, "operatorAccess", "Ввод пароля"), m_login(login), m_operators(MakeOperatorList(login)),
      m_password(MakePasswordEdit("password"))
{
    QLineEdit* workstation = MakeEdit("workstation", 0, QString::number(login.Workstation()));
    workstation->setReadOnly(true);
    workstation->setFocusPolicy(Qt::NoFocus);
    m_password->setMinimumWidth(kFieldWidth);

    // Qt 6 gives the place of a hidden row away, unless its field is in a layout of its own.
    Add(FormRows(
        {{"Оператор", InRow({m_operators})}, {"Пароль", m_password}, {"Рабочая станция", InRow({workstation})}}));
    AddOkCancel("OK", login.CancelCaption());
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    // From the opened list only: the list's own `activated` also comes with each arrow key, which may not be the last.
    connect(m_operators->view()->parent(), SIGNAL(itemSelected(QModelIndex)), m_password, SLOT(setFocus()));
    if (m_operators->currentIndex() >= 0)
        m_password->setFocus();
}

bool COperAccessDialog::Apply()
{
    if (m_refusalTimer.IsActive())
        return false;
    std::optional<quint16> chosen;
    if (m_operators->currentIndex() >= 0)
        chosen = quint16(ComboGetSelectedItemData(m_operators));

    const LoginVerdict verdict = m_login.Check(chosen, m_password->text());
    if (verdict == LoginVerdict::Accepted)
        m_accepted = chosen;
    else if (verdict == LoginVerdict::NoRights)
        ShowWarning(this, LoginVerdictText(verdict));
    else
        ShowRefusal(LoginVerdictText(verdict));
    return m_accepted.has_value();
}

void COperAccessDialog::reject()
{
    if (!m_refusalTimer.IsActive())
        FormDialog::reject();
}

void COperAccessDialog::ShowRefusal(const QString& text)
{
    ShowOtherControls(false);
    // What was typed must be gone before the mask is.
    m_password->setText(text);
    m_password->setEchoMode(QLineEdit::Normal);
    m_password->setReadOnly(true);
    m_refusalTimer.StartOnce(kRefusalTime);
}

void COperAccessDialog::EndRefusal()
{
    m_password->setText({});
    m_password->setEchoMode(QLineEdit::Password);
    m_password->setStyleSheet(QString("lineedit-password-character: %1").arg(int{'?'}));
    m_password->setReadOnly(false);
    ShowOtherControls(true);
    m_password->setFocus();
}

void COperAccessDialog::ShowOtherControls(bool shown)
{
    for (QWidget* control : findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly)) {
        if (control == m_password || control->isWindow())
            continue;
        QSizePolicy policy = control->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        control->setSizePolicy(policy);
        control->setVisible(shown);
    }
}
