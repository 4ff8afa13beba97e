#pragma once
// The whole object tree of the session layer as indented text, for diagnosis.

#include "scheduler/model/IQXVM.h"

#include <iosfwd>

// It also switches off the rounding of values in the default format, for the rest of the run.
void dumpVM(std::ostream& out, int indentation, IQXVM& vm);
