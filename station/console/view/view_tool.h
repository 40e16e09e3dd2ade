#pragma once

#include "common/obj_addr.h"

#include <QObject>

#include <memory>
#include <vector>

class CZorvanNView;
class QWidget;

/// The keys that work in every window of the program, for as long as the station works.
enum class HotKey { Pause, KeypadStar, KeypadPlus, KeypadMinus, AltF, F10, F11 };

/// Joins one tool window to the main view. It owns the window, binds its command in its constructor and overrides
/// what it wants to hear of. To add one, derive from this class and list it in `MakeViewTools`:
///
///     class ClockTool : public ViewTool {
///     public:
///         explicit ClockTool(CZorvanNView& view) : ViewTool(view), m_window(&view)
///         {
///             view.Commands().Bind(Command::Clock, {.run = [this] { ToggleWindow(m_window); }});
///         }
///
/// Tools are destroyed, last first, after the station has closed and before the view and the runtime are.
class ViewTool : public QObject {
public:
    /// Every tool hears every key.
    virtual void OnHotKey(HotKey) {}
    /// The operator asked, from a journal row, to see this object in the search window.
    virtual void OnSearchRequested(s_ObjAddr) {}
    /// An object card asked to see this object's picture.
    virtual void OnPictureRequested(s_ObjAddr) {}
    /// The objects are about to go: close whatever shows them.
    virtual void OnWorkStopping() {}

    /// The window in which something is being edited, if any. The program does not close meanwhile.
    virtual QWidget* EditingWindow() { return nullptr; }
    /// Comes before the question whether to leave the program, which may yet be answered with No.
    virtual void OnClosing() {}

protected:
    explicit ViewTool(CZorvanNView& view) : m_view(view) {}

    CZorvanNView& m_view;
};

std::vector<std::unique_ptr<ViewTool>> MakeViewTools(CZorvanNView& view);

/// Shows a window in its restored size, on top and with the focus.
void BringToFront(QWidget& window);
/// Asks a visible window to close, and shows a hidden one.
void ToggleWindow(QWidget& window);
