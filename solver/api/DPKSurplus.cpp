/*
 * Finds the redundant constraints of a drawing and writes them into the object records, searching
 * again only the figures whose content differs from last time. MarkedFigures condenses each figure
 * into one number, and LookAtSolution compares it with the one kept in memory_ under each
 * constraint's handle. LookAtDrawing skips this comparison and searches everything. Both hand over
 * to search, which appends to constraints_, so Forget has to come before another look.
 */
#include "solver/api/DPKSurplus.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/api/DPKSurplusSearch.h"
#include "solver/core/DPKIntFigures.h"
#include "solver/core/visit_ahead.h"
#include "solver/foundation/DPKGroups.h"

#include <bit>
#include <utility>

namespace {

// Calls visit(part) for all constraints of the internal model.
template <class Visit>
void ForEachPart(const DPKExtContext& context, const Visit& visit) {
    DPKVisitAhead(context.ModelCluster()->GeoConstraints(), visit);
    DPKVisitAhead(context.ModelCluster()->EngConstraints(), visit);
}

struct Figure {
    uint64_t mark = 0; // tells what it consists of: after any change it is another number
    bool hasChanged = false;
};

// Marks are sums that may wrap around, so the order in which parts, constraints and rigid sets are
// met makes no difference. They are final when the constructor returns.
class MarkedFigures {
public:
    MarkedFigures(const DPKExtContext& context, const DPKIntFigures& figures)
        : figures_(figures), groups_(figures.Count() + 1), marked_(figures.Count() + 1) {
        ForEachPart(context, [this](auto* part) { marked_[placeOf(*part)].mark += markOf(*part); });
        const DPKObjectTable& objects = context.Objects();
        objects.ForEach<DPKExtConstraint>([&](const DPKExtConstraint& constraint) {
            const auto& parts = constraint.GetIntConstraints();
            if (parts.empty()) return;
            const int place = placeOf(*parts[0]);
            for (uint32_t i = 1; i < parts.size(); ++i) groups_.Join(place, placeOf(*parts[i]));
            marked_[place].mark += markOf(constraint, objects.RecordOf(constraint.GetHandle()).number);
        });
        objects.ForEach<DPKExtRigidSet>([&](const DPKExtRigidSet& set) {
            if (!set.GetCluster()) return; // it lies in another
            const uint64_t mark = scatter(objects.RecordOf(set.GetHandle()).number);
            for (const DPKIntGeoObject* object : set.GetCluster()->GeoObjects())
                marked_[placeOf(*object)].mark += scatter(mark + object->Number());
        });
        // Runs after all joins, because only then is it settled which figure leads a group. If 2
        // leads 5, the mark of 5 is added to that of 2.
        for (int i = 0; i < groups_.Count(); ++i)
            if (const int group = groups_.Find(i); group != i) marked_[group].mark += marked_[i].mark;
    }

    // The figure to which the part belongs.
    template <class Part>
    Figure& Of(const Part& part) {
        return marked_[groups_.Find(placeOf(part))];
    }

private:
    // Sums of scattered numbers agree only when their terms do.
    static uint64_t scatter(uint64_t number) {
        // Without this, parts numbered 1 and 4 would add up to the same as 2 and 3. Each step can
        // be undone, so different numbers give different results.
        number = (number ^ (number >> 30)) * 0xbf58476d1ce4e5b9;
        number = (number ^ (number >> 27)) * 0x94d049bb133111eb;
        return number ^ (number >> 31);
    }

    // What is fixed, and speaks only of that, has the last place.
    template <class Part>
    int placeOf(const Part& part) const {
        const int figure = figures_.FigureOf(part);
        return figure == DPKIntFigures::None ? figures_.Count() : figure;
    }

    static uint64_t markOf(const DPKExtConstraint& constraint, uint64_t number) {
        // The two flags fill the lowest bits: number 5, left to the rigid set and without surplus
        // incidences, gives 4 * 5 + 2 + 0 = 22.
        uint64_t mark = scatter(4 * number + 2 * constraint.IsLeftToRigidSet() + constraint.AreIncidencesSurplus());
        for (int i = 0; i < constraint.GetParamCount(); ++i)
            mark = scatter(mark + std::bit_cast<uint64_t>(constraint.GetParam(i)));
        return mark;
    }

    // What it speaks of may have been fixed or made one with others since.
    uint64_t markOf(const DPKIntGenericConstraint& part) const {
        uint64_t mark = scatter(part.Number());
        const auto add = [&](const DPKIntObject& object) {
            // Object 7 adds 14 while it is free and 15 once it is fixed, so fixing it changes the
            // mark of a part that speaks of it.
            const bool isFixed = figures_.FigureOf(object) == DPKIntFigures::None;
            mark = scatter(mark + 2 * uint64_t{object.Number()} + isFixed);
        };
        if (part.GetKind() == DPKIntKindEquation)
            for (int i = 0; i < part.VariableCount(); ++i) add(*part.Variable(i));
        else
            for (const int i : {0, 1}) add(*static_cast<const DPKIntConstraint&>(part).GeoObject(i));
        return mark;
    }

    const DPKIntFigures& figures_;
    DPKGroups groups_; // a constraint can tie figures that nothing else connects, over what is fixed
    std::vector<Figure> marked_;
};

} // namespace

void DPKSurplus::Forget() {
    isKnown_ = false;
    constraints_.clear();
    // Only when something was involved do records hold a surplusState, so otherwise the walk is
    // spared. memory_ stays, since the next solution is compared with it.
    if (!std::exchange(isAnyInvolved_, false)) return;
    DPKObjectTable& objects = context_.Objects();
    for (DPKHandle handle = 1; handle < objects.End(); ++handle) objects.RecordOf(handle).surplusState = 0;
}

void DPKSurplus::LookAtSolution(const DPKIntFigures& figures) {
    if (std::exchange(isKnown_, true)) return;
    if (!context_.MaySurplusHide()) return memory_.clear();
    MarkedFigures marked(context_, figures);
    std::vector<Memory> before = std::exchange(memory_, std::vector<Memory>(context_.Objects().End()));
    before.resize(memory_.size());
    std::vector<DPKExtConstraint*> constraints;
    context_.Objects().ForEach<DPKExtConstraint>([&](DPKExtConstraint& constraint) {
        if (constraint.GetIntConstraints().empty()) return;
        const DPKHandle handle = constraint.GetHandle();
        Figure& figure = marked.Of(*constraint.GetIntConstraints()[0]);
        memory_[handle].figure = figure.mark;
        // The mark covers all constraints of a figure. When one of them is added or altered, the
        // stored marks of the others no longer match either, and the figure is searched as a
        // whole.
        if (before[handle].figure == figure.mark) return void(memory_[handle].state = before[handle].state);
        figure.hasChanged = true;
        constraints.push_back(&constraint);
    });
    std::vector<DPKIntGenericConstraint*> parts;
    // This needs a second pass, because hasChanged is complete only after all constraints have
    // been compared.
    ForEachPart(context_, [&](auto* part) {
        if (marked.Of(*part).hasChanged) parts.push_back(part);
    });
    search(std::move(constraints), std::move(parts), false);
}

// What a solution has shown may not be true of this drawing.
void DPKSurplus::LookAtDrawing() {
    isKnown_ = true;
    // The stored marks go too, so the next solution doesn't take over what is found here.
    memory_.assign(context_.Objects().End(), {});
    std::vector<DPKExtConstraint*> constraints;
    context_.Objects().ForEach<DPKExtConstraint>(
        [&](DPKExtConstraint& constraint) { constraints.push_back(&constraint); });
    std::vector<DPKIntGenericConstraint*> parts;
    ForEachPart(context_, [&](DPKIntGenericConstraint* part) { parts.push_back(part); });
    search(std::move(constraints), std::move(parts), true);
}

void DPKSurplus::search(std::vector<DPKExtConstraint*> constraints, std::vector<DPKIntGenericConstraint*> parts,
                        bool doesAnythingMiss) {
    const DPKSurplusSearch search(context_, std::move(constraints), std::move(parts), doesAnythingMiss);
    // This assignment has to come before ABSORBED is added below; afterwards it would wipe that
    // bit out.
    for (const DPKExtConstraint* constraint : search.Involved())
        memory_[constraint->GetHandle()].state = DPK_STATE_ACTIVE;
    for (const DPKExtConstraint* constraint : search.Surplus())
        memory_[constraint->GetHandle()].state |= DPK_STATE_ABSORBED;

    DPKObjectTable& objects = context_.Objects();
    // Goes through all of memory_, so that states taken over from unchanged figures reach the
    // records as well as those just found.
    for (DPKHandle handle = 1; handle < objects.End(); ++handle) {
        const uint32_t state = memory_[handle].state;
        if (!state) continue;
        isAnyInvolved_ = true;
        objects.RecordOf(handle).surplusState = state;
        // surplusState is kept beside state, because DPKWriteBack::judge builds state anew and
        // takes these bits from there.
        objects.RecordOf(handle).state |= state;
        if (state & DPK_STATE_ABSORBED) constraints_.push_back(static_cast<DPKExtConstraint*>(objects.Get(handle)));
    }
}
