#include "station/console/tools/picture_tool.h"

#include "station/console/view/main_view.h"
#include "station/objects/reference_data.h"
#include "station/runtime/parts/links/station_network.h"
#include "station/runtime/station_runtime.h"

#include <QApplication>
#include <QPointer>

PictureTool::PictureTool(CZorvanNView& view)
    : ViewTool(view), m_window(&view, view.Runtime().Data().m_Objects, Downloader())
{
    view.Commands().Bind(Command::ObjectPicture, {.run = [this] { Toggle(); },
                                                  .isEnabled = [&view] { return view.IsReady(); },
                                                  .isPressed = [this] { return m_window.isVisible(); }});
}

void PictureTool::OnPictureRequested(s_ObjAddr address)
{
    const QPointer window = &UsableWindow();
    window->ShowPicture(address);
    // The work may have stopped during a download.
    if (window && m_view.IsReady())
        BringToFront(*window);
}

void PictureTool::Toggle()
{
    if (m_window.isVisible() && m_window.GetObjAddr() == m_view.SelectedObject())
        m_window.hide();
    else
        OnPictureRequested(m_view.SelectedObject());
}

/// A modal dialog, such as an object card, blocks all windows but its own, so it gets one of its own.
CShowPictureDialog& PictureTool::UsableWindow()
{
    QWidget* dialog = QApplication::activeModalWidget();
    if (!dialog)
        return m_window;
    m_window.hide();
    auto* window = dialog->findChild<CShowPictureDialog*>();
    return window ? *window : *new CShowPictureDialog(dialog, m_view.Runtime().Data().m_Objects, Downloader());
}

CShowPictureDialog::Download PictureTool::Downloader() const
{
    return [&runtime = m_view.Runtime()](s_ObjAddr address, int index) {
        return runtime.Network().DownloadPicture(address, index);
    };
}
