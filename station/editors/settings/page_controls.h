#pragma once

// Controls that several settings pages have.

#include "station/widgets/form_kit.h"
#include "station/widgets/grids/grid_edit.h"

/// Lists the workstations 1..50.
void WsNum_FillChoiceList(QComboBox* list);
/// 0 without a selection.
quint8 WsNum_GetChoice(const QComboBox* list);
/// A number that is not listed selects the server.
void WsNum_SetChoice(QComboBox* list, int number);

/// The index of the port that the operator picks from a menu at the pointer.
std::optional<int> ChoosePortFromMenu(QWidget* parent, const QStringList& ports);

// Grids whose first column holds the number of the row's entry.

constexpr ColorValue kNumberColumnColor = RgbValue(210, 255, 210);

/// Nothing when the current row lies outside the grid.
std::optional<int> CurrentRowKey(const CGridEditVyx& grid);
/// Makes the row of that entry current, or else the first row.
void ShowRowOfKey(CGridEditVyx& grid, int key);

/// The field of a password that cannot be read back. A stored one shows as a fixed placeholder, which the first edit
/// removes whole.
class PasswordField : public QLineEdit {
public:
    /// `normalize` gives the form in which a typed password is kept.
    PasswordField(const QString& name, std::function<QString(const QString&)> normalize);

    void ShowStored(bool hasPassword);
    /// Nothing while the field is untouched; empty for "no password".
    std::optional<QString> Typed() const;

private:
    bool m_touched = false;
};

PasswordField* MakeWorkstationPasswordField(const QString& name);
