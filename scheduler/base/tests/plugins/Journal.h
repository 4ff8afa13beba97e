#pragma once

#include "scheduler/base/TExtension.h"

#include <string>
#include <vector>

// What the test plug-ins are given: they write down what happens to them.
struct TExtensionData {
    std::vector<std::string>* journal;
};
