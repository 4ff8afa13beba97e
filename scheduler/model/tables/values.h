#pragma once

#include "scheduler/base/TIValue.h"

// A value as the text of one cell. Texts that a row can't hold as they are, or that would read as a mark for "null" or
// "undefined", stand escaped behind "\2:"; all others as they are.
dstring valueToCell(const TIValue& value);
void cellToValue(TIValue& value, const dstring& cell, TIValue::TType type);
