/*
 * Finds distances between two points that equal the distance of one of them, the centre, from a
 * line through the other, and gives them that line as their foot line. Sizes puts variables that
 * two-variable equations make equal into one group. Offsets keeps point-to-line distances as a
 * sorted table of point, group and line, which FindTangent searches. All groups are joined before
 * Offsets reads them, since a later join could change the numbers it has stored.
 */
#include "solver/core/rounded_corners.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>

namespace {

constexpr int NoSize = -1;

// Variables that an equation makes equal, whatever their signs.
class Sizes {
public:
    explicit Sizes(const DPKCluster& cluster) {
        // An equation that fails the test adds no numbers, and Of() answers NoSize for a variable
        // without one. Chains work: a = b and b = c number the three 0, 1 and 2 and join them into
        // one group.
        for (const DPKIntEngConstraint* equation : cluster.EngConstraints())
            if (equation->VariableCount() == 2 && makesEqual(*equation))
                groups_.Join(number(equation->Variable(0)), number(equation->Variable(1)));
    }

    bool IsEmpty() const { return numbers_.empty(); }
    int Of(const DPKIntVariable* variable) const {
        const auto known = numbers_.find(variable);
        return known == numbers_.end() ? NoSize : groups_.Find(known->second);
    }

private:
    // Tries the form at (1, 1) and (2, 2), then at (1, -1) and (2, -2). One sample would not do: a
    // + b - 2 is 0 at (1, 1) but 2 at (2, 2). ReadValues comes first so that values_ has its
    // entries before they are overwritten by index.
    bool makesEqual(const DPKIntEngConstraint& equation) {
        equation.ReadValues(values_);
        const auto holdsFor = [&](double sign) {
            return std::all_of(std::begin(samples), std::end(samples), [&](double size) {
                values_[0] = size, values_[1] = sign * size;
                return equation.Form().Value(values_.data()) == 0;
            });
        };
        return holdsFor(1) || holdsFor(-1);
    }
    int number(const DPKIntVariable* variable) {
        // The count before Add() is the index of the group that Add() then appends, which keeps
        // numbers_ and groups_ in step.
        const auto [known, isNew] = numbers_.try_emplace(variable, groups_.Count());
        if (isNew) groups_.Add();
        return known->second;
    }

    static constexpr double samples[] = {1, 2};
    std::unordered_map<const DPKIntVariable*, int> numbers_;
    DPKGroups groups_;
    std::vector<double> values_;
};

// How far points lie from lines: 0, or one of the sizes.
class Offsets {
public:
    Offsets(const std::vector<const DPKIntPointLineDistance*>& distances, const Sizes& sizes) {
        for (const DPKIntPointLineDistance* distance : distances) {
            // Distances without a variable are 0 here, as findDistances drops the others, so
            // NoSize in the table means that the point is on the line. A variable without a group
            // must be left out, or it would pass for that.
            const int size = distance->VariableCount() ? sizes.Of(distance->Variable(0)) : NoSize;
            if (distance->VariableCount() == 0 || size != NoSize)
                offsets_.push_back({distance->Point()->Number(), size, distance->Line()});
        }
        std::sort(offsets_.begin(), offsets_.end(), isBefore);
    }

    // A line that holds the point and lies that far from the centre; null when there is none.
    DPKIntLine* FindTangent(const DPKIntPoint& point, const DPKIntPoint& centre, int size) const {
        auto offset =
            std::lower_bound(offsets_.begin(), offsets_.end(), Offset{point.Number(), NoSize, nullptr}, isBefore);
        for (; offset != offsets_.end() && offset->point == point.Number() && offset->size == NoSize; ++offset)
            if (std::binary_search(offsets_.begin(), offsets_.end(), Offset{centre.Number(), size, offset->line},
                                   isBefore))
                return offset->line;
        return nullptr;
    }

private:
    struct Offset {
        uint32_t point;
        int size;
        DPKIntLine* line;
    };
    static bool isBefore(const Offset& a, const Offset& b) {
        const auto key = [](const Offset& o) { return std::tuple(o.point, o.size, o.line ? o.line->Number() : 0); };
        return key(a) < key(b);
    }

    std::vector<Offset> offsets_;
};

// Of points on lines, and of those that a line may touch the circle around. Empty unless there are both.
std::vector<const DPKIntPointLineDistance*> findDistances(const DPKCluster& cluster) {
    std::vector<const DPKIntPointLineDistance*> distances;
    bool isAnyOnLine = false, isAnyMeasured = false;
    for (const DPKIntConstraint* constraint : cluster.GeoConstraints()) {
        if (constraint->GetKind() != DPKIntKindPointLineDistance) continue;
        const bool isMeasured = constraint->VariableCount() > 0, isOnLine = !isMeasured && constraint->Value() == 0;
        isAnyMeasured |= isMeasured;
        isAnyOnLine |= isOnLine;
        if (isMeasured || isOnLine) distances.push_back(static_cast<const DPKIntPointLineDistance*>(constraint));
    }
    // FindTangent needs an entry of both sorts, so one sort alone is as good as none.
    if (!isAnyOnLine || !isAnyMeasured) distances.clear();
    return distances;
}

} // namespace

void DPKMarkRoundedCorners(const DPKCluster& cluster) {
    const auto relatesTwo = [](const DPKIntEngConstraint* equation) { return equation->VariableCount() == 2; };
    if (std::none_of(cluster.EngConstraints().begin(), cluster.EngConstraints().end(), relatesTwo)) return;
    const std::vector<const DPKIntPointLineDistance*> distances = findDistances(cluster);
    if (distances.empty()) return;
    const Sizes sizes(cluster);
    if (sizes.IsEmpty()) return;
    const Offsets offsets(distances, sizes);
    for (DPKIntConstraint* constraint : cluster.GeoConstraints()) {
        if (constraint->GetKind() != DPKIntKindPointsDistance) continue;
        auto& distance = static_cast<DPKIntPointsDistance&>(*constraint);
        const int size = sizes.Of(distance.Variable(0));
        if (size == NoSize) continue;
        const DPKIntPoint &first = *distance.Point(0), &second = *distance.Point(1);
        DPKIntLine* tangent = offsets.FindTangent(first, second, size);
        // Either point may be the centre. If neither fits, null is set, so that no line stays from
        // an earlier call.
        distance.SetFootLine(tangent ? tangent : offsets.FindTangent(second, first, size));
    }
}
