#pragma once

#include <QColor>

// The diagram and its key use the same.
namespace diagramColours {
inline const QColor paper(255, 255, 128), value(128, 128, 255), valueBound(0, 0, 255), capacity(255, 128, 128),
    capacityBound(255, 0, 0), cursor(0, 128, 0);
}
