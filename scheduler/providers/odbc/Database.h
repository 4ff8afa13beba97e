#pragma once

#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/providers/odbc/ReadableCopy.h"

#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// A connection to one database through the ODBC driver manager. Everything runs in one transaction, which sees one
// state of the data; what isn't committed is rolled back. Texts go in only as parameters, names of tables only from our
// own schema.
class DatabaseError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// Another program writes into the database; trying again helps.
class DatabaseTaken : public DatabaseError {
public:
    DatabaseTaken() : DatabaseError("Another program is writing into the database. Try again when it has finished.") {}
};

class StoppedByUser : public DatabaseError {
public:
    StoppedByUser() : DatabaseError("Stopped.") {}
};

// As short as it can be and still the same number, in every locale.
std::string realText(double value);

// To drivers, and to SQLite, names that differ only in the case of plain letters are the same.
bool isSameName(std::string_view a, std::string_view b);

class Database {
public:
    struct Column {
        std::string name;
        int type; // SQL type code
        long size;
    };
    struct Table {
        std::string name; // as the database spells it
        std::vector<Column> columns;
    };
    using Row = std::vector<std::string>;

    enum class Use { Read, Write };

    // The place is a data source as DataSource reads it. Connecting takes some seconds at most. Another program that
    // writes is waited for a moment, or as long as the data source's Timeout says. Reading makes no database where
    // there is none. `user` is asked before each statement whether to stop.
    Database(const std::string& place, Use use, TQXAbortProc* user = nullptr);
    ~Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    // Reals come back with 15 digits only.
    bool roundsReals() const { return isSQLite; }
    // Where a column's size counts: longer texts are refused.
    bool limitsTexts() const { return !isSQLite; }

    // Without columns when there is no such table. SQLite may answer one whose name differs in case only.
    Table describe(const std::string& name);
    void execute(const std::string& statement);
    void change(const std::string& statement); // makes, alters or drops a table
    // The cells as texts; what is NULL reads as empty.
    void select(const std::string& query, const std::function<void(Row&)>& take);
    void commit();
    // After reading. SQLite takes what is missing of the last page for empty.
    void checkNotCutOff();

    class Insertion;

    class Link;

private:
    class Statement;
    void connect(const std::string& text);
    void readElsewhereIfNeeded(const std::string& text);
    void listTables();
    void checkStop() const;

    TQXAbortProc* const user;
    std::unique_ptr<ReadableCopy> copy;
    std::shared_ptr<Link> link;
    void* connection = nullptr;
    bool isSQLite = false;
    std::string schema;                       // where a server keeps our tables; empty: there is only one
    std::optional<std::vector<Table>> tables; // once somebody has asked
};

// Puts rows into a table, many at a time. Empty cells of number columns go in as NULL.
class Database::Insertion {
public:
    Insertion(const Database& database, const std::string& table, const std::vector<Column>& columns);
    ~Insertion();
    void add(const Row& row);
    void finish(); // puts in what is left

private:
    void run();

    const Database& database;
    const std::vector<Column> columns;
    std::string start, marks;
    std::unique_ptr<Statement> statement;
    std::size_t prepared = 0; // so many rows the statement takes
    std::vector<Row> rows;
    std::size_t count = 0; // of rows that wait
    std::vector<long> lengths;
};
