#include "station/core/object_pictures.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"

QString ObjectPicturePath(s_ObjAddr address, int index)
{
    return platform::InstallationPath(
        QString::asprintf("PICT/N%05d_R%02d_#%02d", address.NOMER, address.RAZDEL, index));
}

Status SaveObjectPictureFile(s_ObjAddr address, int index, const QByteArray& bytes)
{
    if (Status made = platform::MakeFolders(platform::InstallationPath("PICT")); !made)
        return made;
    return platform::ReplaceFile(ObjectPicturePath(address, index), bytes);
}
