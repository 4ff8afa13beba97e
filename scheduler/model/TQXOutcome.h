#pragma once

#include "scheduler/base/TUid.h"
#include "scheduler/base/dstring.h"

#include <vector>

// How a calculation ended, for whoever shows it: all texts are ready, and nothing points into the model.
struct TQXOutcome {
    enum class End {
        Done,
        Stopped,
        Contradictory, // no schedule keeps all constraints
        Undecided,     // there was nothing to search for: the refined values say all
        Failed,        // for the reason given
    };
    // A constraint that the calculation had to do without.
    struct LeftOut {
        TUid statement;
        dstring name;
        dstring reason;
    };

    explicit operator bool() const { return end == End::Done || end == End::Stopped; }

    End end = End::Done;
    dstring reason;
    std::vector<LeftOut> leftOut;
    TUid preview = {}; // of the schedule that was stored before the answer; none: empty
};
