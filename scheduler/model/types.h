#pragma once

// The integer codes of the project model. Stores keep them and notifications carry them, so every value is fixed.

enum TQXObjectType : int {
    otClass = 0, // any class; no object carries it
    otJobClass = 1,
    otResourceClass = 2,
    otJob = 3,
    otResource = 4,
    otResourcePool = 5,
    otResourceUsage = 6,
    otSlot = 7,
    otVariable = 8,
    otStatement = 9, // any statement; no object carries it
    otConstraint = 10,
    otGoal = 11,
    otArg = 12,
    otSolution = 13,
    otClassSlot = 14,
    otStruct = 15, // any struct; jobs, resources, quantities and discretes carry their own code
    otQuantityClass = 16,
    otQuantity = 17,
    otQuantityUsage = 18,
    otBreak = 19,
    otProfile = 20,
    otStatementClass = 21, // any statement class; no object carries it
    otConstraintClass = 22,
    otGoalClass = 23,
    otParameter = 24,
    otProject = 25,
    otDiscreteClass = 26,
    otDiscrete = 27,
    otDiscreteUsage = 28,
};

// Number of object types, and the code of an object whose kind has not been set yet.
inline constexpr int objectTypeCount = 29;
inline constexpr TQXObjectType otNone = static_cast<TQXObjectType>(objectTypeCount);

// What a notification reports. For attach and detach the other object is the child.
enum TQXActionType : int {
    atCreate = 0,
    atCopy = 1,
    atRename = 2,
    atAttach = 3,
    atDetach = 4,
    atChange = 5,
    atBeginUpdate = 6,
    atEndUpdate = 7,
    atDestroy = 8,
};
inline constexpr int actionTypeCount = 9;

enum TQXVariableKind : int { vkCommon = 0, vkTime = 1, vkDuration = 2, vkPower = 3, vkVolume = 4 };

// The same codes as the value types of TIValue.
enum TQXVariableType : int {
    vtString = 0,
    vtBoolean = 1,
    vtIntervalBoolean = 2,
    vtInteger = 3,
    vtIntervalInteger = 4,
    vtReal = 5,
    vtIntervalReal = 6,
};

enum TQXConsumptionType : int { ctPerTime = 0, ctAllAtStart = 1, ctAllAtFinish = 2 };

enum TQXHeuristicType : int { htPoolsFirst = 5, htJobShop = 6 };

// What the arguments for a parameter hold: an object, a value, or the index of one of the parameter's choices.
enum TQXParameterType : int { ptObject = 0, ptValue = 1, ptEnum = 2 };

enum TQXArgType : int { artObject = 0, artValue = 1 };

// How a statement is written: one argument a parameter, a list for the first parameter, or a text.
enum TQXStatementType : int { stFixed = 0, stList = 1, stFreeHand = 2 };

enum TQXResourceUsageType : int { rutResource = 0, rutPool = 1 };
enum TQXQuantityUsageType : int { qutVariable = 0, qutValue = 1 };
enum TQXDiscreteUsageType : int { dutVariable = 0, dutValue = 1 };

enum TQXComparison : int { cmLessEqual = 0, cmGreaterEqual = 1, cmLess = 2, cmGreater = 3, cmEqual = 4 };

enum TQXEnumType : int {
    etComparison = 0,
    etJobRelation = 1,
    etJobSlot = 2,
    etConsumptionType = 3,
    etVariableKind = 4,
    etVariableType = 5,
    etHeuristic = 6,
};

// Data providers, as session and workspace files know them; the last one's files are for other planning programs.
enum TQXProviderID : int { memoryProvider = 1, fileProvider = 2, databaseProvider = 3, exchangeProvider = 4 };
// Properties of a project that tell the last one what its times count: the working minutes of a unit, the days from
// 1970 to the first one, and when work is done, as the lines of such a file that say it.
inline constexpr const char* exchangeUnitProperty = "ExchangeUnit";
inline constexpr const char* exchangeStartProperty = "ExchangeStart";
inline constexpr const char* exchangeCalendarProperty = "ExchangeCalendar";
// Where a data provider keeps projects, and what it can do.
enum TQXProviderType : int { prtMemory = 0, prtFile = 1, prtDatabase = 2 };
enum TQXProviderFlags : int { pfCreate = 1, pfRead = 2, pfWrite = 4 };
