#pragma once

#include "scheduler/model/model.h"

#include <functional>
#include <vector>

// Texts in the solver's notation are stored with the names in them: a variable's own, that of an object and its slot
// with "_" between or, in the texts of a class or object, that of the slot alone. So they follow when something is
// renamed.

struct TQXRenaming {
    const IQXComponent* component; // has its new name
    dstring before;
};

// Writes the new names into all texts that concern the caller, and tells the session of each. A text that uses a new
// name for something of its own can't follow: it counts as not parsed from then on.
void followNames(IQXSession& session, const std::vector<TQXRenaming>& renamings,
                 const std::function<bool(const IQXStatement&)>& concerns);
