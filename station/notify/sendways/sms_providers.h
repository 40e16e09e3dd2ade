#pragma once

#include "station/core/records/send_way.h"

#include <array>

// The values of `m_provider` that go through an SMS-over-HTTP service.
constexpr qint32 kSmsProviderBeeLine = 1;
constexpr qint32 kSmsProviderMts = 2;
constexpr qint32 kSmsProviderGateway = 3;

/// What the editor offers for a new way.
inline constexpr std::array kOfferedSmsProviders{kSmsProviderNone, kSmsProviderModem, kSmsProviderMts,
                                                 kSmsProviderGateway};

constexpr bool IsHttpSmsProvider(qint32 provider)
{
    return provider >= kSmsProviderBeeLine && provider <= kSmsProviderGateway;
}

QString m_a_SmsProviderName(qint32 provider);
