#pragma once

#include "common/obj_addr.h"
#include "platform/time/timer.h"
#include "station/console/lamps/lamp_pictures.h"
#include "station/core/records/lamp_layout.h"
#include "station/objects/lamps/lamp_filter.h"

#include <QWidget>

#include <functional>
#include <optional>
#include <vector>

class MessageProcessor;
class QMenu;
struct EventContext;

/// The lamp panel: a window with one lamp for each object of this workstation. Made once, hidden; closing it only
/// makes it step aside. It follows the `LampsChanged` signals of the processor and the journal by itself, and stores
/// its layout when it is destroyed, which must be before the processor is.
class CNewLampDialog : public QWidget {
    Q_OBJECT

public:
    explicit CNewLampDialog(MessageProcessor& processor, QWidget* parent = nullptr);
    ~CNewLampDialog() override;

    /// For any other change of the objects, such as a reload. Cheap: the work is done once, from the event loop.
    void CNewLampDialog_RepaintLamps();
    /// The cursor stands nowhere for an object that has no lamp, such as an unregistered one.
    void CNewLampDialog_SetCursorToObject(s_ObjAddr address);
    /// The object under the lamp cursor; the null address when there is none.
    s_ObjAddr SelectedObject() const;

    /// Opens the object's menu, by default at the pointer, and carries out the command chosen.
    void LampsMenu_ShowObjectMenu(s_ObjAddr address, std::optional<QPoint> screenPoint = {});
    void LampsMenu_ShowPanelMenu();
    /// Zones cannot be switched off from a lamp while `isBusy` answers true.
    void SetConfiguratorBusyTest(std::function<bool()> isBusy) { m_isConfiguratorBusy = std::move(isBusy); }

    void SetFilter(LampFilter filter);
    const s_LampLayout& Layout() const { return m_layout; }
    /// Normalises it and fits the window's width to it.
    void SetLayout(const s_LampLayout& layout);

    /// Hides a visible panel until `ComeBack`. It is not minimised, as that would take the main window along.
    void StepAside();
    /// False when it was on the screen anyway.
    bool ComeBack();

    void SavePlacement() const;
    /// Does not show the window. False when no place is stored, so that the owner can choose the first one.
    bool RestorePlacement();

signals:
    /// The operator pressed a lamp: show the object's description.
    void ObjectSelected(s_ObjAddr address);
    /// A client has forgotten its lamp states: report to the server now, so that it sends them again.
    void LampStatesWanted();

private:
    /// The lamps that pass the filter, by position.
    struct ShownLamps {
        std::vector<s_ObjAddr> objects; ///< Up to the last lamp; an empty slot has the null address.
        QPoint farCorner;
        bool mayBlink = false;
    };

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

    const ShownLamps& Lamps() const;
    s_ObjAddr ObjectAt(std::optional<quint16> position) const;
    std::optional<quint16> PositionOf(s_ObjAddr address) const;
    void UpdateCaption();

    void CNewLampDialog_new_PaintLamps(QPainter& painter, const QRegion& area);
    void PaintLamp(QPainter& painter, const QRect& lamp, s_ObjAddr address);
    void PaintDragLine(QPainter& painter) const;
    void CNewLampDialog_FlashLampCursor();

    void PressLeft(std::optional<quint16> position);
    void DropLamp(quint16 position);
    void MoveCursor(std::optional<quint16> position);
    void SetJournalFilter(s_ObjAddr address);
    void SetDragMode(bool on);

    void AddFilterItems(QMenu& menu, bool& filterChosen);
    void AddArrangementItems(QMenu& menu);
    void AdjustLayout();
    void SaveLayout();
    void RestorePlacementAndShow();

    MessageProcessor& m_processor;
    EventContext& m_context;
    std::function<bool()> m_isConfiguratorBusy;

    s_LampLayout m_layout;
    LampFilter m_filter = LampFilter::All;
    LampPictureCache m_pictures;
    mutable std::optional<ShownLamps> m_lamps; ///< Nothing while they are out of date.

    std::optional<quint16> m_cursor = 0;
    std::optional<QPoint> m_pointer;
    int m_middlePressScreenY = 0;
    bool m_aside = false;
    bool m_monitorGone = false; ///< since the last `ComeBack`
    bool m_dragMode = false;
    s_ObjAddr m_dragged;

    platform::Timer m_captionTimer;
    platform::Timer m_cursorTimer;
    platform::Timer m_blinkTimer;
};
