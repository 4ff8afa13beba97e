/*
 * Sorts the codes of model hints into replacements and destructions, so that a receiver can ask
 * for the kind of change without knowing each code.
 */
#include "scheduler/ui/session/hints.h"

bool ModelHint::isReplacement() const {
    // A code that is not listed counts as no replacement, so a new one of this kind has to be
    // added by hand.
    switch (code) {
    case hintJobReplaced:
    case hintResourceReplaced:
    case hintPoolReplaced:
    case hintResourceUsageReplaced:
    case hintConstraintReplaced:
    case hintGoalReplaced:
    case hintVariableReplaced:
    case hintClassReplaced:
    case hintClassSlotReplaced:
    case hintSolutionReplaced:
    case hintArgReplaced:
    case hintQuantityReplaced:
    case hintQuantityUsageReplaced:
    case hintConstraintClassReplaced:
    case hintDiscreteReplaced:
    case hintDiscreteUsageReplaced:
    case hintComponentReplaced:
        return true;
    default:
        return false;
    }
}

bool ModelHint::isDestruction() const {
    // Shares no code with the list above: a hint can be neither of the two, but never both.
    switch (code) {
    case hintJobDestroyed:
    case hintResourceDestroyed:
    case hintConstraintDestroyed:
    case hintGoalDestroyed:
    case hintClassDestroyed:
    case hintVariableDestroyed:
    case hintSolutionDestroyed:
    case hintPoolDestroyed:
    case hintResourceUsageDestroyed:
    case hintSlotDestroyed:
    case hintClassSlotDestroyed:
    case hintArgDestroyed:
    case hintQuantityDestroyed:
    case hintQuantityUsageDestroyed:
    case hintParameterDestroyed:
    case hintDiscreteDestroyed:
    case hintDiscreteUsageDestroyed:
    case hintComponentDestroyed:
        return true;
    default:
        return false;
    }
}
