#pragma once

// Message boxes, questions, file dialogs and pop-up menus. All of them wait for the operator, so they are for
// commands that the operator gave; a timer or a worker reports through OperatorInterface instead.

#include <QMessageBox>
#include <QStringList>

#include <optional>
#include <vector>

/// A box with plain text and Russian buttons, not shown yet. An empty title stands for the program's name.
QMessageBox* MakeMessageBox(QWidget* parent, QMessageBox::Icon icon, const QString& text, const QString& title,
                            QMessageBox::StandardButtons buttons = QMessageBox::Ok,
                            QMessageBox::StandardButton preferred = QMessageBox::NoButton);
/// Shows such a box and returns the button pressed.
QMessageBox::StandardButton ShowMessageBox(QWidget* parent, QMessageBox::Icon icon, const QString& text,
                                           const QString& title, QMessageBox::StandardButtons buttons,
                                           QMessageBox::StandardButton preferred = QMessageBox::NoButton);

void ShowInfo(QWidget* parent, const QString& text, const QString& title = {});
void ShowWarning(QWidget* parent, const QString& text, const QString& title = {});
void ShowError(QWidget* parent, const QString& text, const QString& title = {});

/// Which answer Enter gives.
enum class EnterMeans { Yes, No };

bool AskYesNo(QWidget* parent, const QString& text, const QString& title = {}, EnterMeans enter = EnterMeans::No);
bool AskOkCancel(QWidget* parent, const QString& text, const QString& title = {}, EnterMeans enter = EnterMeans::No);

struct FileFilter {
    QString name;     ///< "файл BMP (*.bmp)"
    QString patterns; ///< "*.bmp;*.jpg", matched in any case; "*.*" is every file
};

/// `start` is a folder or a proposed file.
std::optional<QString> ChooseFileToOpen(QWidget* parent, const QString& title, const QString& start,
                                        const std::vector<FileFilter>& filters);
QStringList ChooseFilesToOpen(QWidget* parent, const QString& title, const QString& start,
                              const std::vector<FileFilter>& filters);
/// Asks before replacing a file. A name without an extension gets that of the first filter.
std::optional<QString> ChooseFileToSave(QWidget* parent, const QString& title, const QString& start,
                                        const std::vector<FileFilter>& filters);
/// The chosen folder, ending in a slash.
std::optional<QString> ChooseFolderDialog(QWidget* parent, const QString& initialFolder);

/// An item of a pop-up menu. One without a text is a separator; one without an id chooses nothing ("Отмена").
struct PopupItem {
    QString text = {};
    std::optional<int> id = {};
    bool enabled = true;
    bool checked = false;
};

/// Opens a menu at a screen position (by default at the pointer) and returns the id of the item chosen.
std::optional<int> ChooseFromPopup(QWidget* parent, const std::vector<PopupItem>& items,
                                   std::optional<QPoint> position = {});
