#include "station/editors/lists/entry_dialog.h"

#include "station/objects/reference_data.h"
#include "station/widgets/colors.h"

#include <algorithm>

namespace {

/// The value of a row of COLORS that is not in use.
constexpr quint32 kUnusedColor = 0xFFFF;

} // namespace

void EntryDialog::SetFields(const LayoutItem& fields, int width)
{
    Add(fields);
    Add(Stretch{});
    AddOkCancel("Применить (Enter)", "Отмена (Esc)");
    resize(sizeHint().expandedTo({width, 0}));
}

bool EntryDialog::RequireSelection(QComboBox* list, const QString& problem)
{
    if (list->currentIndex() >= 0)
        return true;
    if (!problem.isEmpty())
        return Refuse(list, problem);
    list->setFocus();
    return false;
}

QComboBox* MakeSortedCombo(const QString& name, std::vector<ComboEntry> entries, qint64 selected)
{
    std::ranges::stable_sort(entries, [](const ComboEntry& first, const ComboEntry& second) {
        return first.text.compare(second.text, Qt::CaseInsensitive) < 0;
    });
    QComboBox* combo = MakeCombo(name, entries);
    ComboSelectByItemData(combo, selected);
    if (combo->currentIndex() < 0)
        combo->setCurrentIndex(0);
    return combo;
}

QComboBox* MakeColorCombo(const QString& name, const ReferenceData& data, int selected)
{
    std::vector<ComboEntry> entries;
    for (const auto& [index, color] : data.m_a_Colors) {
        if (color.COLOR_CODE != kUnusedColor)
            entries.push_back({color.COLOR_NAME, index});
    }
    QComboBox* combo = MakeSortedCombo(name, std::move(entries), selected);
    for (int row = 0; row < combo->count(); ++row) {
        const auto index = quint8(combo->itemData(row).toInt());
        combo->setItemData(row, ColorFromValue(data.m_a_Colors.at(index).COLOR_CODE), Qt::DecorationRole);
    }
    return combo;
}
