#pragma once

// What the key settings of both programs hold until an installation changes them. Each is 16 ASCII characters.

inline constexpr char kDefaultDeviceKey[] = "ZorvanDeviceKey1";
inline constexpr char kDefaultRelayKey[] = "ZorvanRelayKey01";
inline constexpr char kDefaultLinkKey[] = "ZorvanLinkKey001";
