#pragma once
// The family of icons: thin strokes on a grid of 18 by 18, drawn at the screen's resolution in the palette's text
// colour, with one accent colour for each kind of thing.

#include <QColor>
#include <QIcon>

namespace desktop {

// The drawing is the inside of an SVG document of 18 by 18; shapes have no fill and strokes in the text colour. The
// word "accent" stands for the accent colour: <circle cx="9" cy="9" r="3" fill="accent"/>
QIcon StrokeIcon(const QByteArray& drawing, const QColor& accent = {});

} // namespace desktop
