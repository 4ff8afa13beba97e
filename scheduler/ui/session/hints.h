#pragma once
// What a project document tells its windows: every change of the model, and requests to all of them.
//
// A view gets each hint at once, because objects die right after it: forget them at once, but repaint only with the
// next round of events (QWidget::update does that). During a search hints arrive once a second, in order.

#include "desktop/Document.h"
#include "scheduler/model/forward.h"

enum ViewHint : int {
    hintJobCreated = 1,
    hintJobChanged = 3,  // or a slot of it
    hintJobDetached = 4, // {parent, child}
    hintJobDestroyed = 5,
    hintResourceCreated = 6,
    hintResourceChanged = 7,
    hintResourceDestroyed = 8,
    hintResourceUsageAttached = 9,
    hintConstraintCreated = 11,
    hintGoalCreated = 12,
    hintConstraintDestroyed = 13,
    hintConstraintChanged = 14,
    hintGoalChanged = 15,
    hintGoalDestroyed = 16,
    hintJobClassCreated = 17,
    hintResourceClassCreated = 18,
    hintClassChanged = 19, // of any of the five kinds
    hintClassSlotCreated = 20,
    hintClassDestroyed = 21, // of any of the five kinds
    hintVariableDestroyed = 22,
    hintVariableChanged = 23,
    hintVariableCreated = 24,
    hintVariableRenamed = 25,
    hintSolutionDestroyed = 26,
    hintSolutionChanged = 27,
    hintPoolCreated = 28,
    hintPoolChanged = 29,
    hintPoolDestroyed = 30,
    hintJobReplaced = 31, // {old, new}, as all "replaced"
    hintResourceUsageChanged = 32,
    hintResourceUsageDestroyed = 33,
    hintClassSlotRenamed = 34,
    hintResourceReplaced = 35,
    hintPoolReplaced = 36,
    hintResourceUsageReplaced = 37,
    hintConstraintReplaced = 38,
    hintGoalReplaced = 39,
    hintVariableReplaced = 40,
    hintClassReplaced = 41,
    hintClassSlotReplaced = 42, // or a parameter
    hintSolutionReplaced = 44,
    hintSlotCreated = 45,
    hintSlotRenamed = 46,
    hintSlotDestroyed = 47,
    hintClassSlotDestroyed = 48,
    hintArgCreated = 49,
    hintArgChanged = 50,
    hintArgDestroyed = 51,
    hintArgReplaced = 52,
    hintJobAttached = 53,        // {parent, child}
    hintPoolMemberAttached = 54, // {pool, resource}
    hintPoolMemberDetached = 55, // {pool, resource}
    hintQuantityClassCreated = 56,
    hintQuantityCreated = 57,
    hintQuantityDestroyed = 58,
    hintQuantityChanged = 59,
    hintQuantityUsageChanged = 60, // or attached
    hintQuantityUsageDestroyed = 62,
    hintQuantityReplaced = 63,
    hintBeginUpdate = 64, // brackets don't nest: an end may come twice
    hintEndUpdate = 65,
    hintQuantityUsageReplaced = 66,
    hintCalendarChanged = 67, // the project's calendar or its use; no object
    hintFormatChanged = 68,   // digits of values; no object
    hintRefresh = 69,         // no object
    hintCommitEdits = 70,     // take over open in-place edits: the project is about to be saved or searched; no object
    hintEditStatement = 71,   // a text window that shows the statement answers with setStatementOpened
    hintConstraintClassReplaced = 72,
    hintConstraintClassCreated = 73,
    hintParameterCreated = 74,
    hintParameterRenamed = 75,
    hintParameterDestroyed = 76,
    hintDiscreteCreated = 77,
    hintDiscreteChanged = 78,
    hintDiscreteDestroyed = 79,
    hintDiscreteReplaced = 80,
    hintDiscreteUsageAttached = 81,
    hintDiscreteUsageChanged = 82,
    hintDiscreteUsageDestroyed = 83,
    hintDiscreteUsageReplaced = 84,
    hintDiscreteClassCreated = 85,
    hintComponentDestroyed = 86, // a profile or statement class without a hint of its own
    hintComponentReplaced = 87,  // {old, new} of those
    hintSearchChanged = 88,      // a search of the project began or ended; no object
};

// Every hint of a project document. The objects of "destroyed" hints are only good for comparing.
struct ModelHint : desktop::Hint {
    ModelHint(ViewHint what, IQXObject* object = nullptr, IQXObject* other = nullptr)
        : desktop::Hint{what}, object(object), other(other) {}

    IQXObject* object;
    IQXObject* other; // second of a pair; the new object of "replaced"

    // The objects of a hint as OnUpdate gets it; its first update (code 0) has none.
    static ModelHint of(const desktop::Hint& hint) {
        return hint.code ? static_cast<const ModelHint&>(hint) : ModelHint(hintRefresh);
    }

    bool isReplacement() const;
    bool isDestruction() const;
};
