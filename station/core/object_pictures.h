#pragma once

#include "common/obj_addr.h"
#include "platform/result.h"

#include <QByteArray>

/// The file of one of an object's pictures, such as PICT/N00012_R03_#00 in the installation folder.
QString ObjectPicturePath(s_ObjAddr address, int index);

/// Stores the picture on this workstation. A failure leaves the earlier picture in place.
Status SaveObjectPictureFile(s_ObjAddr address, int index, const QByteArray& bytes);
