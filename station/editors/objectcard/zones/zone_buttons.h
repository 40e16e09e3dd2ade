#pragma once

#include "station/editors/objectcard/zones/zone_rules.h"

#include <QAbstractButton>

/// Shows one zone's kind as a picture; either mouse button opens the menu that changes it.
class CColoredZone : public QAbstractButton {
    Q_OBJECT

public:
    explicit CColoredZone(int number);

    const ZoneSetting& Setting() const { return m_setting; }
    void SetSetting(const ZoneSetting& setting);

private:
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void OpenMenu();

    const int m_number;
    ZoneSetting m_setting;
};

/// The row of 16 numbered zone buttons, with a key to their pictures.
class ZoneButtons : public QWidget {
    Q_OBJECT

public:
    ZoneButtons();

    ZoneSettings Settings() const;
    void SetSettings(const ZoneSettings& zones);

private:
    std::array<CColoredZone*, kMaskZoneCount> m_buttons{};
};
