#pragma once

// Named controls and layouts for dialogs that are built in code:
//
//     m_number = new NumberField("number", 1, 255);
//     m_name = MakeEdit("name", 300);
//     Add(MakeGroup("Группа", FormRows({{"Номер", m_number}, {"Название", m_name}})));
//     Add(InRow({MakeButton("new", "Новый", [this] { AddTeam(); }), Stretch{}}));
//
// A control gets its parent, and its place in the tab order, when its layout joins a window.

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include <functional>
#include <optional>
#include <variant>
#include <vector>

class QAction;
class QPlainTextEdit;

/// A field for a decimal number, as wide as its range needs. It takes digits only (and a minus when the range has
/// negative numbers) but lets a number outside the range be typed, so that the dialog can refuse or clamp it.
class NumberField : public QLineEdit {
    Q_OBJECT

public:
    NumberField(const QString& name, qint64 minimum, qint64 maximum, QWidget* parent = nullptr);

    void SetValue(qint64 value);
    /// The number typed; nothing when the field is empty or the number lies outside the range.
    std::optional<qint64> Value() const;
    /// The number typed (0 for an empty field), brought into the range.
    qint64 Clamped() const;

private:
    qint64 m_minimum;
    qint64 m_maximum;
};

struct ComboEntry {
    QString text;
    qint64 data = 0;
};

/// A `maxLength` of 0 sets no limit.
QLineEdit* MakeEdit(const QString& name, int maxLength = 0, const QString& text = {});
QLineEdit* MakePasswordEdit(const QString& name, int maxLength = 0);
/// A multi-line edit that the Tab key leaves.
QPlainTextEdit* MakeTextBox(const QString& name, int maxLength = 0);
/// A read-only, fixed-pitch pane for logs and traces.
QPlainTextEdit* MakeLogPane(const QString& name);
QCheckBox* MakeCheck(const QString& name, const QString& caption, bool checked = false);
QRadioButton* MakeRadio(const QString& name, const QString& caption, bool checked = false);
/// A button that Enter does not press unless it is made the default one.
QPushButton* MakeButton(const QString& name, const QString& caption, std::function<void()> onClick = {});
/// A narrow button for "...", "?" and the like.
QPushButton* MakeSmallButton(const QString& name, const QString& caption, std::function<void()> onClick = {});
QComboBox* MakeCombo(const QString& name, const std::vector<ComboEntry>& entries = {});
/// Labels show plain text, so a name typed by an operator is never taken for markup.
QLabel* MakeLabel(const QString& name, const QString& text = {});
/// A label that wraps its lines.
QLabel* MakeNote(const QString& text);
/// Adds a named command to a menu, a menu bar or a toolbar.
QAction* AddCommand(QWidget* menu, const QString& name, const QString& caption, std::function<void()> onTrigger);

/// The data of the selected entry; 0 without a selection.
qint64 ComboGetSelectedItemData(const QComboBox* combo);
/// Selects the first entry that carries `value`, or nothing when there is none.
void ComboSelectByItemData(QComboBox* combo, qint64 value);
/// Lists the days on which a SIM balance can be asked for.
void FillBalanceScheduleCombo(QComboBox* combo, int selected);

/// Empty room that takes whatever space is left.
struct Stretch {};

/// One item of a row, a column or a form; a text becomes a label.
using LayoutItem = std::variant<QWidget*, QLayout*, QString, Stretch>;

struct FormRow {
    QString label; ///< when empty, the field takes the whole row
    LayoutItem field;
};

void AddToLayout(QBoxLayout* layout, const LayoutItem& item, int stretch = 0);
QHBoxLayout* InRow(const std::vector<LayoutItem>& items);
QVBoxLayout* InColumn(const std::vector<LayoutItem>& items);
QFormLayout* FormRows(const std::vector<FormRow>& rows);
QGroupBox* MakeGroup(const QString& title, QLayout* content);
/// For controls that a low screen has no room for. It asks for their whole size, and scrolls when it gets less height.
QWidget* MakeScrolled(QLayout* content);
