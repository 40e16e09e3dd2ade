#pragma once

// The keys and passwords of the settings are stored sealed. One that does not open, because the installation's key file
// is missing, damaged or another one's, is "locked": its member holds the sealed text, which is of no use as a secret.

#include "station/core/settings/program_settings.h"

/// Replaces the texts that were just read from the documents with the secrets they hold.
void OpenSecrets(s_ProgramSettings& settings);

/// The settings as they go into the documents. While any secret is locked, only those that were given a new value are
/// sealed: the others keep their texts, so that all of them open again once the key file is back.
Result<s_ProgramSettings> WithSealedSecrets(const s_ProgramSettings& settings);

/// Tells the operator which secrets are locked, why, and what to do about it. Empty when none is.
QString DescribeLockedSecrets(const s_ProgramSettings& settings);
