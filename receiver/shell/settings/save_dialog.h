#pragma once

#include <QDialog>

/// A dialog with "отмена" and "сохранить" under its content. Neither takes the focus or answers to Enter.
class SaveDialog : public QDialog {
protected:
    SaveDialog(QWidget* parent, const QString& objectName, const QString& title);

    void SetContent(QWidget* content);
};
