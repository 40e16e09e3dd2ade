#pragma once

#include "station/widgets/form_dialog.h"

class QPlainTextEdit;

/// Asks for the day and month of a holiday; 0 stands for an empty field.
class CEnter_HolidayDateDialog : public FormDialog {
    Q_OBJECT

public:
    explicit CEnter_HolidayDateDialog(QWidget* parent, int day = 0, int month = 0);

    int Day() const { return int(m_day->Clamped()); }
    int Month() const { return int(m_month->Clamped()); }

private:
    bool Apply() override;

    NumberField* m_month;
    NumberField* m_day;
};

/// Asks by how much the object numbers of a modem group are shifted, and for the name of its region.
class CEnter_NumberShiftDialog : public FormDialog {
    Q_OBJECT

public:
    explicit CEnter_NumberShiftDialog(QWidget* parent, int groupId = 0, int shift = 0, const QString& region = {});

    int GroupId() const { return int(m_groupId->Clamped()); }
    int Shift() const { return int(m_shift->Clamped()); }
    QString Region() const { return m_region->text(); }

private:
    bool Apply() override;

    NumberField* m_groupId;
    NumberField* m_shift;
    QLineEdit* m_region;
};

/// Edits one text in place, over a rectangle of the screen such as a grid cell. Enter accepts, Esc cancels.
class CEnterEditDialog : public QDialog {
    Q_OBJECT

public:
    /// The dialog becomes the owner of `edit`.
    CEnterEditDialog(QWidget* parent, const QRect& screenRect, const QFont& font, const QColor& background,
                     QLineEdit* edit = MakeEdit("text"));

    void SetText(const QString& text);
    QString Text() const { return m_edit->text(); }

private:
    QLineEdit* m_edit;
};

/// Asks for one text.
class CGetStringDialog : public FormDialog {
    Q_OBJECT

public:
    enum class Mode { SingleLine, MultiLine, Masked };

    /// A `maxLength` of 0 sets no limit.
    CGetStringDialog(QWidget* parent, const QString& text, const QString& caption, int maxLength = 0,
                     Mode mode = Mode::SingleLine);

    /// Lines are parted by "\r\n", as in stored texts.
    QString Text() const;

private:
    QLineEdit* m_line = nullptr;
    QPlainTextEdit* m_lines = nullptr;
};

/// Runs a CGetStringDialog; nothing when the operator cancels.
std::optional<QString> AskString(QWidget* parent, const QString& text, const QString& caption, int maxLength = 0,
                                 CGetStringDialog::Mode mode = CGetStringDialog::Mode::SingleLine);
