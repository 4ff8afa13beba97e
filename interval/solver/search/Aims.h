#pragma once
#include "interval/solver/core/Core.h"
#include "interval/solver/search/SearchOptions.h"

// Which objective the next descent is to reach: one just below the best, further down while that goes well.
//
// In long searches a share of the work goes far down, where a refutation raises the bound. It is counted in conflicts,
// as descents differ 500-fold in length.
namespace interval {

class Aims {
public:
    Aims(bool isReal, const SearchOptions& options, const SearchCounts& counts)
        : isReal(isReal), options(options), counts(counts) {}

    // Nothing below `bound` is possible. `multiplies`: each solution would be the best by some seconds only.
    Value next(Value bound, Value best, bool multiplies);
    void spend(long conflicts) { lowConflicts += isLow ? conflicts : 0; } // on the way there
    void end(bool isReached);

    static bool isWide(Value bound, Value best) { return best - 1 - bound > best / 32; }

private:
    const bool isReal;
    const SearchOptions& options;
    const SearchCounts& counts;
    long stride = 1;       // how far below the best it lies, in steps
    bool isLow = false;    // to raise the bound
    long lowConflicts = 0; // of such descents

    Value oneStrideBelow(Value best) const;
};

} // namespace interval
