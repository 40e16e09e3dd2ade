#pragma once

#include "platform/result.h"
#include "station/objects/reference/reference_items.h"

#include <QByteArray>

#include <vector>

class Database;
class ReferenceData;

constexpr int kMessTextLength = 100;
constexpr int kMaxMessSoundBytes = 512'000;

/// What an operator can set for a message type.
struct MessTypeSettings {
    quint16 code = 0;
    QString text = {};
    quint8 color = 0;
    bool colorUsed = false;
    bool acknowledged = false;
    MessSoundMode soundMode = MessSoundMode::Default;
};

/// A sound on its way into the database.
struct MessSoundFile {
    QByteArray bytes = {};
    QString extension = {};

    /// Nothing for one without bytes.
    std::optional<StoredMessSound> Description() const;
};

/// Only the devices' messages can be changed, not the station's own.
bool IsEditableMessType(const s_MessTypeItem& type);
/// By ascending code.
std::vector<s_MessTypeItem> EditableMessTypes(const ReferenceData& data);
MessTypeSettings FactorySettings(const s_MessTypeItem& type);

/// Refuses a file that is empty or too large, or whose extension could not be part of a file name everywhere.
Result<MessSoundFile> ReadMessSoundFile(const QString& path);

// Each is one transaction, and changes `data` only after the commit. Stored sounds stay unless a new one is given.

/// A sound without bytes removes the stored one.
Status SaveMessType(Database& db, ReferenceData& data, const MessTypeSettings& settings,
                    const std::optional<MessSoundFile>& newSound);
Status SaveMessTypes(Database& db, ReferenceData& data, const std::vector<MessTypeSettings>& settings);
Status ResetAllMessTypes(Database& db, ReferenceData& data);
