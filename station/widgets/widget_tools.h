#pragma once

#include <QImage>

#include <chrono>
#include <optional>

class QWidget;

/// The hourglass over all windows for as long as this object lives.
class WaitCursor {
public:
    WaitCursor();
    ~WaitCursor();
    Q_DISABLE_COPY_MOVE(WaitCursor)
};

/// Blinks a visible control red `count` times and gives it the focus. Returns at once.
void FlashWindowRect(QWidget* control, int count, std::chrono::milliseconds pause);

/// Reads a picture of any known format, whatever its extension. Network paths and huge pictures are refused.
/// The event loop runs while a metafile is drawn.
std::optional<QImage> LoadPictureFromFile(const QString& path);

/// Opens a window that lists this machine's network addresses; `all` adds hardware addresses and idle interfaces.
void ShowIpConfigConsole(QWidget* owner, bool all);
