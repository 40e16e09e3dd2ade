#pragma once

#include "station/widgets/form_dialog.h"

class ReferenceData;

/// The small dialog in which one entry of a list is typed.
class EntryDialog : public FormDialog {
    Q_OBJECT

public:
    using FormDialog::FormDialog;

protected:
    /// Adds the fields and, under them, the two buttons that every entry dialog has.
    void SetFields(const LayoutItem& fields, int width = 480);
    /// False, with the focus on the list, when nothing is selected in it. An empty `problem` is not shown.
    bool RequireSelection(QComboBox* list, const QString& problem = {});
};

/// A list sorted by text, with the entry that carries `selected` chosen, or else the first.
QComboBox* MakeSortedCombo(const QString& name, std::vector<ComboEntry> entries, qint64 selected);
/// The message colours by name, each with a sample and carrying its index.
QComboBox* MakeColorCombo(const QString& name, const ReferenceData& data, int selected);
