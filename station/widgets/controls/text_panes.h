#pragma once

#include <QPlainTextEdit>
#include <QTextEdit>

/// A text that can be selected and copied but not changed, and that still looks like an ordinary field.
/// `setReadOnly(false)` opens it for editing.
class CEditRO : public QPlainTextEdit {
    Q_OBJECT

public:
    explicit CEditRO(QWidget* parent = nullptr);
};

/// The read-only pane of an object's description.
class CRichEditVyx : public QTextEdit {
    Q_OBJECT

public:
    explicit CRichEditVyx(QWidget* parent = nullptr);

    /// Shows a text in the pane's font. A line may begin with a prefix that ends in '!': any of '*' bold, '#' italic,
    /// '_' underlined, '-' struck out, '+' joined to the line above, and then one colour digit. "*1!Пожар" is bold red.
    void SetFormattedText(const QString& text);

signals:
    /// A left click; the main view moves the lamp panel out of the way on it.
    void Clicked();
    /// The operator chose "callto:" for the selected text.
    void CallRequested(const QString& selectedText);

private:
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

    QString m_shownText;
};
