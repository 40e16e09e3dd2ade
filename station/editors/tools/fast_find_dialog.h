#pragma once

#include "common/obj_addr.h"
#include "station/widgets/form_dialog.h"

class CPConfDialog;
class MessageProcessor;

/// "Быстрый поиск": a keypad for an object's number, to show the object, to filter the journal by it or to give it five
/// minutes of maintenance. Made once, hidden. With an impossible number or partition its commands do nothing.
class CFastFindDialog : public FormDialog {
    Q_OBJECT

public:
    CFastFindDialog(QWidget* parent, MessageProcessor& processor, CPConfDialog& objectSearch);

    // For the main window's hot keys.
    void ShowObject();
    void StartMaintenance();
    void FocusNumber();
    void FocusPartition();

signals:
    /// Put the lamp cursor on the object and show its description in the main window.
    void ObjectPointedAt(s_ObjAddr address);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    QLayout* MakeKeypad();
    std::optional<s_ObjAddr> TypedAddress() const;
    void AppendDigit(QChar digit);
    void Clear();
    void ShowContactIdRowIfNeeded();
    void FilterJournal();

    MessageProcessor& m_processor;
    CPConfDialog& m_objectSearch;
    QLineEdit* m_number;
    QLineEdit* m_partition;
    QLineEdit* m_contactIdPartition;
    QWidget* m_contactIdRow;
    QLineEdit* m_keypadTarget;
    QString m_lastContactIdPartition;
};
