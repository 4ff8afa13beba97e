/*
 * Describes each table as a constexpr object whose int members are the places of its columns.
 * Constructing a table runs the member initializers in order of declaration, base class first;
 * each calls column(), which records name and kind and answers the next free place. makeTable()
 * then adds number and name. The number is also the index into allTables and into the rows of
 * TQXRowSets, so the three have to agree, which the assertion at the end checks for allTables.
 */
#pragma once

#include <array>
#include <span>

// What a store keeps of a project: its tables with their columns, each described once, here. The reader and the writer
// of rows and every store go by these names, so a new column is one more line at the end of its table; rows of older
// stores don't have it.
//
//     inline constexpr auto tBreaks = makeTable<TQXBreaksTable>(1, "BREAKS");
//     rows[tBreaks], row.getUid(tBreaks.objectID), tBreaks.getColumns()
enum TQXColumnKind { ckIdentifier, ckInteger, ckText, ckValue };

// The kind also decides how TQXRowIndex builds keys: a ckInteger cell goes through keyOf, a cell
// of any other kind is read as an identifier.
struct TQXColumn {
    const char* name;
    TQXColumnKind kind;
};

class TQXTable {
public:
    // Resource usages need all of these: 3 columns from TQXComponentTable and 11 of their own. A
    // fifteenth column in a constexpr table would not compile until this is raised.
    static constexpr int mostColumns = 14;

    constexpr int getNumber() const { return number; }
    constexpr const char* getName() const { return title; }
    // Leaves out the unused entries behind count. The span points into the table itself, so the
    // table must outlive it.
    constexpr std::span<const TQXColumn> getColumns() const { return std::span(columns).first(count); }

protected:
    // Answers the place of the new column.
    constexpr int column(const char* name, TQXColumnKind kind) {
        // The place is the count before the new column: ID, Name and Description get 0, 1 and 2,
        // and a column declared next in a derived table gets 3.
        columns[count] = {name, kind};
        return count++;
    }

private:
    // Number and title are private, so tables get them here and nowhere else.
    template <class Table>
    friend constexpr Table makeTable(int number, const char* name);

    int number = 0;
    const char* title = "";
    std::array<TQXColumn, mostColumns> columns{};
    // Being a base class member, it is already 0 when the initializers of a derived table start to
    // call column().
    int count = 0;
};

template <class Table>
constexpr Table makeTable(int number, const char* name) {
    // All columns are recorded here, by the default member initializers of the table type.
    Table made;
    made.number = number;
    made.title = name;
    return made;
}

// The common head of many tables, at places 0 to 2. A column added here would move every column of
// the derived tables by one, and rows already stored would be read at the wrong places.
struct TQXComponentTable : TQXTable {
    int id = column("ID", ckIdentifier);
    int name = column("Name", ckText);
    int descr = column("Description", ckText);
};

// Of discretes, quantities and resources.
struct TQXStructTable : TQXComponentTable {
    // Place 3. Jobs derive from this table too, so a column added here would also move their Tight
    // from place 4.
    int classID = column("ClassID", ckIdentifier);
};

struct TQXArgsTable : TQXTable {
    int id = column("ID", ckIdentifier);
    int objectID = column("ObjectID", ckIdentifier);
    int objectType = column("ObjectType", ckInteger);
    int order = column("Order", ckInteger);
    int type = column("Type", ckInteger);
    int valueID = column("ValueID", ckIdentifier);
    int valueOID = column("ValueOID", ckIdentifier);
    // The name in the store differs from the member; whoever matches columns by name has to use
    // OType.
    int valueType = column("OType", ckInteger);
};

struct TQXBreaksTable : TQXTable {
    int id = column("ID", ckIdentifier);
    int objectID = column("ObjectID", ckIdentifier);
    int order = column("Order", ckInteger);
};

struct TQXClassesTable : TQXComponentTable {
    int baseClassID = column("BaseClassID", ckIdentifier);
};

struct TQXDiscreteUsagesTable : TQXComponentTable {
    int jobID = column("JobID", ckIdentifier);
    int discreteID = column("DiscreteID", ckIdentifier);
    int type = column("Type", ckInteger);
    int variableOID = column("VariableOID", ckIdentifier);
    int variableID = column("VariableID", ckIdentifier);
};

struct TQXHeuristicsTable : TQXTable {
    int profileID = column("ProfileID", ckIdentifier);
    int type = column("Type", ckInteger);
    int state = column("State", ckInteger);
};

// Has no identifier of its own: a row is just a pair of jobs.
struct TQXJobsHierarchyTable : TQXTable {
    int outerID = column("OuterID", ckIdentifier);
    int innerID = column("InnerID", ckIdentifier);
};

struct TQXJobsTable : TQXStructTable {
    int tight = column("Tight", ckInteger);
};

struct TQXModelsTable : TQXTable {
    int objectID = column("ObjectID", ckIdentifier);
    int objectType = column("ObjectType", ckInteger);
    int parsed = column("Parsed", ckInteger);
    int text = column("Text", ckText);
};

// ClassID and Order are at 3 and 4 here, as in the slots table, so the parameters of one class can
// be found by the first and sorted by the second.
struct TQXParametersTable : TQXComponentTable {
    int classID = column("ClassID", ckIdentifier);
    int order = column("Order", ckInteger);
    int type = column("Type", ckInteger);
    int subType = column("SubType", ckInteger);
};

struct TQXPools2ResourcesTable : TQXTable {
    int poolID = column("PoolID", ckIdentifier);
    int resourceID = column("ResourceID", ckIdentifier);
};

struct TQXProfilesTable : TQXComponentTable {
    int accuracy = column("Accuracy", ckInteger);
    int solutions = column("Solutions", ckInteger);
};

struct TQXPropertiesTable : TQXTable {
    int objectID = column("ObjectID", ckIdentifier);
    int subID = column("SubID", ckIdentifier);
    // Place 2 here but 1 in the tables with the common head. Places hold for one table only, so a
    // row must be read with the members of its own table.
    int name = column("Name", ckText);
    int type = column("Type", ckInteger);
    int value = column("Value", ckValue);
};

struct TQXQuantityUsagesTable : TQXComponentTable {
    int structID = column("StructID", ckIdentifier);
    int quantityID = column("QuantityID", ckIdentifier);
    // Stored as CType; the plain Type in the next column is a separate value.
    int consumptionType = column("CType", ckInteger);
    int type = column("Type", ckInteger);
    int variableOID = column("VariableOID", ckIdentifier);
    int variableID = column("VariableID", ckIdentifier);
};

// This table is full: VolumeID takes place 13, the last one that mostColumns allows.
struct TQXResourceUsagesTable : TQXComponentTable {
    int solutionID = column("SolutionID", ckIdentifier);
    int jobID = column("JobID", ckIdentifier);
    int resourceID = column("ResourceID", ckIdentifier);
    int type = column("Type", ckInteger);
    int quantity = column("Quantity", ckInteger);
    int exclusive = column("Exclusive", ckInteger);
    int arbitrary = column("Arbitrary", ckInteger);
    int powerOID = column("PowerOID", ckIdentifier);
    int powerID = column("PowerID", ckIdentifier);
    int volumeOID = column("VolumeOID", ckIdentifier);
    int volumeID = column("VolumeID", ckIdentifier);
};

struct TQXRUsages2ResourcesTable : TQXTable {
    int solutionID = column("SolutionID", ckIdentifier);
    int usageID = column("UsageID", ckIdentifier);
    int resourceID = column("ResourceID", ckIdentifier);
};

struct TQXSlotsTable : TQXComponentTable {
    int classID = column("ClassID", ckIdentifier);
    int order = column("Order", ckInteger);
    int kind = column("Kind", ckInteger);
    int type = column("Type", ckInteger);
};

struct TQXSolutionsTable : TQXComponentTable {
    int refined = column("Refined", ckInteger);
};

struct TQXStatementsTable : TQXComponentTable {
    int objectID = column("ObjectID", ckIdentifier);
    // Place 4, while ClassID is at 3 in the slots and parameters tables.
    int classID = column("ClassID", ckIdentifier);
};

struct TQXStatementClassesTable : TQXComponentTable {
    int type = column("Type", ckInteger);
};

// Four columns stand before the value, as many as a TQXRowIndex key can hold. ObjectType is the
// one number among them and enters a key through keyOf.
struct TQXValuesTable : TQXTable {
    int solutionID = column("SolutionID", ckIdentifier);
    int objectID = column("ObjectID", ckIdentifier);
    int objectType = column("ObjectType", ckInteger);
    int subID = column("SubID", ckIdentifier);
    int value = column("Value", ckValue);
};

struct TQXVariablesTable : TQXComponentTable {
    // Kind and Type are at 3 and 4 here, but at 5 and 6 for slots, which have ClassID and Order
    // before them.
    int kind = column("Kind", ckInteger);
    int type = column("Type", ckInteger);
};

// In the order in which a project file holds them.
inline constexpr auto tArgs = makeTable<TQXArgsTable>(0, "ARGS");
inline constexpr auto tBreaks = makeTable<TQXBreaksTable>(1, "BREAKS");
inline constexpr auto tClasses = makeTable<TQXClassesTable>(2, "CLASSES");
// Discretes, quantities and resources share one table type, so only the number tells their rows
// apart.
inline constexpr auto tDiscretes = makeTable<TQXStructTable>(3, "DISCRETES");
inline constexpr auto tDiscreteUsages = makeTable<TQXDiscreteUsagesTable>(4, "DISCRETEUSAGES");
inline constexpr auto tHeuristics = makeTable<TQXHeuristicsTable>(5, "HEURISTICS");
inline constexpr auto tJobsHierarchy = makeTable<TQXJobsHierarchyTable>(6, "JOBSHIERARCHY");
inline constexpr auto tJobs = makeTable<TQXJobsTable>(7, "JOBS");
inline constexpr auto tModels = makeTable<TQXModelsTable>(8, "MODELS");
inline constexpr auto tParameters = makeTable<TQXParametersTable>(9, "PARAMETERS");
inline constexpr auto tResourcePools = makeTable<TQXComponentTable>(10, "RESOURCEPOOLS");
inline constexpr auto tPools2Resources = makeTable<TQXPools2ResourcesTable>(11, "POOLS2RESOURCES");
inline constexpr auto tProfiles = makeTable<TQXProfilesTable>(12, "PROFILES");
inline constexpr auto tProperties = makeTable<TQXPropertiesTable>(13, "PROPERTIES");
inline constexpr auto tQuantities = makeTable<TQXStructTable>(14, "QUANTITIES");
inline constexpr auto tQuantityUsages = makeTable<TQXQuantityUsagesTable>(15, "QUANTITYUSAGES");
inline constexpr auto tResources = makeTable<TQXStructTable>(16, "RESOURCES");
inline constexpr auto tResourceUsages = makeTable<TQXResourceUsagesTable>(17, "RESOURCEUSAGES");
inline constexpr auto tRUsages2Resources = makeTable<TQXRUsages2ResourcesTable>(18, "RUSAGES2RESOURCES");
inline constexpr auto tSlots = makeTable<TQXSlotsTable>(19, "SLOTS");
inline constexpr auto tSolutions = makeTable<TQXSolutionsTable>(20, "SOLUTIONS");
inline constexpr auto tStatements = makeTable<TQXStatementsTable>(21, "STATEMENTS");
inline constexpr auto tStatementClasses = makeTable<TQXStatementClassesTable>(22, "STATEMENTCLASSES");
inline constexpr auto tValues = makeTable<TQXValuesTable>(23, "VALUES");
inline constexpr auto tVariables = makeTable<TQXVariablesTable>(24, "VARIABLES");

// Its size also sets how many row tables TQXRowSets has. A new table needs the next number, an
// entry at the end and a larger size.
inline constexpr std::array<const TQXTable*, 25> allTables{
    &tArgs,           &tBreaks,         &tClasses,           &tDiscretes,
    &tDiscreteUsages, &tHeuristics,     &tJobsHierarchy,     &tJobs,
    &tModels,         &tParameters,     &tResourcePools,     &tPools2Resources,
    &tProfiles,       &tProperties,     &tQuantities,        &tQuantityUsages,
    &tResources,      &tResourceUsages, &tRUsages2Resources, &tSlots,
    &tSolutions,      &tStatements,     &tStatementClasses,  &tValues,
    &tVariables,
};
// Exchanging tJobs (7) and tModels (8) in the list, for example, stops the build. Otherwise code
// that walks the list by position would pair the rows of one table with the columns of another.
static_assert([] {
    for (std::size_t i = 0; i < allTables.size(); ++i)
        if (allTables[i]->getNumber() != int(i)) return false;
    return true;
}());
