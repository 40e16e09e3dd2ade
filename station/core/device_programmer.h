#pragma once

class OperatorInterface;

constexpr auto kDeviceProgrammerLock = "FX2_ZV3_pultK2000pro_mutex_name";
constexpr auto kDeviceProgrammerFile = "FendixKyrel-2-pultK2000.exe";

/// Whether the outside device-programming tool runs; it then owns the control panel's port.
/// With `start`, a tool that is not running is started first. `console`, when given, hears that it is already open
/// or why it did not start.
bool RunDeviceProgrammerOnce(bool start, OperatorInterface* console = nullptr);
