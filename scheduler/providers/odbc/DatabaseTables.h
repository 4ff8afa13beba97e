#pragma once

#include "scheduler/model/TQXSaveGuard.h"
#include "scheduler/model/tables/TQXRowSets.h"
#include "scheduler/providers/odbc/Database.h"

#include <array>

// One project in the tables of a database. Anyone may look at them with other tools, so numbers are numbers there and
// identifiers plain texts:
//
//   - The logical tables have their own names and columns. A last column numbers the rows, which databases give back in
//     any order.
//   - Values stand by their type in IVALUES, RVALUES and BVALUES with their bounds; texts, and values that are null or
//     undefined, in TVALUES.
//   - COMMON holds numbered values: 0 the version, 1 the main job, 2 the active profile, 3 the project.
//   - LASTSAVE has one row, which tells who saved the project and when, with a stamp that no two saves share.
class DatabaseTables {
public:
    explicit DatabaseTables(Database& database) : database(database) {}

    TQXLastSave readLastSave();

    // Throws a DatabaseError when there is no project of ours.
    void load(TQXRowSets& rows);
    // Makes the tables that are missing. Another program's tables of the same names are an error, not ours to touch.
    void save(const TQXRowSets& rows);

private:
    struct Table {
        std::string name;
        std::vector<Database::Column> columns;
        std::vector<std::size_t> indexed;
    };

    class NewRows;

    static constexpr std::size_t commonRows = 4;

    static Table commonTable();
    static Table lastSaveTable();
    static Table tableFor(const TQXTable& table);
    Table valueTable(const char* name, int boundType, int bounds) const;
    std::vector<Table> valueTables() const;
    static bool isOurs(const Database::Table& existing, const Table& table);
    int readVersion();
    std::array<std::string, commonRows> readCommon();
    void prepareSchema();
    void create(const Table& table);
    void replaceRows(const Table& table, const std::vector<Database::Row>& rows);
    void writeCommon(const TQXCommonData& common);
    void writeValues(const TQXRowSets& rows);
    void read(const Table& table, const std::function<void(Database::Row&)>& take);

    Database& database;
};
