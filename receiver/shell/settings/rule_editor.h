#pragma once

#include "receiver/settings/security_rule.h"
#include "receiver/shell/settings/save_dialog.h"

class CodeTableBox;
class QComboBox;
class QGroupBox;
class QLineEdit;
class QSpinBox;
class QTabWidget;

/// Edits a copy of one security rule.
class s_kyrel_security_item_editor : public SaveDialog {
public:
    s_kyrel_security_item_editor(QWidget* parent, s_kyrel_security_rule rule);

    /// As edited, once the dialog has been accepted.
    const s_kyrel_security_rule& Rule() const { return m_rule; }

    /// Refuses without a password, saved as 0, or without groups: either would lock out every device of the rule.
    void accept() override;

private:
    QWidget* MakeCommonTab();
    QWidget* MakePartitionsTab();
    void FillFromRule();
    void StoreToRule();

    s_kyrel_security_rule m_rule;
    QTabWidget* const m_tabs;
    QLineEdit* const m_name;
    QLineEdit* const m_password;
    QLineEdit* const m_groups;
    QGroupBox* const m_replaceGroup;
    QSpinBox* const m_replacementGroup;
    QLineEdit* const m_numberOffset;
    QGroupBox* const m_replacePartitions;
    std::array<QComboBox*, kConvertiblePartitions> m_partitions{};
    CodeTableBox* const m_codes;
};
