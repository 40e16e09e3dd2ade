#pragma once

#include "common/threads/locked_queue.h"

/// Wakes a port's worker when one of its settings or requests has changed.
class ChangeNotifier : private PushNotifier {
public:
    /// `wake` runs on the changing thread and should only post or signal. A worker passes {} before it dies.
    void SetListener(std::function<void()> wake) { SetOnPush(std::move(wake)); }
    void Notify() { NotifyPush(); }
};
