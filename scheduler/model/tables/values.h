#pragma once

#include "scheduler/base/TIValue.h"

// A text as one cell. What a row can't hold as it is, or would read as a mark for "null" or "undefined", stands escaped
// behind "\2:"; all others as they are.
dstring textToCell(const dstring& text);
dstring cellToText(const dstring& cell);

// What the project itself is called, among the properties that it owns.
inline constexpr const char *projectName = "Name", *projectDescr = "Description";

// The same for values.
dstring valueToCell(const TIValue& value);
void cellToValue(TIValue& value, const dstring& cell, TIValue::TType type);
