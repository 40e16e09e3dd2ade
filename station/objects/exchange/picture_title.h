#pragma once

#include "common/obj_addr.h"

#include <optional>

class CZV3ObjectsList;

struct PictureFileAndTitle {
    QString path;
    QString title;
};

/// Nothing when there is no such object.
std::optional<PictureFileAndTitle> ObjPict_FileNameAndTitle(const CZV3ObjectsList& objects, s_ObjAddr address,
                                                            int index);
