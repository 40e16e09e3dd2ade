#include "station/editors/objectcard/zones/zone_buttons.h"

#include "station/widgets/form_kit.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"

#include <QApplication>
#include <QGridLayout>
#include <QPainter>

namespace {

constexpr int kPictureSize = 26;
constexpr int kKeyPictureSize = 15;
constexpr QSize kButtonSize(kPictureSize, 33);

/// Menu commands beside the zone kinds.
enum { kToggleSwitchedOff = 6, kToggleObligatory = 7 };

struct KindLook {
    ZoneKind kind;
    const char* name;
    const char* shortName;
    const char* letter;
    QColor color;
};

/// In the order of the menu.
constexpr KindLook kLooks[] = {
    {ZoneKind::Ordinary, "Обычная зона", "обычная", "О", {46, 140, 70}},
    {ZoneKind::Entry, "Входная зона", "входная", "В", {35, 100, 200}},
    {ZoneKind::Passage, "Проходная зона", "проходная", "Пр", {125, 80, 175}},
    {ZoneKind::AlarmButton, "Тревожная кнопка", "тревожная кнопка", "Т", {220, 125, 0}},
    {ZoneKind::Fire, "Пожарная зона", "пожарная", "П", {205, 40, 40}},
};
constexpr KindLook kSwitchedOffLook{ZoneKind::NotSet, "Зона отключена", "отключена", "×", {125, 125, 125}};

const KindLook& LookOf(const ZoneSetting& zone)
{
    for (const KindLook& look : kLooks) {
        if (look.kind == zone.kind && !zone.switchedOff)
            return look;
    }
    return kSwitchedOffLook;
}

/// A zone that can be changed is a solid tile, a read-only one a pale tile.
void DrawZonePicture(QPainter& painter, int size, const KindLook& look, bool readOnly)
{
    QColor pale = look.color;
    pale.setAlpha(35);
    const QRectF tile(0.5, 0.5, size - 1, size - 1);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(readOnly ? look.color.lighter(135) : look.color.darker(130));
    painter.setBrush(readOnly ? pale : look.color);
    painter.drawRoundedRect(tile, size / 7.0, size / 7.0);
    painter.setPen(readOnly ? look.color : QColor(Qt::white));
    painter.setFont(SansFont(size / 2 + 1, QFont::Bold));
    painter.drawText(tile, Qt::AlignCenter, look.letter);
}

QLayout* MakeKey()
{
    auto* key = new QHBoxLayout;
    key->setSpacing(4);
    for (const KindLook& look : kLooks) {
        QPixmap picture(kKeyPictureSize, kKeyPictureSize);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        DrawZonePicture(painter, kKeyPictureSize, look, false);
        painter.end();
        auto* sample = new QLabel;
        sample->setPixmap(picture);
        key->addWidget(sample);
        key->addWidget(MakeLabel({}, look.shortName));
        key->addSpacing(10);
    }
    key->addStretch();
    return key;
}

} // namespace

CColoredZone::CColoredZone(int number) : m_number(number)
{
    setObjectName(QString("zone%1").arg(number));
    setFixedSize(kButtonSize);
    SetSetting({});
    connect(this, &QAbstractButton::clicked, this, &CColoredZone::OpenMenu);
}

void CColoredZone::SetSetting(const ZoneSetting& setting)
{
    m_setting = setting;
    setFocusPolicy(setting.readOnly ? Qt::NoFocus : Qt::TabFocus);
    setCursor(setting.readOnly ? Qt::ArrowCursor : Qt::PointingHandCursor);
    setToolTip(QString("%1: %2%3")
                   .arg(m_number)
                   .arg(LookOf(setting).name, setting.obligatory ? ", обязательная для снятия" : ""));
    update();
}

void CColoredZone::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    DrawZonePicture(painter, kPictureSize, LookOf(m_setting), m_setting.readOnly);
    if (m_setting.obligatory)
        painter.fillRect(width() / 2 - 2, height() - 5, 4, 4, Qt::red);
    if (hasFocus()) {
        painter.setPen(QPen(Qt::white, 1, Qt::DotLine));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(QRectF(2.5, 2.5, kPictureSize - 5, kPictureSize - 5));
    }
}

void CColoredZone::contextMenuEvent(QContextMenuEvent*)
{
    OpenMenu();
}

void CColoredZone::OpenMenu()
{
    if (m_setting.readOnly)
        return;
    ZoneSetting zone = m_setting;
    std::vector<PopupItem> items = {{"Отмена (Esc)"}, {}};
    for (const KindLook& look : kLooks)
        items.push_back({look.name, int(look.kind), !zone.switchedOff, look.kind == zone.kind});
    items.insert(items.end(), {{},
                               {"Обязательная для снятия", kToggleObligatory, true, zone.obligatory},
                               {},
                               {zone.switchedOff ? "-Включить зону-" : "-Отключить зону-", kToggleSwitchedOff}});

    const auto command = ChooseFromPopup(this, items, mapToGlobal(QPoint(0, kPictureSize)));
    if (command == kToggleSwitchedOff)
        zone.switchedOff = !zone.switchedOff;
    else if (command == kToggleObligatory)
        zone.obligatory = !zone.obligatory;
    else if (command)
        zone.kind = ZoneKind(*command);
    SetSetting(zone);
}

ZoneButtons::ZoneButtons()
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(4);
    grid->setVerticalSpacing(2);
    for (int index = 0; index < kMaskZoneCount; ++index) {
        m_buttons[index] = new CColoredZone(index + 1);
        grid->addWidget(MakeLabel({}, QString::number(index + 1)), 0, index, Qt::AlignHCenter);
        grid->addWidget(m_buttons[index], 1, index, Qt::AlignHCenter);
        grid->setColumnStretch(index, 1);
    }
    grid->addLayout(MakeKey(), 2, 0, 1, kMaskZoneCount);
}

ZoneSettings ZoneButtons::Settings() const
{
    ZoneSettings zones;
    std::ranges::transform(m_buttons, zones.begin(), &CColoredZone::Setting);
    return zones;
}

void ZoneButtons::SetSettings(const ZoneSettings& zones)
{
    for (int index = 0; index < kMaskZoneCount; ++index)
        m_buttons[index]->SetSetting(zones[index]);
}
