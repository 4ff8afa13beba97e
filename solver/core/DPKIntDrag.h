// What the steps of one drag hand on to each other, whatever parts of the drawing solve them.
//
// A drag poses its problem anew whenever it reaches further or holds something else. One with the same reach, order and
// number of variables has the same variables as before, and finds what the earlier one remembered: where the drag began
// and which way it has come. So who comes back finds the rest as it was.
#pragma once

#include "solver/core/DPKValues.h"
#include "solver/foundation/DPKEPDragMemory.h"

#include <cstdint>
#include <map>
#include <memory>
#include <tuple>
#include <unordered_map>
#include <vector>

class DPKCluster;
class DPKIntGeoObject;
class DPKIntPoint;
class DPKIntVariable;
class DPKNumericProblem;

class DPKIntDrag {
public:
    DPKIntDrag();
    ~DPKIntDrag();

    // Forgets the drag before. The number is one that no other drag has.
    void Begin(uint64_t number);
    // The same from a drag's first step to its last.
    uint64_t Number() const { return number_; }

    void Remember(const DPKCluster& cluster, std::size_t reach, const std::vector<int>& order,
                  DPKNumericProblem& problem);
    // The last step turned out to be no good.
    void ForgetStep();

    // Where things were when they first took part, and what values they had.
    DPKValues& HomeOf(const DPKIntGeoObject& object);
    double& HomeOf(const DPKIntVariable& variable);

    // The next step of the hand itself. What it holds may be wanted farther off, after it was left behind.
    void SetHand(DPKEPDragMemory::HandStep hand);
    // Where a step by the motion wants an object: counted from where it is, unless a place was given.
    DPKValues TargetOf(const DPKIntGeoObject& object, const Geo2DMotion& motion) const;
    using Targets = std::unordered_map<const DPKIntGeoObject*, DPKValues>;
    void SetTargets(Targets targets) { targets_ = std::move(targets); }
    void ForgetTargets() { targets_.clear(); }

    // --- arcs, also those of a solve ---
    // One that would vanish: seen from its centre, there has to be at least this angle from one end to the other.
    // Its sign is the way round, the size that of the arc.
    struct Opening {
        DPKIntPoint *centre, *from, *to;
        double least, size;
    };
    // False when they are kept open already.
    bool KeepOpen(const std::vector<Opening>& openings);
    // After a step: those that are by far open again are free.
    void LetGoOfOpened();
    void LetGoOfAll();
    const std::vector<Opening>& Openings() const { return openings_; }
    // The same as long as these are.
    uint64_t OpeningsNumber() const { return openingsNumber_; }

private:
    using Problem = std::tuple<const DPKCluster*, std::size_t, std::vector<int>, unsigned>;
    std::map<Problem, std::shared_ptr<DPKEPDragMemory>> memories_;
    std::unordered_map<const DPKIntGeoObject*, DPKValues> homes_;
    std::unordered_map<const DPKIntVariable*, double> valuesAtHome_;
    uint64_t number_ = 0;
    std::vector<Opening> openings_;
    uint64_t openingsNumber_ = 0;
    Targets targets_;
    DPKEPDragMemory::HandStep hand_;
};
