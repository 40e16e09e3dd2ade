#pragma once

#include <QWidget>

class CRichEditVyx;
class QLabel;
struct ObjectConfig;

constexpr QColor kPaneBackground(0xFD, 0xFF, 0xFD);

/// The short name, the address and the description of one object.
class ObjectPane : public QWidget {
    Q_OBJECT

public:
    explicit ObjectPane(QWidget* parent);

    void ShowObject(const ObjectConfig& object);
    void ShowUnregistered();

    /// Of the short name and the address.
    QFont HeadingFont() const;
    void SetHeadingFont(const QFont& font);
    QFont DescriptionFont() const;
    void SetDescriptionFont(const QFont& font);
    void SaveFonts() const;

signals:
    void Clicked();
    /// A right click on a web or mail address in the description.
    void LinkRequested(const QString& url);
    /// The operator chose "callto:" for the selected text.
    void CallRequested(const QString& selectedText);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    void RestoreFonts();
    void MarkLinks();

    QLabel* m_name;
    QLabel* m_address;
    CRichEditVyx* m_text;
};
