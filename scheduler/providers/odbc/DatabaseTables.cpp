#include "scheduler/providers/odbc/DatabaseTables.h"

#include "scheduler/base/intervals.h"

#include <sql.h>
#include <sqlext.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>

namespace {

constexpr int schemaVersion = 12;
constexpr const char* commonTable = "COMMON";
constexpr const char* rowNumber = "RowNumber";
constexpr long identifierLength = 36, nameLength = 255, realTextLength = 32;

enum CommonRow { versionRow, mainJobRow, activeProfileRow, projectRow };
enum ValueColumn { solutionCell, objectCell, objectTypeCell, subCell, leftCell, rightCell };

std::string quoted(const std::string& name) { return '"' + name + '"'; }

std::string_view typeName(const Database::Column& column) {
    switch (column.type) {
    case SQL_INTEGER:
        return "INTEGER";
    case SQL_SMALLINT:
        return "SMALLINT";
    case SQL_DOUBLE:
        return "DOUBLE PRECISION";
    case SQL_VARCHAR:
        return "VARCHAR";
    default:
        return "TEXT";
    }
}

Database::Column columnFor(const TQXColumn& column) {
    switch (column.kind) {
    case ckIdentifier:
        return {column.name, SQL_VARCHAR, identifierLength};
    case ckInteger:
        return {column.name, SQL_INTEGER, 10};
    case ckName:
        return {column.name, SQL_VARCHAR, nameLength};
    default:
        return {column.name, SQL_LONGVARCHAR, 0};
    }
}

// Identifiers stand without their braces; nil is all zeros.
std::string identifierToCell(const TUid& id) {
    static const TIValueFormat plain(false, "", "-", "");
    if (id.isEmpty()) return "00000000-0000-0000-0000-000000000000";
    return std::string(id.asString(&plain).view());
}

dstring cellToIdentifier(const std::string& cell) {
    if (cell.size() != std::size_t(identifierLength)) return cell.c_str();
    return ('{' + cell + '}').c_str();
}

std::string realToCell(double value) {
    char text[realTextLength];
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

double cellToReal(const std::string& cell) {
    double value = 0;
    std::from_chars(cell.data(), cell.data() + cell.size(), value);
    return value;
}

std::size_t characters(const std::string& text) {
    return std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; });
}

} // namespace

DatabaseTables::Table DatabaseTables::tableFor(TQXTable table) {
    const TQXTableFormat& format = getTableFormat(table);
    Table made{format.name, {}, {}};
    for (const TQXColumn& column : format.columns) {
        // Objects look for their rows by these.
        const std::string_view name = column.name;
        if (column.kind == ckIdentifier && made.indexed.size() < 2 && name != "ClassID" && name != "BaseClassID")
            made.indexed.push_back(made.columns.size());
        made.columns.push_back(columnFor(column));
    }
    // In use these two have each other's name.
    if (table == tVariables) std::swap(made.columns[3].name, made.columns[4].name);
    made.columns.push_back({rowNumber, SQL_INTEGER, 10});
    return made;
}

DatabaseTables::Table DatabaseTables::valueTable(const char* name, int boundType, int bounds) const {
    Table made = tableFor(tValues);
    made.name = name;
    const Database::Column number = made.columns.back();
    made.columns.resize(leftCell);
    const long size = boundType == SQL_VARCHAR ? realTextLength : 0;
    for (const char* bound : {"Left", "Right"})
        if (bounds-- > 0) made.columns.push_back({bound, boundType, size});
    if (boundType == SQL_LONGVARCHAR) made.columns.back().name = "Value";
    made.columns.push_back(number);
    return made;
}

std::vector<DatabaseTables::Table> DatabaseTables::allTables() const {
    std::vector<Table> all{{commonTable, {{"ID", SQL_INTEGER, 10}, {"Value", SQL_VARCHAR, 64}}, {}}};
    for (int table = 0; table < tableCount; ++table)
        if (table != tValues) all.push_back(tableFor(TQXTable(table)));
    all.push_back(valueTable("IVALUES", SQL_INTEGER, 2));
    all.push_back(valueTable("RVALUES", database.roundsReals() ? SQL_VARCHAR : SQL_DOUBLE, 2));
    all.push_back(valueTable("BVALUES", SQL_SMALLINT, 1));
    all.push_back(valueTable("TVALUES", SQL_LONGVARCHAR, 1));
    return all;
}

// ---- the schema

// 0 without a row that tells the version, -1 without a table of ours.
int DatabaseTables::readVersion() {
    const std::vector<Database::Column> columns = database.describe(commonTable);
    if (columns.size() < 2 || columns[0].name != "ID" || columns[1].name != "Value") return -1;
    int version = 0;
    database.select("SELECT \"ID\",\"Value\" FROM \"COMMON\"", [&](Database::Row& row) {
        if (row[0] == "0") version = std::atoi(row[1].c_str());
    });
    return version;
}

void DatabaseTables::prepareSchema() {
    const std::vector<Table> tables = allTables();
    const int version = readVersion();
    for (const Table& table : tables) {
        const std::vector<Database::Column> existing = database.describe(table.name);
        if (!existing.empty() && version < 0)
            throw DatabaseError("The table " + table.name + " belongs to another program. Choose another database.");
        const bool isOld = version > 0 && version < schemaVersion;
        if (!existing.empty() && isOld) database.execute("DROP TABLE " + quoted(table.name));
        if (existing.empty() || isOld) {
            create(table);
        } else if (table.name != commonTable && existing.back().name != rowNumber) {
            database.execute("ALTER TABLE " + quoted(table.name) + " ADD COLUMN " + quoted(rowNumber) + " INTEGER");
        }
    }
}

void DatabaseTables::create(const Table& table) {
    std::string columns;
    for (const Database::Column& column : table.columns) {
        columns += (columns.empty() ? "" : ", ") + quoted(column.name) + ' ';
        columns += typeName(column);
        if (column.type == SQL_VARCHAR) columns += '(' + std::to_string(column.size) + ')';
    }
    database.execute("CREATE TABLE " + quoted(table.name) + " (" + columns + ')');
    for (const std::size_t place : table.indexed) {
        const std::string& column = table.columns[place].name;
        database.execute("CREATE INDEX " + quoted(table.name + '_' + column) + " ON " + quoted(table.name) + " (" +
                         quoted(column) + ')');
    }
}

// A table from before may have narrower columns; nothing is cut to fit.
void DatabaseTables::checkSizes(const Table& table, const std::vector<Database::Row>& rows) {
    const std::vector<Database::Column> existing = database.describe(table.name);
    for (std::size_t i = 0; i < std::min(existing.size(), table.columns.size()); ++i) {
        const Database::Column& column = existing[i];
        if (column.type != SQL_VARCHAR && column.type != SQL_CHAR && column.type != SQL_WVARCHAR) continue;
        if (column.size <= 0) continue;
        const std::size_t size = column.size;
        for (const Database::Row& row : rows)
            if (row[i].size() > size && characters(row[i]) > size)
                throw DatabaseError("A text is longer than the column " + column.name + " of the table " + table.name +
                                    " can hold: " + row[i]);
    }
}

// ---- saving

void DatabaseTables::write(const Table& table, std::vector<Database::Row>& rows) {
    if (table.name != commonTable) {
        int number = 0;
        for (Database::Row& row : rows) {
            row.resize(table.columns.size() - 1);
            row.push_back(std::to_string(++number));
        }
    }
    checkSizes(table, rows);
    database.execute("DELETE FROM " + quoted(table.name));
    database.insert(table.name, table.columns, rows);
}

static std::string cellOf(const TFSTableRow& row, int column, TQXColumnKind kind) {
    return kind == ckIdentifier ? identifierToCell(row.getUid(column)) : std::string(row.getString(column, {}).view());
}

void DatabaseTables::save(const TQXRowSets& rows) {
    prepareSchema();
    std::map<std::string, std::vector<Database::Row>> all;
    const TQXCommonData& common = rows.common;
    const auto identifier = [](const TUid& id) { return std::string(id.asString().view()); };
    all[commonTable] = {{std::to_string(versionRow), std::to_string(schemaVersion)},
                        {std::to_string(projectRow), identifier(common.project)},
                        {std::to_string(mainJobRow), identifier(common.mainJob)},
                        {std::to_string(activeProfileRow), identifier(common.activeProfile)}};
    for (int table = 0; table < tableCount; ++table) {
        const TQXTableFormat& format = getTableFormat(TQXTable(table));
        std::size_t number = 0;
        for (const TFSTableRow* source : rows.tables[table]) {
            Database::Row row;
            for (std::size_t i = 0; i < format.columns.size(); ++i)
                row.push_back(cellOf(*source, int(i), format.columns[i].kind));
            if (table != tValues) {
                all[format.name].push_back(std::move(row));
                continue;
            }
            const dstring cell = source->getString(leftCell, {});
            const TIValue::TType type = rows.valueTypes[number++];
            const char* place = "TVALUES";
            if (!cell.view().starts_with('\\')) {
                row.resize(leftCell);
                TIValue value(type);
                value.asHexString(cell, type);
                switch (type) {
                case TIValue::ttBool:
                case TIValue::ttIBool:
                    place = "BVALUES";
                    row.push_back(std::to_string(int(value.asIBool())));
                    break;
                case TIValue::ttInt:
                case TIValue::ttIInt:
                    place = "IVALUES";
                    row.push_back(std::to_string(value.asIInt().lo));
                    row.push_back(std::to_string(value.asIInt().hi));
                    break;
                case TIValue::ttReal:
                case TIValue::ttIReal:
                    place = "RVALUES";
                    row.push_back(realToCell(value.asIReal().lo));
                    row.push_back(realToCell(value.asIReal().hi));
                    break;
                default:
                    row.emplace_back(cell.view());
                }
            }
            all[place].push_back(std::move(row));
        }
    }
    for (const Table& table : allTables()) write(table, all[table.name]);
}

// ---- loading

void DatabaseTables::read(const Table& table, const std::function<void(Database::Row&)>& take) {
    const std::vector<Database::Column> existing = database.describe(table.name);
    if (existing.empty()) return;
    const bool isNumbered = existing.back().name == rowNumber;
    database.select("SELECT * FROM " + quoted(table.name) + (isNumbered ? " ORDER BY " + quoted(rowNumber) : ""), take);
}

TQXRowSets DatabaseTables::load() {
    const int version = readVersion();
    if (version < 0) throw DatabaseError("The database holds no project.");
    if (version < schemaVersion) throw DatabaseError("The project in the database is of a version that is too old.");
    TQXRowSets rows;
    database.select("SELECT \"ID\",\"Value\" FROM \"COMMON\"", [&](Database::Row& row) {
        const TUid id(row[1].c_str());
        switch (std::atoi(row[0].c_str())) {
        case mainJobRow:
            rows.common.mainJob = id;
            break;
        case activeProfileRow:
            rows.common.activeProfile = id;
            break;
        case projectRow:
            rows.common.project = id;
            break;
        default:
            break;
        }
    });
    const auto add = [&](TQXTable table, const Database::Row& cells) {
        const std::vector<TQXColumn>& columns = getTableFormat(table).columns;
        auto row = std::make_unique<TFSTableRow>();
        for (std::size_t i = 0; i < std::min(columns.size(), cells.size()); ++i)
            row->append(
                new dstring(columns[i].kind == ckIdentifier ? cellToIdentifier(cells[i]) : dstring(cells[i].c_str())));
        rows[table].append(row.release());
    };
    for (int table = 0; table < tableCount; ++table)
        if (table != tValues) read(tableFor(TQXTable(table)), [&](Database::Row& row) { add(TQXTable(table), row); });

    // The bounds as the text of an interval, which also reads as a single value.
    const auto readValues = [&](const char* table, const std::function<dstring(const Database::Row&)>& text) {
        read({table, {}, {}}, [&](Database::Row& row) {
            row[leftCell] = std::string(text(row).view());
            row.resize(leftCell + 1);
            add(tValues, row);
        });
    };
    readValues("IVALUES", [](const Database::Row& row) {
        return ii2h({std::atoi(row[leftCell].c_str()), std::atoi(row[rightCell].c_str())});
    });
    readValues("RVALUES", [](const Database::Row& row) {
        return ir2h({cellToReal(row[leftCell]), cellToReal(row[rightCell])});
    });
    readValues("BVALUES", [](const Database::Row& row) { return ib2h(TIBool(std::atoi(row[leftCell].c_str()))); });
    readValues("TVALUES", [](const Database::Row& row) { return dstring(row[leftCell].c_str()); });
    return rows;
}
