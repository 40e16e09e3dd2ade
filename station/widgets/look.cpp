#include "station/widgets/look.h"

#include "common/qt_texts.h"

#include <QApplication>

namespace {

// The largest dialogs must fit 1280x1024 whatever font the desktop proposes.
constexpr int kDialogFontPixels = 13;

QFont PixelFont(const QString& family, QFont::StyleHint fallback, int pixels, QFont::Weight weight)
{
    QFont font(family);
    font.setStyleHint(fallback);
    font.setPixelSize(pixels);
    font.setWeight(weight);
    return font;
}

} // namespace

void ApplyStationLook()
{
    QApplication::setStyle("Fusion");
    QApplication::setFont(SansFont(kDialogFontPixels));
    UseRussianQtTexts();
}

QFont SansFont(int pixels, QFont::Weight weight)
{
    return PixelFont("Arial", QFont::SansSerif, pixels, weight);
}

QFont SerifFont(int pixels, QFont::Weight weight)
{
    return PixelFont("Times New Roman", QFont::Serif, pixels, weight);
}

QFont MonoFont(int pixels, QFont::Weight weight)
{
    return PixelFont("Courier New", QFont::TypeWriter, pixels, weight);
}
