#pragma once

#include "common/obj_addr.h"
#include "platform/result.h"

#include <QDialog>
#include <QImage>

#include <functional>

class CZV3ObjectsList;

/// The modeless window with an object's scheme. Esc, the close box and a double click with the right button hide it.
class CShowPictureDialog : public QDialog {
    Q_OBJECT

public:
    /// Brings this workstation's copy of a picture up to date. Only a client has anything to do.
    using Download = std::function<Status(s_ObjAddr address, int index)>;

    CShowPictureDialog(QWidget* parent, const CZV3ObjectsList& objects, Download download);

    /// Loads the picture; the caller shows the window. It stays empty for an object without a readable picture.
    void ShowPicture(s_ObjAddr address, int index = 0, bool askServer = true);
    s_ObjAddr GetObjAddr() const { return m_address; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    void Present(const QString& caption, const QImage& picture = {});

    const CZV3ObjectsList& m_objects;
    Download m_download;
    s_ObjAddr m_address;
    QImage m_picture;
    QImage m_fitted; ///< Shrunk to the window's last size.
};
