#pragma once

#include "platform/result.h"

#include <QString>

#include <optional>

namespace platform {

/// Seals a secret into Base64 text that only this installation can open. The key is a file in the installation
/// folder that only its owner can read; it is made at first use.
Result<QString> ProtectSecret(const QString& secret);

/// Nothing when the text was not made by ProtectSecret in this installation.
std::optional<QString> UnprotectSecret(const QString& sealed);

} // namespace platform
