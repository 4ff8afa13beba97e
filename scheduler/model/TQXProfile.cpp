/*
 * Holds the settings of a calculation: heuristic switches, accuracy digits and a limit on
 * solutions, on top of the statements of the compound. Setters store the value as given, without a
 * range check, and then send atChange; isDefault compares the same settings that init resets.
 */
#include "scheduler/model/TQXProfile.h"

#include "scheduler/model/TQXProject.h"

#include <utility>

TQXProfile::TQXProfile(TQXProject* project) : TQXCompound(project) { setObjectType(otProfile); }

bool TQXProfile::isDefault() const {
    for (const IQXEnumValue& value : heuristics.getValues())
        if (value.getState() != value.getDefaultState()) return false;
    return statements.size() == 0 && accuracyDigits == defaultAccuracyDigits && maxSolutions == defaultMaxSolutions;
}

const IQXEnumValue* TQXProfile::findHeuristic(TQXHeuristicType type) const {
    for (const IQXEnumValue& value : heuristics.getValues())
        if (value.getIndex() == type) return &value;
    return nullptr;
}

IQXEnumValue* TQXProfile::findHeuristic(TQXHeuristicType type) {
    // as_const selects the const overload; without it the method would call itself forever.
    return const_cast<IQXEnumValue*>(std::as_const(*this).findHeuristic(type));
}

void TQXProfile::setHeuristic(TQXHeuristicType type, bool on) {
    IQXEnumValue* value = findHeuristic(type);
    // An unknown type changes nothing and sends nothing.
    if (!value) return;
    value->setState(on);
    sendNotification(atChange);
}

void TQXProfile::setAccuracyDigits(int digits) {
    accuracyDigits = digits;
    sendNotification(atChange);
}

void TQXProfile::setMaxSolutions(int count) {
    maxSolutions = count;
    sendNotification(atChange);
}

void TQXProfile::initHeuristics() {
    for (IQXEnumValue& value : heuristics.getValues()) value.setState(value.getDefaultState());
    sendNotification(atChange);
}

// initHeuristics notifies before the two numbers are reset, so the last notification is the one
// that covers them.
void TQXProfile::init() {
    initStatements();
    initHeuristics();
    accuracyDigits = defaultAccuracyDigits;
    maxSolutions = defaultMaxSolutions;
    sendNotification(atChange);
}
