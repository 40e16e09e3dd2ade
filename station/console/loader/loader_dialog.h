#pragma once

#include "platform/time/timer.h"
#include "station/console/loader/loader_lines.h"

#include <QDialog>

class CLoaderGridModel;
class NumberField;
class QPushButton;
class QtLikeQAbstractItemView;

/// The raw traffic monitor: every message of a device, as it arrives. Made once, hidden; it stores its place and its
/// columns when it is destroyed. Connect `MessageProcessor::LoaderRow` to `AddMessage`.
class CLoaderDialog : public QDialog {
    Q_OBJECT

public:
    explicit CLoaderDialog(QWidget* parent = nullptr);
    ~CLoaderDialog() override;

    void AddMessage(const s_LoaderRowTexts& texts);
    const CLoaderGridArray& Lines() const { return m_lines; }

    void SetObjectFields(s_ObjAddr address);
    /// Filters by the object in the fields.
    void SetObjectFilter(bool on);
    void SetRepeatFilter(bool on);
    /// Comes to the front, filtered by that object.
    void ShowObject(s_ObjAddr address);

signals:
    /// The operator has closed the window, which only hides it.
    void Closed();

private:
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;

    void SetUpGrid();
    QLayout* MakeControls();
    void ApplyFilter(const LoaderFilter& filter);
    void SwitchFilterByCell(const QModelIndex& index);
    void ShowNewLines();
    void GoToNewest();
    void Blink();
    void OpenLevelsDiagram();

    CLoaderGridArray m_lines;
    CLoaderGridModel* m_model = nullptr;
    QtLikeQAbstractItemView* m_grid = nullptr;
    QPushButton* m_top = nullptr;
    QPushButton* m_repeatFilter = nullptr;
    QPushButton* m_objectFilter = nullptr;
    NumberField* m_number = nullptr;
    NumberField* m_partition = nullptr;
    platform::Timer m_refreshTimer;
    platform::Timer m_blinkTimer;
    bool m_blinkRed = false;
};
