#include "station/editors/tools/lamp_layout_dialog.h"

#include "station/widgets/window_layout.h"

namespace {

constexpr int kValueWidth = 32;

struct Setting {
    const char* name;
    const char* caption;
    int (*value)(const s_LampLayout&);
    void (*step)(s_LampLayout&, int);
};

template <auto field>
constexpr Setting PlainSetting(const char* name, const char* caption)
{
    return {name, caption, [](const s_LampLayout& layout) { return int{layout.*field}; },
            [](s_LampLayout& layout, int step) { layout.*field += step; }};
}

constexpr Setting kSettings[] = {
    {"bigLamp", "размер большой \"лампочки\"", [](const s_LampLayout& layout) { return layout.m_LDBigLampWidth; },
     [](s_LampLayout& layout, int step) {
         layout.m_LDBigLampWidth += step;
         layout.m_LDtopSpaceForLamps += step;
     }},
    PlainSetting<&s_LampLayout::m_LDtopSpaceForLamps>("topSpace", "отступ от верхней информации"),
    // A zone's square grows as its margin shrinks.
    {"zone", "размер зоны",
     [](const s_LampLayout& layout) { return layout.m_LDZoneSlotSize - 2 * layout.m_LDZoneSlotMargin; },
     [](s_LampLayout& layout, int step) { layout.m_LDZoneSlotMargin -= step; }},
    PlainSetting<&s_LampLayout::m_LDZoneSlotSize>("zoneRuler", "размер линейки зон и подписей"),
    PlainSetting<&s_LampLayout::m_wLDmaxLampsInLine_nzb>("lampsInLine", "количество \"лампочек\" в строке"),
    PlainSetting<&s_LampLayout::m_wLDmaxLampsInGroup_nzb>("lampsInGroup", "количество лампочек в большой клетке"),
    PlainSetting<&s_LampLayout::m_LDlampBlueSeparator>("groupGap", "отступ между большими клетками"),
    PlainSetting<&s_LampLayout::m_LDlampSlotSize>("smallLamp", "размер маленькой \"лампочки\""),
};

} // namespace

CAdjustLampDialog::CAdjustLampDialog(QWidget* panel, const s_LampLayout& layout, Preview preview)
    : FormDialog(panel, "lampLayout", "Вид окна объектов"), m_layout(layout), m_preview(std::move(preview))
{
    for (const Setting& setting : kSettings) {
        const auto stepButton = [&](const char* suffix, const QString& caption, int step) {
            QPushButton* button = MakeSmallButton(setting.name + QString(suffix), caption, [this, &setting, step] {
                setting.step(m_layout, step);
                Show(m_layout);
            });
            button->setAutoRepeat(true);
            return button;
        };
        QLabel* value = m_values.emplace_back(MakeLabel(setting.name));
        value->setAlignment(Qt::AlignCenter);
        value->setFixedWidth(kValueWidth);
        Add(InRow(
            {QString(setting.caption), Stretch{}, stepButton("Less", "−", -1), value, stepButton("More", "+", 1)}));
    }
    Add(MakeButton("current", "Показать текущие настройки", [this, layout] { Show(layout); }));
    Add(MakeButton("defaults", "Показать настройки по умолчанию", [this] { Show({}); }));
    AddOkCancel("СОХРАНИТЬ");
    ShowValues();
    PlaceLeftOfParent(*this);
}

void CAdjustLampDialog::Show(const s_LampLayout& layout)
{
    m_layout = layout;
    m_layout.Normalize();
    ShowValues();
    m_preview(m_layout);
}

void CAdjustLampDialog::ShowValues()
{
    for (std::size_t index = 0; index < m_values.size(); ++index)
        m_values[index]->setNum(kSettings[index].value(m_layout));
}
