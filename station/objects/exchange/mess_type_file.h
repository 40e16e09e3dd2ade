#pragma once

#include "station/objects/storage/mess_type_storage.h"

// A *.messtypeexp file carries the operators' settings of the message types to another station. Sounds do not travel.

QByteArray MessTypesFileContent(const ReferenceData& data);

/// The settings of those types of the file that can be edited here. What an element leaves out is the factory's.
Result<std::vector<MessTypeSettings>> ReadMessTypesFile(const QString& path, const ReferenceData& data);
