/*
 * Builds enumerations and their values from constant tables. choicesOf picks the table, TQXEnum
 * appends one value for each row, and each value then finds its own texts by its index. The value
 * of a variable kind also carries a list of the variable types that the kind admits.
 */
#include "scheduler/model/TQXEnum.h"

#include <span>

namespace {

// The index is the code of the choice, not its position in the table, so lookups compare it
// instead of counting rows.
struct Choice {
    int index;
    const char* name;
    const char* descr = "";
};

constexpr Choice comparisons[] = {
    {cmLessEqual, "LE", "Less or equal"},
    {cmGreaterEqual, "GE", "Greater or equal"},
    {cmLess, "LT", "Less"},
    {cmGreater, "GT", "Greater"},
    {cmEqual, "EQ", "Equal"},
};
// The first job's slot times 2 plus the second job's slot.
constexpr Choice jobRelations[] = {
    {0, "SS", "Start to start"},
    {1, "SF", "Start to finish"},
    {2, "FS", "Finish to start"},
    {3, "FF", "Finish to finish"},
};
// These codes make up those of the job relations: Finish (1) followed by Start (0) gives 1 * 2 + 0
// = 2, which is "FS".
constexpr Choice jobSlots[] = {{0, "Start"}, {1, "Finish"}};
constexpr Choice consumptionTypes[] = {{0, "Per Time"}, {1, "All At Start"}, {2, "All At Finish"}};
constexpr Choice variableKinds[] = {{0, "Common"}, {1, "Time"}, {2, "Duration"}, {3, "Power"}, {4, "Volume"}};
constexpr Choice variableTypes[] = {
    {0, "String"},           {1, "Boolean"}, {2, "Interval boolean"}, {3, "Integer"},
    {4, "Interval integer"}, {5, "Real"},    {6, "Interval real"},
};
constexpr Choice heuristics[] = {{htPoolsFirst, "PoolsFirst"}, {htJobShop, "JobShop"}};

// The span points into constant tables and stays valid. A type without a table yields an empty
// span, hence an enumeration without values.
std::span<const Choice> choicesOf(TQXEnumType type) {
    switch (type) {
    case etComparison:
        return comparisons;
    case etJobRelation:
        return jobRelations;
    case etJobSlot:
        return jobSlots;
    case etConsumptionType:
        return consumptionTypes;
    case etVariableKind:
        return variableKinds;
    case etVariableType:
        return variableTypes;
    case etHeuristic:
        return heuristics;
    }
    return {};
}

// The first and last variable type that a variable kind admits.
struct TypeRange {
    int first;
    int last;
};
constexpr TypeRange admittedTypes[] = {
    {vtString, vtIntervalReal},     // vkCommon
    {vtInteger, vtIntervalInteger}, // vkTime
    {vtInteger, vtIntervalInteger}, // vkDuration
    {vtInteger, vtIntervalReal},    // vkPower
    {vtInteger, vtIntervalReal},    // vkVolume
};

} // namespace

TQXEnumValue::TQXEnumValue(TQXEnumType type, int index) : index(index) {
    for (const Choice& choice : choicesOf(type)) {
        if (choice.index != index) continue;
        name = choice.name;
        descr = choice.descr;
        if (type != etVariableKind) break;
        // The index has matched a row of variableKinds, so it lies between 0 and 4. admittedTypes
        // must keep one row for each kind, in the order of the codes.
        const TypeRange types = admittedTypes[index];
        // Kind 1, "Time", gets Integer and Interval integer. These inner values are variable
        // types, not kinds, so the nesting ends after one level.
        for (int i = types.first; i <= types.last; ++i) values.append(new TQXEnumValue(etVariableType, i));
    }
}

TQXEnum::TQXEnum(TQXEnumType type, int defaultIndex) : type(type), defaultIndex(defaultIndex) {
    for (const Choice& choice : choicesOf(type)) values.append(new TQXEnumValue(type, choice.index));
}

// A new job relation is "finish to start"; every other enumeration starts with its code 0.
TQXEnum::TQXEnum(TQXEnumType type) : TQXEnum(type, type == etJobRelation ? 2 : 0) {}
