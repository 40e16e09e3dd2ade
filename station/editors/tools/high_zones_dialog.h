#pragma once

#include "station/widgets/form_dialog.h"

#include <bitset>
#include <map>

/// Switches off the zones 17..96 of one object. Zone n is bit n - 1.
class CZonezMore16dialog : public FormDialog {
public:
    CZonezMore16dialog(QWidget* owner, const std::bitset<96>& zonesOff);

    /// After a save: the zones that are ticked.
    const std::bitset<96>& Zones() const { return m_zones; }

private:
    bool Apply() override;
    void ShowZones();

    std::bitset<96> m_zones;
    std::map<int, QPushButton*> m_buttons;
};
