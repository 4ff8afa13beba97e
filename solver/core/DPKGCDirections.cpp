/*
 * Keeps directions in a forest of summed turns. Joining two classes stores one turn between their
 * roots, worked out from the turn between two members, and changing a link later works out that
 * root turn again from what lies below it.
 */
#include "solver/core/DPKGCDirections.h"

#include "solver/core/Geo2D.h"

#include <utility>

DPKGCDirections::DPKGCDirections(int count) : above_(count, -1), turn_(count, 0.0), size_(count, 1), classes_(count) {
    links_.reserve(count);
}

double DPKGCDirections::Turn(int a, int b) const {
    double turn = 0;
    for (; above_[b] >= 0; b = above_[b]) turn += turn_[b];
    for (; above_[a] >= 0; a = above_[a]) turn -= turn_[a];
    return Geo2DFoldAngle(turn);
}

int DPKGCDirections::Join(int a, int b, double turn) {
    int lower = Root(b), upper = Root(a);
    if (lower == upper) return -1;
    if (size_[lower] > size_[upper]) std::swap(lower, upper);
    links_.push_back({a, b, lower, upper});
    above_[lower] = upper;
    classes_.Join(lower, upper);
    size_[upper] += size_[lower];
    SetTurn(static_cast<int>(links_.size()) - 1, turn);
    return static_cast<int>(links_.size()) - 1;
}

void DPKGCDirections::SetTurn(int link, double turn) {
    const Link& joined = links_[link];
    // From the root over a to the root over b.
    const double between = turnBelow(joined.a, joined) + turn - turnBelow(joined.b, joined);
    // The stored turn is lower minus upper, so its sign depends on which root went below: with a
    // at 0.2 and b at 0.1 under their roots and 0.5 between them, it is 0.6 when b's root is the
    // lower and -0.6 otherwise.
    bool lowerHoldsB = false;
    for (int i = joined.b; i >= 0 && !lowerHoldsB; i = above_[i]) lowerHoldsB = i == joined.lower;
    turn_[joined.lower] = Geo2DFoldAngle(lowerHoldsB ? between : -between);
}

double DPKGCDirections::turnBelow(int object, const Link& link) const {
    double turn = 0;
    for (; object != link.lower && object != link.upper; object = above_[object]) turn += turn_[object];
    return turn;
}
