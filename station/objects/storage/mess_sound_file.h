#pragma once

#include "station/objects/reference/reference_items.h"

class Database;

/// A message type's own sound is kept in the database and played from a file under MESS_SOUNDS.
struct s_mess_sound_file {
    /// An extension becomes part of a path on every workstation: only Latin letters and digits will do.
    static bool IsSafeExtension(const QString& extension);

    // Empty for a type without a sound of its own, or with an unsafe extension.
    static QString MakeName(const s_MessTypeItem& type);
    static QString MakeDemoName(const s_MessTypeItem& type);

    /// True when it wrote the file. With `check` a file that already holds the stored sound is left alone.
    static bool ExtractFromBase(const s_MessTypeItem& type, Database& db, const QString& path, bool check);
    static bool ExtractTypeFile(const s_MessTypeItem& type, Database& db, bool check);
    static bool ExtractDemoFile(const s_MessTypeItem& type, Database& db, bool check);
};
