#pragma once

#include "common/alarm_record.h"

enum class AlarmJsonForm {
    Full,  ///< For the station.
    Short, ///< For another receiver: without the administrator password.
};

/// What a value of the wrong type, such as a text or a negative number where a count belongs, does to a record.
enum class OnMistyped {
    ReadZero,   ///< The receiver's rule.
    ResetBlock, ///< The station's rule: the block that holds it ("atr", "CONT", "CHAN" or the whole record) keeps its
                ///< defaults.
};

QVariantMap ToJsonMap(const s_decoded_six_bytes& record, AlarmJsonForm form);
/// Compact JSON, all ASCII.
QByteArray ToJsonText(const s_decoded_six_bytes& record, AlarmJsonForm form);

/// What cannot be read gives a default record, so `bIsCorrect` tells whether there is a message to act on.
s_decoded_six_bytes FromJsonMap(const QVariant& map, OnMistyped onMistyped);
s_decoded_six_bytes FromJsonText(const QByteArray& text, OnMistyped onMistyped);
