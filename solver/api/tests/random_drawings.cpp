// What becomes of finished drawings while somebody works on them, judged by geometry alone.
//
// Random sketches, in which all relations can hold, are drawn by a hand that is a little off and solved. Then values
// are edited, relations and objects come and go, things are dragged, impossible values are taken back. Each time it is
// counted what a user would be annoyed at: something moved that has nothing to do with it, a figure jumped although it
// had to go only a little, and so on.
//
//   STEPS=100000 SEED=7 test_solver_api_random_drawings     prints rates for 10,000 and the first sessions of each kind
//   --gtest_filter=*Outlines* only works on outlines of parts
//   STEPS=1 SEED=1234 ...     repeats one such session and shows the figure at each fault; with DPK_SCR=TRUE and
//                             TEMP=folder, the calls are written down as a program

#include "solver/api/DPKAuxilary.h"
#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKRoads.h"
#include "solver/api/tests/support/FigureGenerator.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <iomanip>
#include <iostream>

namespace {

// Each fault with the occasions on which it could have happened.
enum Fault {
    // The enumerators number the rows of faults and the entries of Tally::counts. A new one goes
    // before FaultCount, with its row at the same position in the table.
    MovesUnconnected,
    MovesWhatHeld,
    Jumps,
    TurnsRound,
    Unsolved,
    ClaimsTooMuch,
    CornerOff,
    NotHome,
    SurplusUnnamed,
    FalseAlarm,
    SecondRoad,
    DragFails,
    DragJumps,
    DragNotHome,
    Slow,
    FaultCount
};
// Rows belong to the enumerators by position alone. A row too many doesn't compile, but a
// forgotten one leaves the last name null, and swapped rows put limits on the wrong faults.
constexpr struct {
    int most; // in the short run
    const char* name;
} faults[FaultCount] = {
    {0, "a change moves what nothing connects to it"},
    {0, "a change moves what held already"},
    {1, "jumps: over 5 times the least way + 0.2"},
    {1, "mirrors or turns round what needn't be"},
    {2, "not solved although it can be"},
    {0, "told solved although something doesn't hold"},
    {1, "rounded corner off by over 1e-8"},
    {0, "impossible value taken back: not home"},
    {1, "agreeing surplus dimension not named"},
    {0, "surplus told where nothing is"},
    {1, "first solve needs another road than the first"},
    {0, "drag step refused or breaking something"},
    {1, "drag step jumps"},
    {2, "dragged there and back: not home"},
    {0, "first solve takes over 20 times the median"}, // only in the report
};

struct Tally {
    struct Count {
        int occasions = 0;
        // A session is entered once for each fault, so it can stand here several times. The size
        // is the number of faults, not of sessions.
        std::vector<unsigned> sessions; // of the faults
    };
    Count counts[FaultCount];
    int steps = 0;
    bool tellsFigures = false;                            // of each fault
    // The time comes first in the pair, so that plain sorting orders by time.
    std::vector<std::pair<double, unsigned>> firstSolves; // processor time and session

    void Note(Fault fault, bool happened, unsigned session) {
        ++counts[fault].occasions;
        if (happened) counts[fault].sessions.push_back(session);
    }
    // 3 faults on 1500 occasions give 20 per 10,000. Without occasions the rate is 0 instead of a
    // division by zero.
    double Rate(Fault fault) const {
        const Count& count = counts[fault];
        return count.occasions ? 1e4 * static_cast<double>(count.sessions.size()) / count.occasions : 0;
    }
    // Compares the first solves with each other, so it has to wait until all sessions are over,
    // and to run before Print. A second call would count them again. With a median of 2 ms, a
    // solve is slow above 40 ms.
    void NoteSlowOnes() {
        if (firstSolves.empty()) return;
        std::sort(firstSolves.begin(), firstSolves.end());
        const double median = firstSolves[firstSolves.size() / 2].first;
        for (const auto& [time, session] : firstSolves) Note(Slow, time > 20 * median, session);
    }
    void Print() const {
        std::cout << std::fixed << std::setprecision(1) << steps << " steps; per 10,000:\n";
        for (int fault = 0; fault < FaultCount; ++fault) {
            const Count& count = counts[fault];
            std::cout << std::setw(8) << Rate(Fault(fault)) << "  " << faults[fault].name << " ("
                      << count.sessions.size() << " of " << count.occasions << ")";
            std::vector<unsigned> sessions = count.sessions;
            // unique drops only equal neighbours. That is enough, as a session's faults are noted
            // one after another, and the slow ones, sorted by time, name each session once.
            sessions.erase(std::unique(sessions.begin(), sessions.end()), sessions.end());
            for (std::size_t i = 0; i < sessions.size() && i < 50; ++i)
                std::cout << (i ? ", " : "; sessions ") << sessions[i];
            std::cout << '\n';
        }
    }
};

constexpr double Pi = 3.14159265358979323846;

// Counts the time this thread has worked, not the time it waited. Only the difference of two
// readings on the same thread tells anything.
double ProcessorTime() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

// A figure in a context of the solver.
class Drawn {
public:
    // The order matters: a segment needs the handles of its ends, so these come before it in
    // figure.shapes, and polylines, fixations and relations need the handles of all their shapes.
    explicit Drawn(const Figure& figure) : figure(figure) {
        for (const Figure::Shape& shape : figure.shapes) handles_.push_back(create(shape));
        drawPolylines();
        for (std::size_t i = 0; i < figure.shapes.size(); ++i)
            if (figure.shapes[i].isFixed) DPKCreateFixation(context, handles_[i]);
        for (const Figure::Relation& relation : figure.relations) relate(relation);
    }
    ~Drawn() { DPKRemoveContext(context); }
    // A copy would remove the same context a second time.
    Drawn(const Drawn&) = delete;
    Drawn& operator=(const Drawn&) = delete;

    // Shapes are named by position, and the numbers after a removed shape move down by one.
    DPKHandle HandleOf(int shape) const { return handles_[shape]; }
    uint32_t StateOf(std::size_t relation) const { return DPKGetObjectState(context, relations_[relation]); }

    // Takes a copy because the value may have to change to suit the solver: where a segment is
    // reversed, a distance of 3 becomes -3 and an angle gains half a turn. With two reversed
    // segments, the sign is turned twice and stays.
    void Add(Figure::Relation relation) {
        // The line of a segment may run from its second end to the first by now.
        for (const int shape : relation.shapes)
            if (figure.shapes[shape].kind == DPK_SEGMENT && DPKGetObjectInt(context, handles_[shape], 0) != 0)
                relation.value = relation.kind == DPK_ANGLE ? relation.value + Pi : -relation.value;
        figure.relations.push_back(relation);
        relate(relation);
    }
    // Both lists lose the same position, so that a number keeps naming the same relation in the
    // figure and in the solver.
    void RemoveRelation(std::size_t relation) {
        DPKRemoveObject(context, relations_[relation]);
        figure.relations.erase(figure.relations.begin() + static_cast<std::ptrdiff_t>(relation));
        relations_.erase(relations_.begin() + static_cast<std::ptrdiff_t>(relation));
    }
    void RemoveShape(int shape) {
        // Runs backwards because RemoveRelation moves all later relations down. The relations go
        // first, while shape is still the number they use.
        for (std::size_t i = figure.relations.size(); i-- > 0;) {
            const std::vector<int>& shapes = figure.relations[i].shapes;
            if (std::find(shapes.begin(), shapes.end(), shape) != shapes.end()) RemoveRelation(i);
        }
        DPKRemoveObject(context, handles_[shape]);
        handles_.erase(handles_.begin() + shape);
        figure.Remove(shape);
    }
    // Changes the value in the figure and in the solver, but nothing moves before the next
    // DPKApplyChanges.
    void SetValue(std::size_t relation, double value) {
        figure.relations[relation].value = value;
        DPKModifyObjectParamValue(context, relations_[relation], 0, value);
    }
    // Takes the figure over as it is now; of a line, the place is followed that was nearest.
    void Read() {
        for (std::size_t i = 0; i < figure.shapes.size(); ++i) {
            Figure::Shape& shape = figure.shapes[i];
            // Segments are created without parameters; their ends, which are shapes of their own,
            // carry the place.
            if (shape.kind == DPK_SEGMENT) continue;
            const auto param = [&](uint32_t index) { return DPKGetObjectParam(context, handles_[i], index); };
            const bool hasDirection = shape.kind == DPK_LINE || shape.kind == DPK_ELLIPSE || shape.kind == DPK_CURVE;
            // Kept before the new values overwrite them, since a line needs its old place further
            // down.
            const double x = shape.x, y = shape.y;
            shape.x = param(0);
            shape.y = param(1);
            // Parameters 2 and 3 hold the direction as a vector, from which the figure keeps the
            // angle only.
            if (hasDirection) shape.angle = std::atan2(param(3), param(2));
            if (shape.kind == DPK_CIRCLE) shape.radii[0] = param(2);
            for (uint32_t radius = 0; radius < 2 && shape.kind == DPK_ELLIPSE; ++radius)
                shape.radii[radius] = param(4 + radius);
            if (shape.kind != DPK_LINE) continue;
            const double dx = std::cos(shape.angle), dy = std::sin(shape.angle);
            // The old place is dropped onto the new line. With an old place of (5, 0.1) and a line
            // along the x axis given by (0, 0), along is 5 and the place becomes (5, 0). Otherwise
            // a line described by another of its points would seem to have moved.
            const double along = (x - shape.x) * dx + (y - shape.y) * dy;
            shape.x += along * dx;
            shape.y += along * dy;
        }
    }

    // Made before the constructor's body runs, which already draws into it.
    const DPKContext context = DPKCreateContext(1e-6, 1e-6);
    Figure figure;

private:
    DPKHandle create(const Figure::Shape& shape) {
        const auto params = shape.Params();
        if (shape.kind == DPK_CURVE)
            return DPKCreateCurveParabola(context, 1, &params[0], &params[2], -Figure::HalfCurve, Figure::HalfCurve);
        const int32_t forward = 0;
        const bool isSegment = shape.kind == DPK_SEGMENT;
        // Only for a segment are ends looked up, as the numbers must name shapes that have handles
        // already.
        const DPKHandle ends[] = {isSegment ? handles_[shape.ends[0]] : 0, isSegment ? handles_[shape.ends[1]] : 0};
        // Indexed by the kind's distance from DPK_POINT, so it relies on point, line, circle and
        // ellipse following each other. Curves have returned above and segments don't look here.
        const int32_t counts[] = {2, 4, 3, 6}; // of a point, line, circle, ellipse
        // isSegment also serves as the count of integers: a segment passes one, its orientation 0,
        // and other shapes pass none.
        return DPKCreateObject(context, shape.kind, 0, isSegment ? 0 : counts[shape.kind - DPK_POINT], params.data(),
                               isSegment ? 2 : 0, ends, isSegment, &forward);
    }
    // Segments that follow each other are one chain.
    void drawPolylines() {
        const auto& shapes = figure.shapes;
        for (std::size_t i = 0; i < shapes.size(); ++i) {
            if (shapes[i].kind != DPK_SEGMENT) continue;
            std::vector<DPKHandle> parts{handles_[shapes[i].ends[0]]}, segments;
            // The inner loop moves i on to the first shape that isn't a segment, so a chain is
            // drawn once. Points 0, 1, 2 with the segments 0-1 and 1-2 give three points and two
            // segments. Two chains need some other shape between them in the list, or they would
            // be taken for one.
            for (; i < shapes.size() && shapes[i].kind == DPK_SEGMENT; ++i) {
                parts.push_back(handles_[shapes[i].ends[1]]);
                segments.push_back(handles_[i]);
            }
            parts.insert(parts.end(), segments.begin(), segments.end());
            const int32_t data = 0;
            // The handle isn't kept, because the figure has no shape for a polyline and handles_
            // must match figure.shapes.
            DPKCreateObject(context, DPK_POLYLINE, 0, 0, nullptr, static_cast<int32_t>(parts.size()), parts.data(), 1,
                            &data);
        }
    }
    void relate(const Figure::Relation& relation) {
        std::vector<DPKHandle> references;
        for (const int shape : relation.shapes) references.push_back(handles_[shape]);
        // HasValue becomes the count of parameters, 1 or 0, so the value is passed on only for
        // kinds that have one. Even a refused relation is entered, as 0, to keep the positions in
        // step with the figure.
        relations_.push_back(DPKCreateObject(context, relation.kind, 0, Figure::HasValue(relation.kind),
                                             &relation.value, static_cast<int32_t>(references.size()),
                                             references.data(), 0, nullptr));
        EXPECT_NE(relations_.back(), 0u) << "kind " << relation.kind - DPK_ANY_CONSTRAINT;
    }

    // Entry i belongs to figure.shapes[i] and figure.relations[i]. Whatever adds or removes on one
    // side must do so on the other.
    std::vector<DPKHandle> handles_, relations_;
};

// Plays one user at work: draws a figure, solves it, then changes it at random, and notes faults
// after each change. The number is the seed of the generator on which all choices rest, so the
// same number repeats the session.
class Session {
public:
    using Draw = Figure (FigureGenerator::*)(double x, double y);
    Session(unsigned number, Tally& tally, Draw draw = &FigureGenerator::Draw)
        : number_(number), tally_(tally), draw_(draw), generator_(number) {}

    void Run() {
        const Figure meant = drawParts();
        Figure start = meant;
        shake(start);
        // The same drawing is made twice. The second one is solved only for its time, and the
        // shorter of both times counts, so that a single disturbance doesn't make a session look
        // slow.
        Drawn drawn(start), again(start);
        // Points to a local object, so the other methods may be used only while Run is going on.
        drawn_ = &drawn;
        const double before = ProcessorTime();
        DPKApplyChanges(again.context);
        const double between = ProcessorTime();
        isGoing_ = solve({}, meant, true);
        tally_.firstSolves.emplace_back(std::min(between - before, firstSolve_), number_);

        using Action = void (Session::*)();
        static constexpr struct {
            // The weights add up to 100, the range of choice, so one action is always found. For
            // 47, taking away 33 leaves 14, taking away 15 then goes below 0, and addRelation is
            // called.
            int weight;
            Action action;
        } actions[] = {{33, &Session::edit},       {15, &Session::addRelation}, {10, &Session::removeRelation},
                       {5, &Session::addRigidSet}, {3, &Session::remove},       {8, &Session::tryTheImpossible},
                       {10, &Session::addSurplus}, {16, &Session::drag}};
        // An action that finds nothing to do returns early and still uses up one of the twelve
        // turns.
        for (int step = 0; step < 12 && isGoing_; ++step) {
            int choice = generator_.Below(100);
            for (const auto& [weight, action] : actions)
                if ((choice -= weight) < 0) {
                    (this->*action)();
                    break;
                }
        }
    }

private:
    Figure drawParts() {
        constexpr double apart = 2 * FigureGenerator::Size;
        const bool isFar = generator_.Below(3) == 0;
        Figure figure;
        // Makes one to three parts side by side. About one drawing in three is moved by 80 and 60
        // away from the origin, where rounding errors weigh more.
        for (int i = 1 + generator_.Below(3); i > 0; --i)
            figure.Append((generator_.*draw_)(i * apart + (isFar ? 80 : -apart), isFar ? 60 : 0));
        // Drawn anew, segments point from their first end to the second again.
        for (Figure::Relation& relation : figure.relations)
            if (Figure::HasValue(relation.kind) && figure.IsOfSegment(relation))
                relation.value = figure.Measure(relation);
        return figure;
    }
    // Every third part is drawn as it is meant.
    void shake(Figure& figure) {
        const Figure exact = figure;
        const std::vector<int> parts = figure.Parts();
        // Everything is shaken first, and the exact parts are put back afterwards as a whole, so
        // that the relations within them hold from the start.
        figure.Shake(0.05 * FigureGenerator::Size, generator_.random);
        std::vector<bool> isExact;
        // One draw for each shape is more than there are parts, so each part number finds its
        // entry. A negative number stands for no part and is passed over below.
        for (std::size_t i = 0; i < parts.size(); ++i) isExact.push_back(generator_.Below(3) == 0);
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (parts[i] >= 0 && isExact[parts[i]]) figure.shapes[i] = exact.shapes[i];
    }
    void note(Fault fault, bool happened) {
        tally_.Note(fault, happened, number_);
        if (happened && tally_.tellsFigures)
            std::cout << faults[fault].name << ":\n" << drawn_->figure << " before:\n" << before_;
    }

    // Solves after a change of these shapes, and compares with what geometry asks for. There is a figure where all
    // holds, the one that is meant. False when the session can't go on from here.
    bool solve(const std::vector<int>& changed, const Figure& meant, bool isFirst = false) {
        ++tally_.steps;
        drawn_->figure.FollowLines();
        // A copy, because Read overwrites the figure in place. before_ lets note print it later.
        const Figure before = before_ = drawn_->figure;
        const double start = ProcessorTime();
        DPKApplyChanges(drawn_->context);
        firstSolve_ = ProcessorTime() - start;
        if (isFirst) note(SecondRoad, drawn_->context->Roads().CountWalked(DPKRoad::Whole) > 0);
        drawn_->Read();
        const Figure& after = drawn_->figure;

        const uint32_t status = DPKGetStatus(drawn_->context);
        // Measured on the figure itself and not taken from the solver's status, which is what the
        // next line puts to the test.
        const bool isSolved = after.Holds();
        note(ClaimsTooMuch, (status & DPK_STATUS_SATISFIED) && !isSolved);
        note(Unsolved, !isSolved);
        // Done for a failed solve as well: even then, what has nothing to do with the change has
        // to stay.
        compareParts(before, changed, isFirst ? Reason::FirstSolve : Reason::Change);
        if (!isSolved) return false;
        note(FalseAlarm, status & DPK_STATUS_REJECTED);
        note(CornerOff, after.WorstCorner() > 1e-8);

        Figure nearest = before;
        // Approach looks for a solution starting from the old figure. Where it finds none, or the
        // meant figure is nearer, the meant one is the measure, so least is at most the way to a
        // figure known to hold.
        if (!nearest.Approach() || before.WayTo(meant) < before.WayTo(nearest)) nearest = meant;
        noteWay(Jumps, before, before.WayTo(nearest));
        note(TurnsRound, before.IsTurnedRound(after, nearest));
        return FigureGenerator::IsTame(after);
    }
    void noteWay(Fault fault, const Figure& before, double least) {
        // The 0.2 forgives small detours when hardly any movement is needed: with a least way of
        // 0.1, up to 0.7 passes.
        const bool isJump = before.WayTo(drawn_->figure) > 5 * least + 0.2;
        for (int shape = 0; shape < static_cast<int>(before.shapes.size()) && isJump && tally_.tellsFigures; ++shape)
            std::cout << "  " << shape << " went " << before.WayOf(shape, drawn_->figure) << ", needed " << least
                      << '\n';
        note(fault, isJump);
    }

    // At the first solve, all parts count as changed. In a drag, parts that held may move with the
    // hand, so MovesWhatHeld isn't judged.
    enum class Reason { FirstSolve, Change, Drag };
    // What has no relation to the change, or holds as it was drawn, stays.
    void compareParts(const Figure& before, const std::vector<int>& changed, Reason reason) {
        constexpr double still = 1e-9;
        const std::vector<int> parts = before.Parts();
        // isBroken starts out false for each part and is set where a relation misses by more than
        // a tenth of the tolerance. The figure already has the new value or relation, so a real
        // change shows up here as a miss.
        std::vector<bool> isChanged(parts.size(), reason == Reason::FirstSolve), isBroken(parts.size());
        for (const int shape : changed)
            if (parts[shape] >= 0) isChanged[parts[shape]] = true;
        for (const Figure::Relation& relation : before.relations)
            for (const double miss : before.Misses(relation))
                for (const int shape : relation.shapes)
                    if (parts[shape] >= 0 && std::abs(miss) > 0.1 * Figure::Tolerance) isBroken[parts[shape]] = true;
        bool isUnconnectedMoved = false, isHoldingMoved = false;
        for (int shape = 0; shape < static_cast<int>(parts.size()); ++shape) {
            if (before.WayOf(shape, drawn_->figure) <= still) continue;
            // A shape that belongs to no part has nothing that could move it, so any movement
            // counts, even at the first solve.
            isUnconnectedMoved |= parts[shape] < 0 || !isChanged[parts[shape]];
            // A part that was touched by the change but missed nothing had no need to move, for
            // instance when a new relation held already.
            isHoldingMoved |= parts[shape] >= 0 && isChanged[parts[shape]] && !isBroken[parts[shape]];
        }
        note(MovesUnconnected, isUnconnectedMoved);
        if (reason != Reason::Drag) note(MovesWhatHeld, isHoldingMoved);
    }

    // --- what users do ---

    void edit() {
        const std::size_t relation = pickDimension();
        Figure meant = drawn_->figure;
        // relations.size() is the answer for no dimension and must be caught before it is used as
        // an index.
        if (relation == meant.relations.size() || !generator_.ChangeValue(meant, relation)) return;
        // Only the value goes to the solver. The rest of meant stays here as the proof that a
        // solution exists, and as a measure for the way.
        drawn_->SetValue(relation, meant.relations[relation].value);
        isGoing_ = solve(meant.relations[relation].shapes, meant);
    }
    std::size_t pickDimension() {
        const auto& relations = drawn_->figure.relations;
        std::vector<std::size_t> dimensions;
        for (std::size_t i = 0; i < relations.size(); ++i)
            if (Figure::HasValue(relations[i].kind)) dimensions.push_back(i);
        return dimensions.empty() ? relations.size()
                                  : dimensions[generator_.Below(static_cast<int>(dimensions.size()))];
    }

    void addRelation() {
        Figure meant = drawn_->figure;
        if (!generator_.AddRelation(meant)) return;
        // Add may turn the sign or the angle for a reversed segment, so the relation in drawn_ can
        // differ from the one in meant.
        drawn_->Add(meant.relations.back());
        isGoing_ = solve(meant.relations.back().shapes, meant);
    }

    void addRigidSet() {
        Figure meant = drawn_->figure;
        if (!generator_.AddRigidSet(meant)) return;
        drawn_->Add(meant.relations.back());
        isGoing_ = solve(meant.relations.back().shapes, meant);
    }

    void removeRelation() {
        const auto& relations = drawn_->figure.relations;
        if (relations.empty()) return;
        drawn_->RemoveRelation(generator_.Below(static_cast<int>(relations.size())));
        // Taking a relation away breaks none of the others, so solveTheRest passes no changed
        // shapes and any movement is a fault.
        solveTheRest();
    }

    void remove() {
        const auto& shapes = drawn_->figure.shapes;
        const int shape = generator_.Below(static_cast<int>(shapes.size()));
        // The end of a segment can't go while the segment refers to it. Segments themselves stay
        // too, being links of a chain.
        const bool isPart = std::any_of(shapes.begin(), shapes.end(), [&](const Figure::Shape& other) {
            return other.ends[0] == shape || other.ends[1] == shape;
        });
        if (isPart || shapes[shape].kind == DPK_SEGMENT || shapes.size() < 3) return;
        drawn_->RemoveShape(shape);
        solveTheRest();
    }

    // An arc whose end is removed is a whole circle or ellipse, which may cross what the arc touched. That isn't the
    // figure any more that was solved, and the session ends.
    void solveTheRest() { isGoing_ = drawn_->figure.Holds() && solve({}, drawn_->figure); }

    void tryTheImpossible() {
        const std::size_t relation = pickDimension();
        const Figure before = before_ = drawn_->figure;
        if (relation == before.relations.size()) return;
        const double old = before.relations[relation].value;
        // Needs a distance that the other relations limit; with a free one, the large value could
        // simply be reached.
        if (before.relations[relation].kind != DPK_DISTANCE || !cannotGrow(before, relation)) return;
        ++tally_.steps;
        // An old value of 2 gives 90, well beyond the 32 up to which cannotGrow tries.
        drawn_->SetValue(relation, 30 * (std::abs(old) + 1));
        DPKApplyChanges(drawn_->context);
        // Reaching the value after all is no fault, but the figure is now a very different one, so
        // the session ends without a note.
        if (DPKGetStatus(drawn_->context) & DPK_STATUS_SATISFIED) return void(isGoing_ = false); // it could
        drawn_->SetValue(relation, old);
        DPKApplyChanges(drawn_->context);
        // Read only after the old value is back and solved, so the figure skips whatever the
        // failed attempt left behind.
        drawn_->Read();
        const bool isHome = before.WayTo(drawn_->figure) <= Figure::Tolerance;
        note(NotHome, !isHome);
        isGoing_ = isHome;
    }
    // Other relations stop the value somewhere on the way.
    static bool cannotGrow(Figure figure, std::size_t relation) {
        // Each step starts from the solution of the last one, so the figure is led along
        // gradually: a value of 4 is tried as 5, 6 and so on up to 34. Works on its own copy.
        for (int i = 0; i < 30; ++i) {
            figure.relations[relation].value += 1;
            if (!figure.Approach()) return true;
        }
        return false;
    }

    void addSurplus() {
        Figure::Relation dimension;
        // Only a dimension that already follows from the others will do. It adds nothing new, so
        // the solver should name it and leave the figure in place.
        if (!generator_.PickDimension(drawn_->figure, dimension) ||
            drawn_->figure.DependenceOf(dimension, generator_.random) != Figure::Dependence::Follows)
            return;
        ++tally_.steps;
        const Figure before = before_ = drawn_->figure;
        drawn_->Add(dimension);
        DPKApplyChanges(drawn_->context);
        // The added relation is the last one, so its number is the count of relations before it
        // was added.
        note(SurplusUnnamed, !(drawn_->StateOf(before.relations.size()) & DPK_STATE_ABSORBED));
        drawn_->Read();
        note(MovesWhatHeld, before.WayTo(drawn_->figure) > 1e-9);
        drawn_->RemoveRelation(before.relations.size());
        isGoing_ = solve({}, drawn_->figure);
    }

    // There and back again, in one go.
    void drag() {
        constexpr int steps = 8;
        const int shape = generator_.Below(static_cast<int>(drawn_->figure.shapes.size()));
        const Figure::Shape from = drawn_->figure.shapes[shape];
        if (from.isFixed) return;
        // The angle covers nearly the full circle in radians. Eight steps of at most 0.2 take the
        // shape no farther than 1.6.
        const double angle = generator_.Real(-3, 3), step = generator_.Real(0.02, 0.2);
        const double dx = step * std::cos(angle), dy = step * std::sin(angle);
        drawn_->figure.FollowLines();
        const Figure home = drawn_->figure;
        int gone = 0;
        while (gone < steps && isGoing_ && dragBy(shape, dx, dy)) ++gone;
        if ((from.kind != DPK_POINT && from.kind != DPK_CIRCLE) || gone < steps) return; // others may turn in the hand
        // gone is lowered before the body uses it, so after eight steps the first goal is seven
        // steps out and the last is the start.
        while (isGoing_ && gone-- > 0) {
            const Figure::Shape& now = drawn_->figure.shapes[shape];
            // Aims at a place on the way out and not by a fixed step back, since the shape may not
            // have followed the hand exactly. That way small differences don't add up.
            if (!dragBy(shape, from.x + gone * dx - now.x, from.y + gone * dy - now.y)) return;
        }
        if (isGoing_) note(DragNotHome, home.WayTo(drawn_->figure) > 0.01);
    }
    // False when it was refused.
    bool dragBy(int shape, double dx, double dy) {
        ++tally_.steps;
        const DPKHandle dragged = drawn_->HandleOf(shape);
        drawn_->figure.FollowLines();
        const Figure before = before_ = drawn_->figure;
        const int result = DPKMoveObjects(drawn_->context, 1, &dragged, dx, dy);
        // Read after a refusal too, so that a refused drag that left something broken is noticed.
        drawn_->Read();
        const bool holds = drawn_->figure.Holds();
        if (tally_.tellsFigures && (result != DPK_OK || !holds))
            std::cout << "  " << shape << " dragged by " << dx << ", " << dy
                      << (result == DPK_OK ? "\n" : " refused\n");
        note(DragFails, result != DPK_OK || !holds);
        // With what is dragged where it is now, the others need not go farther than this.
        Figure nearest = before;
        // The dragged shape is pinned where it came to lie, and the rest looks for its own nearest
        // solution from the old figure. If none is found, there is no measure and the jump isn't
        // judged.
        nearest.shapes[shape] = drawn_->figure.shapes[shape];
        nearest.shapes[shape].isFixed = true;
        // The way of the hand itself is the least that is granted: a step of 0.1 allows 0.7, even
        // if the others could stay nearer.
        if (nearest.Approach()) noteWay(DragJumps, before, std::max(std::hypot(dx, dy), before.WayTo(nearest)));
        compareParts(before, {shape}, Reason::Drag);
        // A refused drag ends the dragging but not the session, as long as the figure still holds.
        isGoing_ = holds && FigureGenerator::IsTame(drawn_->figure);
        return result == DPK_OK;
    }

    unsigned number_;
    Tally& tally_;
    Draw draw_;
    // All random choices come from this one generator in turn. One draw more or less anywhere
    // changes everything that follows in the session.
    FigureGenerator generator_;
    Drawn* drawn_ = nullptr;
    Figure before_; // the change at hand
    double firstSolve_ = 0;
    bool isGoing_ = true;
};

void RunSessions(unsigned first, int shortRun, Session::Draw draw) {
    const char *steps = std::getenv("STEPS"), *seed = std::getenv("SEED");
    const int wanted = steps ? std::atoi(steps) : shortRun;
    Tally tally;
    tally.tellsFigures = wanted == 1;
    // Steps are counted over all sessions and compared only between them, so the last session is
    // played to its end. With 1 wanted, a single session is run, because its first solve is
    // already a step.
    for (unsigned session = seed ? static_cast<unsigned>(std::atoi(seed)) : first; tally.steps < wanted; ++session)
        Session(session, tally, draw).Run();
    // With STEPS set, the rates are printed and the limits aren't applied.
    if (steps) {
        tally.NoteSlowOnes();
        tally.Print();
        return;
    }
    // Slow ones were not looked for in this case, so their count is 0 and stays within the limit.
    for (int fault = 0; fault < FaultCount; ++fault)
        EXPECT_LE(static_cast<int>(tally.counts[fault].sessions.size()), faults[fault].most) << faults[fault].name;
}

TEST(RandomDrawings, OnlyWhatMustMoveMoves) { RunSessions(0, 3000, &FigureGenerator::Draw); }
// Starts at another number than the test above, so the two don't begin with the same seeds.
TEST(RandomDrawings, OutlinesStayInShape) { RunSessions(100, 1000, &FigureGenerator::DrawOutline); }

// Another road was tried for one figure; at the next change, symmetric lines beside it moved by a tenth of a unit.
TEST(RandomDrawings, SymmetricLinesStayAfterASolveInSeveralTries) {
    Tally tally;
    Session(54002528, tally).Run();
    // Only this one fault is judged here; others in the same session don't fail the test.
    EXPECT_TRUE(tally.counts[MovesUnconnected].sessions.empty());
}

} // namespace
