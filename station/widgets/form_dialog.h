#pragma once

#include "station/widgets/form_kit.h"

#include <QDialog>

class QMenuBar;

/// The base of the station's dialogs: a column of controls, an optional menu bar and an OK/Cancel row.
/// A dialog that checks its fields overrides `Apply`. One that asks for more than the screen has gets the screen.
class FormDialog : public QDialog {
    Q_OBJECT

public:
    FormDialog(QWidget* parent, const QString& name, const QString& title);

    /// Appends to the column. Items with a `stretch` share the room that a larger window gives.
    void Add(const LayoutItem& item, int stretch = 0);
    /// Appends the buttons "ok" (the default one) and "cancel"; `leading` items stand at the row's left end.
    void AddOkCancel(const QString& okCaption = "OK", const QString& cancelCaption = "Отмена",
                     const std::vector<LayoutItem>& leading = {});
    QPushButton* OkButton() const { return m_ok; }
    /// The menu bar, made at the first call.
    QMenuBar* MenuBar();

    /// Keeps Enter or Esc from ending the dialog; its buttons and the close box still do.
    void IgnoreEnter() { m_ignoresEnter = true; }
    void IgnoreEscape() { m_ignoresEscape = true; }

    /// Runs the dialog modally; true when it ended with OK.
    bool Run() { return exec() == Accepted; }
    void accept() override;

protected:
    /// Checks and stores the fields on OK; false keeps the dialog open.
    virtual bool Apply() { return true; }
    /// Tells the operator what is wrong and puts the cursor into the field. Always false, for `return Refuse(...)`.
    bool Refuse(QWidget* field, const QString& problem);

    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    QVBoxLayout* m_column;
    QMenuBar* m_menuBar = nullptr;
    QPushButton* m_ok = nullptr;
    bool m_ignoresEnter = false;
    bool m_ignoresEscape = false;
};
