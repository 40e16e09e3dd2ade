#pragma once

#include <QImage>

#include <chrono>
#include <optional>

class QWidget;

/// Blinks a visible control red `count` times and gives it the focus. Returns at once.
void FlashWindowRect(QWidget* control, int count, std::chrono::milliseconds pause);

/// Reads a picture of any known format, whatever its extension. Network paths and huge pictures are refused.
std::optional<QImage> LoadPictureFromFile(const QString& path);

/// Opens a window that lists this machine's network addresses; `all` adds hardware addresses and idle interfaces.
void ShowIpConfigConsole(QWidget* owner, bool all);
