#pragma once

#include <chrono>
#include <functional>

/// Waits until `done` holds while this thread's event loop keeps running, so that alarms go on being taken in.
/// False when `timeout` has passed on the replaceable clock, or when the thread was told to quit.
bool WaitInEventLoop(const std::function<bool()>& done, std::chrono::milliseconds timeout);

/// Runs slow `work` on another thread and returns when it has ended. This thread's event loop keeps running meanwhile.
/// An exception from `work` is thrown again here.
void RunBesideEventLoop(const std::function<void()>& work);
