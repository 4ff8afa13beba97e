/*
 * Builds identifiers at compile time from a number and an object type, and names the ones that
 * code refers to directly. The type is a template argument, so each constant is fixed to one kind
 * of object, while the value passes on as a plain TUid to lookups and to calls such as
 * addStatement. The number and the type together make up the identity, so renumbering a constant
 * makes it mean another object.
 */
#pragma once

#include "scheduler/base/TUid.h"
#include "scheduler/model/types.h"

// The fixed identifiers of the predefined objects, the same in every project and store. Those of slots and parameters
// are unique only within their class. Constraint and goal classes share one sequence of numbers.
template <TQXObjectType type>
class TQXUid : public TUid {
public:
    // Only the number varies within a type; the last two parts are 0 and 1 for each identifier
    // built here.
    constexpr explicit TQXUid(unsigned number) : TUid(number, type, 0, 1) {}
};

inline constexpr TQXUid<otJobClass> idStandardJC{1};
inline constexpr TQXUid<otResourceClass> idStandardRC{2};
inline constexpr TQXUid<otQuantityClass> idStandardQC{3};
inline constexpr TQXUid<otDiscreteClass> idStandardDC{4};

// Numbering starts again for each class: the start slot of jobs and the initial quantity slot are
// both number 1, so a search needs the class as well.
inline constexpr TQXUid<otClassSlot> idStandardJC_StartSlot{1};
inline constexpr TQXUid<otClassSlot> idStandardJC_FinishSlot{2};
inline constexpr TQXUid<otClassSlot> idStandardJC_DurationSlot{3};
inline constexpr TQXUid<otClassSlot> idStandardQC_InitialQuantitySlot{1};
inline constexpr TQXUid<otClassSlot> idStandardQC_QuantitySlot{2};
inline constexpr TQXUid<otClassSlot> idStandardQC_ConsumptionSlot{3};
inline constexpr TQXUid<otClassSlot> idStandardDC_CapacitySlot{1};

inline constexpr TQXUid<otBreak> idBreakTime{1};
inline constexpr TQXUid<otBreak> idBreakAddition{2};

inline constexpr TQXUid<otConstraintClass> idJobOrderCC{1};
inline constexpr TQXUid<otConstraintClass> idUnsimultCC{2};
inline constexpr TQXUid<otConstraintClass> idConveyorCC{3};
inline constexpr TQXUid<otConstraintClass> idFreeHandCC{4};
inline constexpr TQXUid<otConstraintClass> idPlandefCC{5};
// The goals take 6 to 8 in the middle of the shared sequence, and constraints go on from 9 to 13.
inline constexpr TQXUid<otGoalClass> idMinimizeGC{6};
inline constexpr TQXUid<otGoalClass> idMaximizeGC{7};
inline constexpr TQXUid<otGoalClass> idMinimizeJobDurationGC{8};
inline constexpr TQXUid<otConstraintClass> idClassFreeHandCC{9};
inline constexpr TQXUid<otConstraintClass> idClassPlandefCC{10};
inline constexpr TQXUid<otConstraintClass> idStructFreeHandCC{11};
inline constexpr TQXUid<otConstraintClass> idStructPlandefCC{12};
inline constexpr TQXUid<otConstraintClass> idUserPlandefCC{13};

// Parameters count from 0, unlike the other groups, and restart for each class.
inline constexpr TQXUid<otParameter> idJobOrderCC_FirstJob{0};
inline constexpr TQXUid<otParameter> idJobOrderCC_FirstJobSlot{1};
inline constexpr TQXUid<otParameter> idJobOrderCC_Lag{2};
inline constexpr TQXUid<otParameter> idJobOrderCC_RelationType{3};
inline constexpr TQXUid<otParameter> idJobOrderCC_SecondJob{4};
inline constexpr TQXUid<otParameter> idJobOrderCC_SecondJobSlot{5};
inline constexpr TQXUid<otParameter> idUnsimultCC_Job{0};
inline constexpr TQXUid<otParameter> idConveyorCC_Job{0};
inline constexpr TQXUid<otParameter> idMinimizeGC_Variable{0};
inline constexpr TQXUid<otParameter> idMaximizeGC_Variable{0};
inline constexpr TQXUid<otParameter> idMinimizeJobDurationGC_Job{0};
