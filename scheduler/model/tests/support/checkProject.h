#pragma once

#include "scheduler/model/model.h"

#include <string>

// Walks a whole project through its interfaces and answers the first cross reference that is not sound in both
// directions; the empty text when all are.
std::string checkProject(const IQXProject& project);
