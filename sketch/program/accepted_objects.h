#pragma once
// What a constraint takes, in words: for those who wonder why one can't be chosen, or was refused.

#include <QString>

struct CDPKTestConstrProp;

// A line for each choice, below the constraint's name. Empty where any object will do.
QString TellAcceptedObjects(const CDPKTestConstrProp& type);
