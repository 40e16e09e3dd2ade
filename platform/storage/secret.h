#pragma once

#include "platform/result.h"

#include <QString>

namespace platform {

/// Seals a secret into Base64 text that only this installation can open. The key is a file in the installation
/// folder that only its owner can read; it is made at first use.
Result<QString> ProtectSecret(const QString& secret);

/// Whether the text has the form of a sealed one, whoever sealed it: 38 or more Base64 characters.
bool LooksSealed(const QString& text);

/// Fails, naming the key file, when the text was not made by ProtectSecret with the key that is there now.
Result<QString> UnprotectSecret(const QString& sealed);

} // namespace platform
