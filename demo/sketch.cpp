// A bracket drawn by hand, dimensioned and solved, then solved again with another width.

#include "demo/Canvas.h"
#include "solver/api/DPKPublicAPI.h"

#include <array>
#include <cstdio>
#include <iostream>
#include <stdexcept>

namespace {

constexpr int corners = 6;

// Corners and sides are separate objects in one solver context, tied together by constraints. The
// drawn coordinates are only a start; after solve, the corners are read back from the context.
class Bracket {
public:
    Bracket() : context(DPKCreateContext(1e-6, 1e-6)) {
        // An L, as a hand draws it.
        const double drawn[corners][2] = {{0, 0}, {78, 2}, {81, 14}, {13, 11}, {11, 52}, {-2, 49}};
        for (int i = 0; i < corners; ++i) points[i] = DPKCreatePoint(context, drawn[i]);
        for (int i = 0; i < corners; ++i) {
            const int next = (i + 1) % corners;
            // Each side starts exactly through its two drawn corners, so the incidences hold from
            // the beginning and only slants and lengths have to change.
            const double direction[2] = {drawn[next][0] - drawn[i][0], drawn[next][1] - drawn[i][1]};
            const DPKHandle side = DPKCreateLine(context, drawn[i], direction);
            DPKCreateIncidence(context, points[i], side);
            DPKCreateIncidence(context, points[next], side);
            // Sides alternate around an L: those from corners 0, 2 and 4 become level, the others
            // upright.
            i % 2 == 0 ? DPKCreateHorizontality(context, side) : DPKCreateVerticality(context, side);
        }
        // Directions and distances leave the position open; without a fixed corner the whole
        // bracket could slide.
        DPKCreateFixation(context, points[0]);
        // Four distances are enough, as the other two sides follow: 80 - 12 = 68 and 50 - 12 = 38.
        width = DPKCreateDistance(context, 80, points[0], points[1]);
        DPKCreateDistance(context, 12, points[1], points[2]);
        DPKCreateDistance(context, 50, points[0], points[5]);
        DPKCreateDistance(context, 12, points[5], points[4]);
    }
    ~Bracket() { DPKRemoveContext(context); }
    // A copy would remove the same context a second time.
    Bracket(const Bracket&) = delete;
    Bracket& operator=(const Bracket&) = delete;

    // Changes only the stored dimension; the corners follow with the next solve.
    void setWidth(double value) { DPKModifyObjectParamValue(context, width, 0, value); }
    void solve() {
        if (DPKApplyChanges(context) != DPK_OK || !(DPKGetStatus(context) & DPK_STATUS_SATISFIED))
            throw std::runtime_error("the bracket can't be solved");
    }

    void draw() const {
        // Canvas rows grow downwards, so y is turned over at 51. A corner at 50 lands in row 0,
        // one at 0 in row 13, the last of 14.
        constexpr double columnsPerUnit = 0.6, rowsPerUnit = 0.25, height = 51;
        Canvas canvas(76, 14);
        const auto x = [&](int i) { return 2 + columnsPerUnit * at(i, 0); };
        const auto y = [&](int i) { return rowsPerUnit * (height - at(i, 1)); };
        for (int i = 0; i < corners; ++i) canvas.line(x(i), y(i), x((i + 1) % corners), y((i + 1) % corners));
        // Drawn after all lines, which would otherwise overwrite the corner marks.
        for (int i = 0; i < corners; ++i) canvas.put(int(x(i) + 0.5), int(y(i) + 0.5), 'o');
        canvas.print();
        std::cout << "   corners:";
        // printf and cout keep their order here because the standard streams are synchronised by
        // default.
        for (int i = 0; i < corners; ++i) std::printf(" (%.3g, %.3g)", at(i, 0), at(i, 1));
        std::cout << "\n\n";
    }

private:
    double at(int corner, int coordinate) const {
        const double value = DPKGetObjectParam(context, points[corner], coordinate);
        // Rounding remains of the solver would be printed as -0 or as tiny powers of ten.
        return value > -1e-9 && value < 1e-9 ? 0 : value;
    }

    DPKContext context;
    std::array<DPKHandle, corners> points{};
    DPKHandle width = 0;
};

} // namespace

void showSketch() {
    Bracket bracket;
    std::cout << "Tamrel: a bracket as a hand draws it\n\n";
    bracket.draw();
    bracket.solve();
    std::cout << "Solved: level and upright, 80 wide, 50 high, 12 thick\n\n";
    bracket.draw();
    // Corners 1 and 2 can move to x = 110 while the others already meet their constraints where
    // they are.
    bracket.setWidth(110);
    bracket.solve();
    std::cout << "One dimension edited: 110 wide\n\n";
    bracket.draw();
}
