#pragma once

#include <QByteArray>

#include <optional>

class QString;

/// Turns a WMF or EMF drawing, known by its content, into SVG. Nothing for any other file, and for a drawing that is
/// damaged or takes too long. The work is done by `wmf2svg` or `emf2svg-conv` while the event loop runs.
std::optional<QByteArray> MetafileAsSvg(const QString& path);
