#include "station/objects/exchange/picture_title.h"

#include "station/core/object_pictures.h"
#include "station/objects/objects_list.h"

std::optional<PictureFileAndTitle> ObjPict_FileNameAndTitle(const CZV3ObjectsList& objects, s_ObjAddr address,
                                                            int index)
{
    const CObjectCondition* object = objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object)
        return std::nullopt;
    return PictureFileAndTitle{ObjectPicturePath(address, index),
                               QString("Схема объекта %1 #%2 (%3)")
                                   .arg(GetDisplayText(address, objects), QString::number(index), object->NAME)};
}
