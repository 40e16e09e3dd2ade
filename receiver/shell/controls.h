#pragma once

// Small makers that give the receiver's windows one look.

#include <QLineEdit>

#include <limits>

class QTableView;
class QToolButton;

template <class Control, class... Arguments>
Control* MakeNamed(const QString& objectName, Arguments&&... arguments)
{
    auto* control = new Control(std::forward<Arguments>(arguments)...);
    control->setObjectName(objectName);
    return control;
}

QToolButton* MakeToolButton(const QString& objectName, const QString& text, const QString& toolTip = {});

/// A line edit that holds a decimal number up to `maximum`, or nothing. Empty, it reads as 0.
QLineEdit* MakeNumberEdit(const QString& objectName, quint32 maximum = std::numeric_limits<quint32>::max());
QLineEdit* MakePortEdit(const QString& objectName);

inline void ShowNumber(QLineEdit& edit, quint32 number)
{
    edit.setText(QString::number(number));
}

inline quint16 PortIn(const QLineEdit& edit)
{
    return edit.text().toUShort();
}

/// Low rows, selected whole and one at a time, under plain left-aligned titles.
void SetUpTable(QTableView& view);
/// `width` suits a font with digits of six pixels. A larger font or a longer title widens the column.
void SetColumnWidth(QTableView& view, int column, int width);

/// A picture from receiver/resources, such as ":/img/logo.png".
QPixmap ReceiverImage(const QString& path);

/// For what is set on a timer: Qt styles and paints a widget anew even when its sheet is the same.
void SetStyleSheetIfChanged(QWidget& widget, const QString& styleSheet);
