#pragma once
#include "interval/solver/model/Model.h"
#include <iosfwd>

// Writes a model as the text that `parse` reads.
namespace interval {

void print(const Model& model, std::ostream& stream);

} // namespace interval
