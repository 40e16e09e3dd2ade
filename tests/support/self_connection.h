#pragma once

#include <QtGlobal>

#include <functional>

/// Calls `connectTo` with a port of 127.0.0.1 on which nobody listens, over and over, until the system happens to give
/// the attempt that same port as its own: once in some ten thousand times. `connectTo` returns whether it takes itself
/// for connected. True when it refused that connection.
bool RefusesToConnectToItself(const std::function<bool(quint16 port)>& connectTo);
