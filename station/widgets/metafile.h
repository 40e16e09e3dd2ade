#pragma once

#include <QImage>

#include <optional>

/// Whether the file is a WMF or EMF drawing, by its content.
bool IsMetafile(const QString& path);

/// Draws it on white, at its own size unless that is larger than any screen. Nothing for a drawing that is damaged or
/// takes too much time or memory. The event loop runs meanwhile.
std::optional<QImage> DrawMetafile(const QString& path);
