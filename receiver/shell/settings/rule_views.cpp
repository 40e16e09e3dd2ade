#include "receiver/shell/settings/rule_views.h"

#include "receiver/settings/security_list.h"
#include "receiver/shell/settings/rule_editor.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QListWidget>
#include <QMessageBox>

namespace {

QString RuleText(const s_kyrel_security_rule& rule, const s_kyrel_security_list& rules)
{
    return rule.m_guid == rules.m_default_guid ? "[по умолчанию] " + rule.m_name : rule.m_name;
}

} // namespace

void FillRulesList(QListWidget& widget, const s_kyrel_security_list& rules, const QUuid& selected)
{
    widget.clear();
    for (const s_kyrel_security_rule& rule : rules.list)
        (new QListWidgetItem(RuleText(rule, rules), &widget))->setData(Qt::UserRole, rule.m_guid);
    SelectRuleInList(widget, selected);
}

void SelectRuleInList(QListWidget& widget, const QUuid& guid)
{
    widget.clearSelection();
    for (int row = 0; row < widget.count() && !guid.isNull(); ++row) {
        if (widget.item(row)->data(Qt::UserRole) == guid)
            widget.setCurrentRow(row, QItemSelectionModel::ClearAndSelect);
    }
}

QUuid SelectedRuleGuid(const QListWidget& widget)
{
    return RuleGuidAtIndex(widget.selectionModel()->selectedIndexes().value(0));
}

QUuid RuleGuidAtIndex(const QModelIndex& index)
{
    return index.data(Qt::UserRole).toUuid();
}

void FillRulesCombo(QComboBox& combo, const s_kyrel_security_list& rules, const QUuid& guid)
{
    combo.clear();
    for (const s_kyrel_security_rule& rule : rules.list)
        combo.addItem(RuleText(rule, rules), rule.m_guid);
    combo.setCurrentIndex(combo.findData(rules.GuidOrDefault(guid)));
}

QUuid ComboRuleGuid(const QComboBox& combo, const s_kyrel_security_list& rules)
{
    return rules.GuidOrDefault(combo.currentData().toUuid());
}

void AddRuleWithEditor(QWidget* parent, s_kyrel_security_list& rules)
{
    s_kyrel_security_item_editor editor(parent, rules.NewRule());
    if (editor.exec() == QDialog::Accepted)
        rules.Add(editor.Rule());
}

void EditRuleWithEditor(QWidget* parent, s_kyrel_security_list& rules, const QUuid& guid)
{
    const auto rule = rules.Find(guid);
    if (!rule)
        return;
    s_kyrel_security_item_editor editor(parent, *rule);
    if (editor.exec() == QDialog::Accepted)
        rules.Replace(editor.Rule());
}

void DeleteRuleWithConfirmation(QWidget* parent, s_kyrel_security_list& rules, const QUuid& guid)
{
    const auto rule = rules.Find(guid);
    if (!rule)
        return;
    QMessageBox question(QMessageBox::Question, "Удаление правила",
                         QString("Подтвердите удаление правила с названием\r\n\r\n%1").arg(rule->m_name),
                         QMessageBox::Yes | QMessageBox::No, parent);
    question.setTextFormat(Qt::PlainText);
    question.button(QMessageBox::Yes)->setText("Да");
    question.button(QMessageBox::No)->setText("Нет");
    if (question.exec() == QMessageBox::Yes)
        rules.Remove(guid);
}
