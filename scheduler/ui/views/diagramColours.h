#pragma once

#include <QPalette>

// Some colours are others on dark paper.
inline bool isDark(const QPalette& palette) { return palette.base().color().lightness() < 128; }

// The diagram and its key use the same.
namespace diagramColours {
inline const QColor paper(255, 255, 128), value(128, 128, 255), capacity(255, 128, 128), capacityBound(255, 0, 0),
    cursor(0, 128, 0);

// A line that is seen on the paper as well as around the values.
inline QColor valueBound(const QPalette& palette) {
    return isDark(palette) ? QColor(210, 210, 255) : QColor(0, 0, 255);
}
} // namespace diagramColours
