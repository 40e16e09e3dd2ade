#pragma once

// The keys and passwords of the settings are stored sealed. One that does not open, because the installation's key file
// is missing, damaged or another one's, is "locked": its member holds the sealed text, which is of no use as a secret.
// Those of a document that could not be read are locked too: their members hold public defaults.

#include "station/core/settings/program_settings.h"

/// Replaces the texts that were just read from the documents with the secrets they hold. `unreadDocuments` has the
/// reasons by file name.
void OpenSecrets(s_ProgramSettings& settings, const std::map<QString, QString>& unreadDocuments);

/// The last load could not read the document, so it must not be overwritten: it may have been mended since.
bool IsUnread(const s_ProgramSettings& settings, const QString& document);

/// The password with which this client logs in to its server was protected by the Windows computer that its settings
/// come from. Nothing can open it here, so it has to be typed anew. A server, which does not use it, drops it.
bool IsPasswordLeftBehind(const s_ProgramSettings& settings);

/// The settings as they go into the documents. While any secret is locked, only those that were given a new value are
/// sealed: the others keep their texts, so that all of them open again once the key file is back.
Result<s_ProgramSettings> WithSealedSecrets(const s_ProgramSettings& settings);

/// Tells the operator which secrets are locked, why, and what to do about it. Empty when none is.
QString DescribeLockedSecrets(const s_ProgramSettings& settings);
