#pragma once

#include "receiver/settings/number_ranges.h"

#include <QMap>
#include <QUuid>
#include <QVariantMap>

#include <array>
#include <optional>

struct s_decoded_six_bytes;

/// Stands until config.json gives "default_adminpass".
constexpr quint32 kDefaultAdminPassword = 123456;
constexpr quint32 kMaxReplacementGroup = 99;
constexpr int kConvertiblePartitions = 16;
constexpr int kMaxReplacementPartition = 4;

/// Replaces Contact ID event codes when the messages of a rule are relayed.
struct s_cid_user_converter {
    QMap<quint32, quint32> m_code_from_to; ///< A replacement of 0 suppresses the line.
    bool m_ison = false;

    static s_cid_user_converter FromJsonMap(const QVariant& value);
    QVariantMap ToJsonMap() const;

    /// The code to relay in place of `code`, 0 for none. A converter that is off changes nothing.
    quint16 Convert(quint16 code) const;

    bool operator==(const s_cid_user_converter&) const = default;
};

/// How the messages of one device port are checked, admitted and rewritten.
struct s_kyrel_security_rule {
    s_kyrel_security_rule();

    QString m_name;
    QUuid m_guid;
    quint32 adminpass = kDefaultAdminPassword; ///< Shared with the devices. Never log it.
    bool post_replacegroup_ison = false;
    quint32 post_replacegroup_val = 0;
    quint32 m_num_modif = 0; ///< Added to every object number, modulo 2^32.
    bool post_replacerazd_ison = false;
    /// Element N - 1 replaces partition N; 0 leaves that partition as it is.
    std::array<int, kConvertiblePartitions> post_t_zone{};
    s_number_ranges groups; ///< The device groups admitted; at first only group 0.
    s_cid_user_converter m_CID_userConverter;

    /// Nothing when the object has no usable "m_guid".
    static std::optional<s_kyrel_security_rule> FromJsonMap(const QVariant& value, quint32 defaultAdminpass);
    QVariantMap ToJsonMap() const;

    /// Ask with the group as the device sent it, before ApplyPostReplace.
    bool AdmitsGroup(quint32 group) const;
    /// Rewrites the group, partition and object number of an admitted message.
    void ApplyPostReplace(s_decoded_six_bytes& message) const;

    bool operator==(const s_kyrel_security_rule&) const = default;
};
