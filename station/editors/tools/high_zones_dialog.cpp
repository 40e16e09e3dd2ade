#include "station/editors/tools/high_zones_dialog.h"

#include "station/widgets/window_layout.h"

#include <QGridLayout>

namespace {

constexpr int kFirstZone = 17;
constexpr int kLastZone = 96;
constexpr int kColumns = 10;
constexpr QSize kButtonSize(38, 30);

} // namespace

CZonezMore16dialog::CZonezMore16dialog(QWidget* owner, const std::bitset<96>& zonesOff)
    : FormDialog(owner, "highZones", "Отключение зон 17...96"), m_zones(zonesOff)
{
    auto* grid = new QGridLayout;
    grid->setSpacing(2);
    for (int zone = kFirstZone; zone <= kLastZone; ++zone) {
        QPushButton* button = m_buttons[zone] = MakeButton(QString("zone%1").arg(zone), QString::number(zone));
        button->setCheckable(true);
        button->setFixedSize(kButtonSize);
        grid->addWidget(button, zone / kColumns - 1, zone % kColumns);
    }
    // Black, as a switched-off zone is on the lamp panel.
    setStyleSheet("QPushButton:checked { background: black; color: white; }");
    Add(grid);

    const auto switchAllOn = [this] {
        m_zones.reset();
        ShowZones();
    };
    Add(InRow({MakeButton("allOn", "Включить все зоны", switchAllOn),
               MakeButton("current", "Показать текущие настройки", [this] { ShowZones(); })}));
    AddOkCancel("СОХРАНИТЬ", "Закрыть");
    ShowZones();
    PlaceLeftOfParent(*this);
}

bool CZonezMore16dialog::Apply()
{
    m_zones.reset();
    for (const auto& [zone, button] : m_buttons)
        m_zones[zone - 1] = button->isChecked();
    return true;
}

void CZonezMore16dialog::ShowZones()
{
    for (const auto& [zone, button] : m_buttons)
        button->setChecked(m_zones[zone - 1]);
}
