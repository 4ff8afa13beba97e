#pragma once

#include "scheduler/base/TFileStorage.h"
#include "scheduler/base/TIValue.h"

#include <array>
#include <initializer_list>
#include <unordered_map>
#include <vector>

// A stored project as rows of texts. Every store that keeps whole projects uses these tables: the project file as
// sections, a database as tables of the same names and columns.
enum TQXTable : int {
    tArgs,
    tBreaks,
    tClasses,
    tDiscretes,
    tDiscreteUsages,
    tHeuristics,
    tJobsHierarchy,
    tJobs,
    tModels,
    tParameters,
    tResourcePools,
    tPools2Resources,
    tProfiles,
    tProperties,
    tQuantities,
    tQuantityUsages,
    tResources,
    tResourceUsages,
    tRUsages2Resources,
    tSlots,
    tSolutions,
    tStatements,
    tStatementClasses,
    tValues,
    tVariables,
};
inline constexpr int tableCount = tVariables + 1;

enum TQXColumnKind { ckIdentifier, ckInteger, ckName, ckText, ckValue };

struct TQXColumn {
    const char* name;
    TQXColumnKind kind;
};

struct TQXTableFormat {
    const char* name;
    std::vector<TQXColumn> columns;
};

const TQXTableFormat& getTableFormat(TQXTable table);

// What a store keeps beside the tables.
struct TQXCommonData {
    static constexpr int currentVersion = 17;

    int version = currentVersion;
    TUid project;
    TUid mainJob;
    TUid activeProfile;
};

struct TQXRowSets {
    TFSTableSection& operator[](TQXTable table) { return tables[table]; }
    const TFSTableSection& operator[](TQXTable table) const { return tables[table]; }

    TQXCommonData common;
    std::array<TFSTableSection, tableCount> tables;
    // Of each row of values, for stores that keep numbers as numbers. Only a project that is written knows them;
    // readers go by the type of what they fill.
    std::vector<TIValue::TType> valueTypes;
};

// Finds the rows of one owner, wherever they stand in their table. Each row is given out once: objects of one store
// may share an identifier, and then each gets the rows that were written for it.
class TQXRowIndex {
public:
    using Rows = std::vector<const TFSTableRow*>;
    // Up to four key cells. An empty cell and a zero are the nil identifier; numbers take part through keyOf.
    using Key = std::array<TUid, 4>;
    static constexpr TUid keyOf(int number) { return TUid(std::uint32_t(number), 0, 0, 0); }

    TQXRowIndex(const TQXRowSets& rows, TQXTable table, std::initializer_list<int> keyColumns);

    // All rows with that key, in their order.
    Rows takeAll(const Key& key);
    // The first one of each value of the column, in the order of those numbers.
    Rows takeOrdered(const Key& key, int orderColumn);
    // The first one of each text of the column, in the order of the table.
    Rows takeDistinct(const Key& key, int column);
    // The first one, or null.
    const TFSTableRow* takeOne(const Key& key);

private:
    struct Hash {
        std::size_t operator()(const Key& key) const noexcept;
    };
    template <class Column>
    Rows takeFirsts(const Key& key, Column column);

    std::unordered_map<Key, Rows, Hash> rows;
};
