#pragma once

#include <QtGlobal>

#include <algorithm>
#include <span>

constexpr bool IsAmong(quint16 value, std::span<const quint16> values)
{
    return std::ranges::find(values, value) != values.end();
}
