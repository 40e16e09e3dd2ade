#pragma once

#include "receiver/settings/settings.h"

#include <QDialog>

#include <functional>

class CidLineBox;
class CommonPage;
class QListWidget;
class QSpinBox;
class QToolButton;
class RelayLinkBox;

/// Edits a copy of the settings, which "Сохранить" puts in their place. They may be the defaults because config.json
/// cannot be read.
class CSettingsDialog : public QDialog {
public:
    CSettingsDialog(QWidget* parent, s_settings& settings, bool fileIsUnreadable = false);

    void accept() override;
    /// Asks first when something has changed: a rule that its editor has saved still goes with the dialog.
    void reject() override;

private:
    QWidget* MakeRulesTab();
    QWidget* MakeContactIdTab();
    QLayout* MakeButtonRow();
    void SetFocusOrder();

    void FillFromSettings();
    void StoreToSettings();
    bool MayBeSaved();
    void RunRuleAction(const std::function<void()>& action);
    void MakeSelectedRuleDefault();

    s_settings& m_live;
    s_settings m_settings;
    QVariantMap m_opened; ///< As the dialog first showed them.
    const bool m_fileWasUnreadable;
    CommonPage* const m_common;
    QToolButton* const m_addRule;
    QListWidget* const m_rules;
    RelayLinkBox* const m_cidLink;
    QSpinBox* const m_cidSendInterval;
    CidLineBox* const m_cidLine;
    RelayLinkBox* const m_kyr2000Link;
};
