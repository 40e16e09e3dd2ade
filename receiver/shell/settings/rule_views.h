#pragma once

// The security rules in list widgets and combo boxes. Every item carries its rule's identifier.

#include <QUuid>

class QComboBox;
class QListWidget;
class QModelIndex;
class QWidget;
struct s_kyrel_security_list;

void FillRulesList(QListWidget& widget, const s_kyrel_security_list& rules, const QUuid& selected = {});
/// Leaves nothing selected when there is no such rule.
void SelectRuleInList(QListWidget& widget, const QUuid& guid);
/// Null when nothing is selected.
QUuid SelectedRuleGuid(const QListWidget& widget);
QUuid RuleGuidAtIndex(const QModelIndex& index);

/// Selects the rule `guid`, or the default rule when there is no such rule.
void FillRulesCombo(QComboBox& combo, const s_kyrel_security_list& rules, const QUuid& guid);
/// The selected rule, else the default rule, else null.
QUuid ComboRuleGuid(const QComboBox& combo, const s_kyrel_security_list& rules);

// These ask the operator, and change `rules` only when the answer is to save or yes.
void AddRuleWithEditor(QWidget* parent, s_kyrel_security_list& rules);
void EditRuleWithEditor(QWidget* parent, s_kyrel_security_list& rules, const QUuid& guid);
void DeleteRuleWithConfirmation(QWidget* parent, s_kyrel_security_list& rules, const QUuid& guid);
