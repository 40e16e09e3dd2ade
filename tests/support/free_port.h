#pragma once

#include <QtGlobal>

/// A port that is free for TCP and UDP, and that no other running test is given.
quint16 FreePort();
