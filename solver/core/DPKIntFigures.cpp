/*
 * Decides by figure whether objects and unknowns take their solved values or keep the drawn ones.
 * Objects are entered and joined first, which yields groups; each solve then starts with one of
 * the Begin methods, which marks in misses_ the figures that may move, and ends with Place. After
 * a success Place goes by these marks. After a failure it shows the solution, counts what still
 * misses and puts back the figures that didn't gain enough.
 */
#include "solver/core/DPKIntFigures.h"

#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPresolve.h"
#include "solver/core/visit_ahead.h"

#include <utility>

namespace {

// Nearer than this a solved place is the drawn one, but for rounding.
constexpr double SamePlace = 1e-9;

// For points the sum of the offsets in x and y, for everything else that of the three line values,
// so other kinds must not be passed.
bool isSamePlace(const DPKIntGeoObject& object, const DPKValues& a, const DPKValues& b) {
    const double off =
        object.GetKind() == DPKIntKindPoint
            ? std::abs(a.point.x - b.point.x) + std::abs(a.point.y - b.point.y)
            : std::abs(a.line.cos - b.line.cos) + std::abs(a.line.sin - b.line.sin) + std::abs(a.line.d - b.line.d);
    return off < SamePlace;
}

} // namespace

// --- what hangs together ---------------------------------------------------------------------------------------------

DPKIntFigures::DPKIntFigures(DPKIntModel& model) : model_(model), firstNumber_(model.NextFigureNumber() + 1) {}

void DPKIntFigures::Enter(DPKIntGeoObject& object) {
    // One number is drawn from the model for each group added, so a number less firstNumber_ is
    // the index of the group: with firstNumber_ 101, the third object entered has 103 and group 2.
    // This holds only while nothing else draws numbers in between.
    object.SetFigureNumber(model_.NextFigureNumber());
    groups_.Add();
    ++figureCount_;
}

void DPKIntFigures::EnterBody(const DPKCluster& body) {
    if (body.GeoObjects().empty()) return;
    Enter(*body.GeoObjects().front());
    // The whole body shares the number of its first object and so needs just one group; a
    // constraint on any object of it joins the entire body. An empty body gets none.
    for (DPKIntGeoObject* object : body.GeoObjects())
        object->SetFigureNumber(body.GeoObjects().front()->FigureNumber());
}

// Objects that aren't entered, such as those of the frame, have older numbers or none.
int DPKIntFigures::FigureOf(const DPKIntObject& object) const {
    return object.FigureNumber() < firstNumber_ ? None
                                                : groups_.Find(static_cast<int>(object.FigureNumber() - firstNumber_));
}

void DPKIntFigures::join(int& one, int other) {
    // None on either side joins nothing. Afterwards one stands for the figure of both, so that
    // callers can chain calls over the arguments of a constraint.
    if (one != None && other != None && one != other) {
        groups_.Join(one, other);
        --figureCount_;
    }
    if (other != None) one = other;
}

void DPKIntFigures::joinUnknowns(const DPKIntGenericConstraint& constraint, int& one) {
    for (int i = 0; i < constraint.VariableCount(); ++i) {
        DPKIntVariable& variable = *constraint.Variable(i);
        if (variable.IsActive()) continue; // given, or the size of something in a rigid set
        if (variable.FigureNumber() >= firstNumber_) {
            join(one, FigureOf(variable));
            continue;
        }
        // Nothing in the constraint has had a figure so far, so this unknown opens one. The number
        // drawn from the model is thrown away, but must be drawn to keep numbers and groups in
        // step.
        if (one == None) {
            one = groups_.Add();
            model_.NextFigureNumber();
            ++figureCount_;
        }
        variable.SetFigureNumber(firstNumber_ + static_cast<uint32_t>(one));
        // The 0 is only a filler: startAnew notes the real value before a solve.
        unknowns_.push_back({&variable, 0});
    }
}

void DPKIntFigures::Join(const DPKIntConstraint& constraint) {
    int one = FigureOf(*constraint.GeoObject(0));
    join(one, FigureOf(*constraint.GeoObject(1)));
    joinUnknowns(constraint, one);
}

void DPKIntFigures::Join(const DPKIntEngConstraint& equation) {
    int one = None;
    joinUnknowns(equation, one);
}

void DPKIntFigures::Join(const DPKIntDependency& dependency) {
    int one = FigureOf(*dependency.Source());
    join(one, FigureOf(*dependency.Dependent()));
}

int DPKIntFigures::FigureOf(const DPKIntConstraint& constraint) const {
    // The first argument with a figure is enough, because Join has put the others that have one
    // into the same group.
    for (int i : {0, 1})
        if (const int figure = FigureOf(*constraint.GeoObject(i)); figure != None) return figure;
    return None;
}

int DPKIntFigures::FigureOf(const DPKIntEngConstraint& equation) const {
    for (int i = 0; i < equation.VariableCount(); ++i)
        if (const int figure = FigureOf(*equation.Variable(i)); figure != None) return figure;
    return None;
}

int DPKIntFigures::FigureOf(const DPKIntGenericConstraint& constraint) const {
    return constraint.GetKind() == DPKIntKindEquation ? FigureOf(static_cast<const DPKIntEngConstraint&>(constraint))
                                                      : FigureOf(static_cast<const DPKIntConstraint&>(constraint));
}

// --- before a solve --------------------------------------------------------------------------------------------------

// Calls visit(constraint, figure) for all that are solved, until it answers false.
template <class Visit>
void DPKIntFigures::forEachConstraint(const Visit& visit) const {
    bool isOn = true;
    const auto visitOne = [&](auto* constraint) {
        if (constraint->StateFlags()) return true;
        const int figure = FigureOf(*constraint);
        // Constraints without a figure are passed over and don't end the walk; only a false from
        // visit does, and then the equations are skipped as well.
        return isOn = figure == None || visit(*constraint, figure);
    };
    DPKVisitAhead(model_.ModelCluster()->GeoConstraints(), visitOne);
    if (isOn) DPKVisitAhead(model_.ModelCluster()->EngConstraints(), visitOne);
}

void DPKIntFigures::startAnew() {
    // Those that follow from equations alone come out the same each time.
    std::erase_if(unknowns_,
                  [](const Unknown& unknown) { return unknown.variable->CurrentActive() == DPKIntPresolve::Found; });
    for (Unknown& unknown : unknowns_) unknown.drawn = unknown.variable->Value();
    // An empty drawn_ is also the sign for NoteDrawing that this round of changes hasn't been
    // copied yet.
    drawn_.clear();
    misses_.assign(groups_.Count(), 0);
}

void DPKIntFigures::Begin() {
    startAnew();
    // Counts the figures without a known miss. Once it reaches 0 each one is marked, and the
    // remaining constraints needn't be checked.
    int holding = figureCount_;
    forEachConstraint([&](const DPKIntGenericConstraint& constraint, int figure) {
        if (!misses_[figure] && !constraint.HoldsAsDrawn()) misses_[figure] = 1, --holding;
        return holding > 0;
    });
}

void DPKIntFigures::Begin(std::span<DPKIntGenericConstraint* const> changed) {
    startAnew();
    for (const DPKIntGenericConstraint* constraint : changed) {
        if (constraint->StateFlags() || constraint->HoldsAsDrawn()) continue;
        if (const int figure = FigureOf(*constraint); figure != None) misses_[figure] = 1;
    }
}

void DPKIntFigures::NoteMiss(const DPKIntObject& object) {
    if (const int figure = FigureOf(object); figure != None) ++misses_[figure];
}

void DPKIntFigures::BeginDrag(std::span<DPKIntGeoObject* const> moved) {
    startAnew();
    // Here a mark doesn't stand for a missed constraint but for leave to move: Carry and Place
    // treat both alike.
    for (const DPKIntGeoObject* object : moved)
        if (const int figure = FigureOf(*object); figure != None) misses_[figure] = 1;
}

void DPKIntFigures::Carry(const Geo2DMotion& way) const {
    for (DPKIntGeoObject* object : model_.ModelCluster()->GeoObjects()) {
        const int figure = FigureOf(*object);
        if (figure == None || !misses_[figure]) continue;
        DPKValues place = object->Values();
        object->Transform(&place, way);
        object->SetValues(place);
        object->NotifyChanged();
    }
}

// --- after it --------------------------------------------------------------------------------------------------------

void DPKIntFigures::Place(const DPKCluster& root, const Geo2DMotion& placement, bool doAllHold) {
    if (doAllHold) return placeWhatMisses(root, placement);
    // Must come before UpdateMembers, which overwrites the places that are to be copied and
    // counted.
    NoteDrawing();
    root.UpdateMembers(placement);
    putBackWhatGainedNothing();
}

void DPKIntFigures::placeWhatMisses(const DPKCluster& root, const Geo2DMotion& placement) const {
    // What constraints have of their own, such as the ends of symmetric lines, begins elsewhere on each road.
    for (const auto& [object, drawn] : drawn_)
        if (const int figure = FigureOf(*object); figure != None && !misses_[figure]) object->SetValues(drawn);
    std::vector<DPKIntGeoObject*> elsewhere;
    root.VisitMembers(placement, [&](DPKIntGeoObject& object, const DPKValues& solved) {
        const int figure = FigureOf(object);
        if (figure != None && misses_[figure]) return object.SetValues(solved);
        // This object stays, but was solved somewhere else. It is only collected here; the notices
        // go out once all objects and unknowns have their final values.
        if (figure != None && !isSamePlace(object, object.Values(), solved)) elsewhere.push_back(&object);
        object.SetValues(object.Values()); // for points that have been merged with it
    });
    for (const auto& [variable, drawn] : unknowns_)
        if (const int figure = FigureOf(*variable); figure != None && !misses_[figure]) variable->SetValue(drawn);
    // Whoever solved with them has them where they aren't.
    for (DPKIntGeoObject* object : elsewhere) object->NotifyChanged();
}

// From here on the misses are counted.
void DPKIntFigures::NoteDrawing() {
    // Later failures keep the first copy, so attempts are measured against the drawing and not
    // against each other.
    if (!drawn_.empty()) return;
    drawn_.reserve(model_.ModelCluster()->GeoObjects().size());
    for (DPKIntGeoObject* object : model_.ModelCluster()->GeoObjects()) drawn_.push_back({object, object->Values()});
    // Objects were copied just now, so for them this changes nothing. Unknowns were noted in
    // startAnew and may have been altered since; they need their drawn values for the count. The
    // second Swap brings back the present ones.
    Swap();
    misses_ = countMisses();
    Swap();
}

void DPKIntFigures::Swap() {
    for (Drawn& drawn : drawn_) {
        const DPKValues shown = drawn.object->Values();
        // The object gets the stored values and the store gets the shown ones, so a second call
        // undoes the first. Nobody is notified, so callers have to swap back or notify themselves.
        drawn.object->SetValues(std::exchange(drawn.values, shown));
    }
    for (Unknown& unknown : unknowns_) {
        const double shown = unknown.variable->Value();
        unknown.variable->SetValue(std::exchange(unknown.drawn, shown));
    }
}

std::vector<int> DPKIntFigures::countMisses() const {
    std::vector<int> misses(groups_.Count());
    forEachConstraint([&](const DPKIntGenericConstraint& constraint, int figure) {
        misses[figure] += !constraint.HoldsAsDrawn();
        return true;
    });
    return misses;
}

std::vector<char> DPKIntFigures::findSolvedBefore() const {
    std::vector<char> isSolvedBefore(groups_.Count());
    forEachConstraint([&](const DPKIntGenericConstraint& constraint, int figure) {
        // A single constraint that was there at an earlier solve marks the whole figure, even if
        // others in it are new.
        isSolvedBefore[figure] |= model_.WasThereWhenSolved(constraint);
        return true;
    });
    return isSolvedBefore;
}

void DPKIntFigures::putBackWhatGainedNothing() {
    // Counted while the solved places are shown; putting figures back below would change the
    // result.
    const std::vector<int> left = countMisses();
    const std::vector<char> isSolvedBefore = findSolvedBefore();
    const auto stays = [&](int figure) {
        // Suppose 3 constraints missed as drawn. With 3 left the figure goes back; with 2 left it
        // moves if it is new, but goes back if it was solved before; with 0 left it moves in
        // either case. A figure that missed nothing always goes back, as left can't be below 0.
        return figure != None && (left[figure] >= misses_[figure] || (isSolvedBefore[figure] && left[figure] > 0));
    };
    for (const auto& [object, drawn] : drawn_) {
        if (!stays(FigureOf(*object))) continue;
        // Has to be compared before the drawn values are set. Differences of mere rounding are
        // undone without a notice.
        const bool isElsewhere = !isSamePlace(*object, object->Values(), drawn);
        object->SetValues(drawn);
        if (isElsewhere) object->NotifyChanged();
    }
    for (const auto& [variable, drawn] : unknowns_)
        if (stays(FigureOf(*variable))) variable->SetValue(drawn);
}
