#pragma once

#include "station/core/records/mess_filter.h"
#include "station/widgets/form_dialog.h"

#include <map>

/// Edits a copy of a message filter. It ends with OK whenever the operator has saved, however it is then closed.
class CEnterFilterDialog : public FormDialog {
    Q_OBJECT

public:
    CEnterFilterDialog(QWidget* parent, const s_MessFilter& filter);

    /// As last saved.
    const s_MessFilter& Filter() const { return m_filter; }

    void reject() override;

private:
    QGroupBox* MakeCodeGroup(const QString& title, unsigned group, int columns);
    QGroupBox* MakeGroupButtons();
    QGroupBox* MakeKindGroup();
    QGroupBox* MakeZoneGroup();
    QLayout* MakeCommandRows();

    void CheckGroups(unsigned groups, bool on);
    void LoadToControls(const s_MessFilter& filter);
    s_MessFilter SaveFromControls() const;
    void OnSave();
    void OnSaveToFile();
    void OnLoadFromFile();

    s_MessFilter m_filter;
    bool m_saved = false;

    std::map<int, QCheckBox*> m_codes;
    std::array<QCheckBox*, s_MessFilter::kKindCount> m_kinds{};
    std::array<QCheckBox*, s_MessFilter::kZoneCount> m_zones{};
    QCheckBox* m_otherMessages =
        MakeCheck("otherMessages", "Остальные сообщения (этот флажок не относится к сигналам 4+2)");
    QCheckBox* m_schedule = MakeCheck("schedule", "Сообщение о нарушении расписания");
    QCheckBox* m_commonKind = MakeCheck("kind0", "Остальные сообщения 4+2 (тип 0)");
    QCheckBox* m_zonesOn = MakeCheck("zonesOn", "Включить фильтр по номерам зон");
    QCheckBox* m_otherZones = MakeCheck("otherZones", "Остальные зоны");
    QLineEdit* m_cidCodes = MakeEdit("cidCodes");
    QLineEdit* m_cidParts = MakeEdit("cidParts");
};

/// Runs the dialog. True when the operator saved; `filter` is then the saved one.
bool EditMessageFilter(QWidget* parent, s_MessFilter& filter);
