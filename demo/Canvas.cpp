/*
 * Keeps a picture as rows of characters and sends it to standard output. Text and lines both end
 * in put, so clipping is decided in one place.
 */
#include "demo/Canvas.h"

#include <algorithm>
#include <cmath>
#include <iostream>

void Canvas::put(int x, int y, char mark) {
    if (y >= 0 && y < int(rows.size()) && x >= 0 && x < int(rows[y].size())) rows[y][x] = mark;
}

void Canvas::write(int x, int y, const std::string& text) {
    for (const char c : text) put(x++, y, c);
}

void Canvas::line(double x1, double y1, double x2, double y2) {
    const double dx = x2 - x1, dy = y2 - y1;
    // A dx of 10 and a dy of 3 give 11 steps. The added step keeps the division below from
    // dividing by zero for a line without length.
    const int steps = int(std::max(std::abs(dx), 2 * std::abs(dy))) + 1;
    const char mark = std::abs(dy) * 4 < std::abs(dx) ? '-'
                      : std::abs(dx) < std::abs(dy)   ? '|'
                      : dx * dy > 0                   ? '\\'
                                                      : '/';
    for (int i = 0; i <= steps; ++i)
        put(int(std::lround(x1 + dx * i / steps)), int(std::lround(y1 + dy * i / steps)), mark);
}

void Canvas::print() const {
    // In a blank row nothing is found, and npos + 1 wraps to 0, which leaves an empty string.
    for (const std::string& row : rows) std::cout << "   " << row.substr(0, row.find_last_not_of(' ') + 1) << '\n';
}
