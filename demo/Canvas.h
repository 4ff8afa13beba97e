#pragma once

#include <string>
#include <vector>

// Draws in characters, for terminals.
class Canvas {
public:
    Canvas(int width, int height) : rows(height, std::string(width, ' ')) {}

    // Clipped to the canvas; x from the left, y from the top.
    void put(int x, int y, char mark);
    void write(int x, int y, const std::string& text);
    void line(double x1, double y1, double x2, double y2);
    void print() const;

private:
    std::vector<std::string> rows;
};
