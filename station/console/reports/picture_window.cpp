#include "station/console/reports/picture_window.h"

#include "platform/storage/installation.h"
#include "station/core/pictures/picture_store.h"
#include "station/objects/exchange/picture_title.h"
#include "station/resources/icons.h"
#include "station/widgets/widget_tools.h"

#include <QFile>
#include <QMouseEvent>
#include <QPainter>
#include <QPointer>

namespace {

constexpr QSize kFirstSize(800, 600);

/// A picture keeps its proportions and is never enlarged.
QSize FittedSize(QSize picture, QSize area)
{
    return picture.scaled(picture.boundedTo(area), Qt::KeepAspectRatio);
}

/// It belongs to no object, so nothing else would ever take it out of the pictures' folder.
void RemoveScratchFile()
{
    QFile::remove(platform::InstallationPath("PICT/Nxxxxx_Rxx_#xx"));
}

} // namespace

CShowPictureDialog::CShowPictureDialog(QWidget* parent, const CZV3ObjectsList& objects, Download download)
    : QDialog(parent), m_objects(objects), m_download(std::move(download))
{
    setObjectName("objectPicture");
    setWindowIcon(DrawIcon(Icon::FloorPlan));
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowFlag(Qt::WindowMinMaxButtonsHint);
    resize(kFirstSize);
    Present({});
    RemoveScratchFile();
    connect(this, &QObject::destroyed, &RemoveScratchFile);
}

void CShowPictureDialog::ShowPicture(s_ObjAddr address, int index, bool askServer)
{
    // Until the new scheme is there, the last object's must not pass for it.
    m_address = address;
    Present({});
    const auto file = ObjPict_FileNameAndTitle(m_objects, address, index);
    if (!file)
        return;

    // The event loop runs during a download and while a metafile is drawn.
    const auto isStillWanted = [self = QPointer(this), address] { return self && self->m_address == address; };
    if (askServer) {
        const Status downloaded = m_download(address, index);
        if (!isStillWanted())
            return;
        if (!downloaded)
            return Present("Не удалось скачать файл с сервера");
    }
    m_a_ObjPict_StoreReceived(address, index);
    const std::optional<QImage> picture = LoadPictureFromFile(file->path);
    if (isStillWanted())
        Present(file->title, picture.value_or(QImage()));
}

void CShowPictureDialog::paintEvent(QPaintEvent* /*event*/)
{
    if (m_picture.isNull())
        return;
    if (const QSize fitted = FittedSize(m_picture.size(), size()); m_fitted.size() != fitted) {
        // Smoothly, or the thin lines of a floor plan would drop out. Qt 6.4 gives a picture back in as few colours as
        // it had, so it first gets all shades.
        const auto allShades = m_picture.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
        m_fitted = m_picture.convertToFormat(allShades).scaled(fitted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    QPainter(this).drawImage((width() - m_fitted.width()) / 2, (height() - m_fitted.height()) / 2, m_fitted);
}

void CShowPictureDialog::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() == Qt::RightButton)
        hide();
}

void CShowPictureDialog::Present(const QString& caption, const QImage& picture)
{
    m_picture = picture;
    m_fitted = {};
    setWindowTitle("[для выхода - ESC]   " + caption);
    update();
}
