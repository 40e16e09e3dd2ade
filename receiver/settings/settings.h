#pragma once

#include "platform/result.h"
#include "receiver/settings/cid_assembly.h"
#include "receiver/settings/cipher_keys.h"
#include "receiver/settings/common_settings.h"
#include "receiver/settings/relay_link_settings.h"
#include "receiver/settings/security_list.h"

class QJsonObject;

struct s_host_port {
    QString host;
    quint16 port = 0;

    bool operator==(const s_host_port&) const = default;
};

/// Everything in config.json. A plain value: threads get copies, never the live record.
struct s_settings {
    s_common_settings common;
    s_host_port station{"localhost", 4461};
    s_kyrel_security_list security;
    s_CID_converter_new_communication cidLink;
    s_kyr2000_converter_communication kyr2000Link;
    s_CID_converter_new_stream cidAssembly;
    s_cipher_keys keys;

    static s_settings FromJsonObject(const QJsonObject& document);
    QVariantMap ToVariantMap() const;

    /// A missing file is a first start and gives the defaults. A damaged one gives them too, but is reported.
    Status LoadFromFile(const QString& path);
    /// Replaces the file in one step, readable by its owner only. A damaged file that is still
    /// there is first put aside, see platform::DamagedCopyPath.
    Status SaveToFile(const QString& path) const;
};

/// config.json in the installation folder.
QString ConfigJsonPath();
