#include "solver/api/DPKEditMemory.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtShape.h"
#include "solver/api/DPKSolving.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

void DPKEditMemory::Forget() {
    edits_.clear();
    values_.clear();
    places_.clear();
    isOpen_ = isSolving_ = false;
}

void DPKEditMemory::NoteValue(DPKHandle constraint) {
    constexpr std::size_t mostEdits = 20;
    if (!std::exchange(isOpen_, true)) {
        if (edits_.size() == mostEdits) forgetOldest();
        edits_.push_back({doesAllHold(), values_.size(), places_.size()});
    }
    values_.push_back({constraint, context_.GetObjectParam(constraint, 0)});
}

// A drawing that was just loaded may hold, although nobody has solved it.
bool DPKEditMemory::doesAllHold() const {
    if (solving_.DidAllHold()) return true;
    bool doAllHold = true;
    context_.Objects().ForEach<DPKExtConstraint>([&](DPKExtConstraint& constraint) {
        doAllHold = doAllHold && constraint.IsSatisfied(context_.LinearTolerance(), context_.AngularTolerance());
    });
    return doAllHold;
}

// Half of them at once, since all others move up.
void DPKEditMemory::forgetOldest() {
    const auto kept = edits_.begin() + std::ssize(edits_) / 2;
    const auto [didAllHold, firstValue, firstPlace] = *kept;
    values_.erase(values_.begin(), values_.begin() + static_cast<std::ptrdiff_t>(firstValue));
    places_.erase(places_.begin(), places_.begin() + static_cast<std::ptrdiff_t>(firstPlace));
    edits_.erase(edits_.begin(), kept);
    for (Edit& edit : edits_) {
        edit.firstValue -= firstValue;
        edit.firstPlace -= firstPlace;
    }
}

// The latest edit before which all held, and all constraints had the values that they have now.
std::vector<DPKEditMemory::Edit>::iterator DPKEditMemory::findSameValues() {
    std::vector<char> isOther(context_.Objects().End()); // the value before the edit that is looked at
    std::size_t others = 0, next = values_.size();
    for (auto edit = edits_.end(); edit != edits_.begin();) {
        for (--edit; next > edit->firstValue;) {
            const auto& [constraint, value] = values_[--next];
            const bool differs = context_.GetObjectParam(constraint, 0) != value;
            others += differs;
            others -= std::exchange(isOther[constraint], differs);
        }
        if (edit->didAllHold && others == 0) return edit;
    }
    return edits_.end();
}

bool DPKEditMemory::Return() {
    if (!isSolving_) return false;
    isOpen_ = isSolving_ = false;
    const auto earlier = findSameValues();
    if (earlier == edits_.end()) return false;
    // Each object was where it was noted first.
    std::vector<char> isKnown(context_.Objects().End());
    returned_.clear();
    std::copy_if(places_.begin() + static_cast<std::ptrdiff_t>(earlier->firstPlace), places_.end(),
                 std::back_inserter(returned_),
                 [&](const Place& place) { return !std::exchange(isKnown[place.shape], true); });
    if (std::ranges::none_of(returned_, [this](const Place& place) { return isElsewhere(place); })) return false;
    exchangePlaces();
    // Who comes back to the values of before this edit finds that drawing, too.
    places_.resize(edits_.back().firstPlace);
    places_.insert(places_.end(), returned_.begin(), returned_.end());
    return true;
}

void DPKEditMemory::TakeBackReturn() {
    exchangePlaces();
    Forget();
}

bool DPKEditMemory::isElsewhere(const Place& place) const {
    const auto& shape = static_cast<const DPKExtShape&>(*context_.GetGeoObject(place.shape));
    const Params &now = shape.Params(), &then = place.params;
    const double tolerance = context_.LinearTolerance();
    if (shape.GetKind() != DPK_LINE)
        return !std::ranges::equal(now, then, [&](double a, double b) { return std::abs(a - b) <= tolerance; });
    // A line is the same wherever on it its location is.
    double dx, dy;
    shape.GetDirection(dx, dy);
    return std::abs((now[0] - then[0]) * dy - (now[1] - then[1]) * dx) > tolerance ||
           std::abs(then[2] * dy - then[3] * dx) > context_.AngularTolerance() * std::hypot(then[2], then[3]);
}

// Things go where they were returned to, and what is noted is where they were before this solve.
void DPKEditMemory::exchangePlaces() {
    for (Place& place : returned_) {
        DPKExtGeoObject& shape = *context_.GetGeoObject(place.shape);
        for (int i = 0; i < shape.GetParamCount(); ++i) {
            const double before = shape.GetSavedParam(i);
            shape.SetParam(i, std::exchange(place.params[i], before));
        }
        shape.SetMoved();
        solving_.NoteEdited(shape);
    }
    context_.SetPending(DPKPending::Values);
}
