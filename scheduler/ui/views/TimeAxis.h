#pragma once
// The time axis that all charts of a window share: a ruler of cells of equal width.
// Times are counts of the charts' unit from the project's origin, free time included.

#include <algorithm>
#include <cstdint>

struct TimeAxis {
    std::int64_t position = 0; // the time at the left edge
    int unitsPerCell = 1;
    int cellWidth = 12;
    std::int64_t range = 300; // cells that can be scrolled over; grows
    int visibleCells = 0;

    int xOf(std::int64_t time) const {
        constexpr std::int64_t far = 1'000'000; // pixels
        return int(std::clamp((time - position) * cellWidth / unitsPerCell, -far, far));
    }
    std::int64_t timeAt(int x) const { return position + std::int64_t(x) * unitsPerCell / cellWidth; }
    std::int64_t getEnd() const { return position + std::int64_t(visibleCells) * unitsPerCell; }
};
