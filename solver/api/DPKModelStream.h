#pragma once
// A context as bytes: its tolerances and one record for each object, in an order in which every object comes after what
// it refers to. Reading replays the records; since files come from outside, every count is checked against the bytes
// that are left, and what can't be an object is passed over.

#include "solver/api/DPKPublicAPI.h"

#include <cstddef>
#include <span>
#include <vector>

class DPKExtContext;

// The stream of a context as it is now.
std::vector<char> DPKWriteModel(DPKExtContext& context);
// Null when the bytes don't begin like a stream or a record runs past their end.
DPKContext DPKReadModel(std::span<const char> bytes, DPKRequestCallback callback);
