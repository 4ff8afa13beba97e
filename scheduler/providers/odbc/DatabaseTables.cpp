/*
 * Stores one project in database tables and reads it back. Saving brings the tables to the current
 * schema, then empties and refills them; nothing here commits, so the caller has to. Loading
 * checks the version, reads the logical tables in the order of their row numbers and puts the
 * values together again from the four tables they are split over. Both directions work from the
 * same table descriptions, whose column order is also the order of the cells in a row.
 */
#include "scheduler/providers/odbc/DatabaseTables.h"

#include "scheduler/base/intervals.h"
#include "scheduler/base/platform.h"
#include "scheduler/base/text.h"

#include <sql.h>
#include <sqlext.h>

#include <algorithm>
#include <charconv>
#include <ctime>
#include <deque>
#include <typeinfo>

namespace {

// Goes into COMMON with each save. Tables of a lower version are dropped and made anew when saving
// and refused when loading, so raise it only when adding columns isn't enough.
constexpr int schemaVersion = 12;
constexpr const char* rowNumber = "RowNumber";
// Of the value tables: the bounds stand in place of the logical table's value.
constexpr int leftCell = tValues.value, rightCell = leftCell + 1;
// An identifier has 36 characters here and 38 with its braces.
constexpr long identifierLength = 36, realTextLength = 32;

// These are the IDs in COMMON and also the places in the array of readCommon, so the numbers are
// part of the stored format.
enum CommonRow { versionRow, mainJobRow, activeProfileRow, projectRow };
// Serves as an index into the result of valueTables(), so both must keep the same order.
enum ValueTable { integerValues, realValues, booleanValues, textValues };

// In quotes a name keeps its case on servers that would otherwise fold it, and isOurs compares the
// exact spelling.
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

// Only VARCHAR takes its size along: an identifier column becomes "ID" VARCHAR(36), while the 10
// of an integer column is left out.
std::string definition(const Database::Column& column) {
    std::string text = quoted(column.name).append(" ").append(typeName(column));
    if (column.type == SQL_VARCHAR) text += '(' + std::to_string(column.size) + ')';
    return text;
}

Database::Column columnFor(const TQXColumn& column) {
    switch (column.kind) {
    case ckIdentifier:
        return {column.name, SQL_VARCHAR, identifierLength};
    case ckInteger:
        return {column.name, SQL_INTEGER, 10};
    default:
        return {column.name, SQL_LONGVARCHAR, 0};
    }
}

// Identifiers stand without their braces; nil is all zeros.
std::string_view identifierToCell(std::string_view id) {
    // Of 38 characters the middle 36 are kept. A text of any other length, an empty one too,
    // becomes nil.
    return id.size() == identifierLength + 2 ? id.substr(1, identifierLength) : "00000000-0000-0000-0000-000000000000";
}

void cellToIdentifier(std::string& cell) {
    // Only a cell of exactly 36 characters gets braces; an empty one, as from NULL, stays as it
    // is.
    if (cell.size() == identifierLength) cell.insert(0, 1, '{') += '}';
}

double cellToReal(const std::string& cell) {
    double value = 0;
    // Unlike strtod, this reads a point as the decimal sign in every locale. A cell that is empty
    // or no number leaves 0.
    std::from_chars(cell.data(), cell.data() + cell.size(), value);
    return value;
}

// What is null or undefined stands with the texts.
ValueTable valueTableFor(const TIValue& value) {
    if (value.isNull() || value.isUndefined()) return textValues;
    switch (value.getType()) {
    case TIValue::ttBool:
    case TIValue::ttIBool:
        return booleanValues;
    case TIValue::ttInt:
    case TIValue::ttIInt:
        return integerValues;
    case TIValue::ttReal:
    case TIValue::ttIReal:
        return realValues;
    default:
        return textValues;
    }
}

// The bounds as the text of an interval, which also reads as a single value.
dstring valueText(ValueTable table, const Database::Row& row) {
    switch (table) {
    case integerValues:
        return ii2h({leadingInt(row[leftCell]), leadingInt(row[rightCell])});
    case realValues:
        return ir2h({cellToReal(row[leftCell]), cellToReal(row[rightCell])});
    case booleanValues:
        return ib2h(TIBool(leadingInt(row[leftCell])));
    default:
        return row[leftCell].c_str();
    }
}

// Databases take UTF-8 only. Texts of old project files may be in a code page.
void toDatabase(std::string& cell) {
    const bool isPlain = std::all_of(cell.begin(), cell.end(), [](unsigned char c) { return c < 0x80; });
    if (!isPlain) cell = toUTF8(cell.c_str()).view();
}

std::size_t characters(const std::string& text) {
    // Counts the bytes that don't continue a UTF-8 character, so "für" has 4 bytes but 3
    // characters. The text must have gone through toDatabase before.
    return std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; });
}

} // namespace

DatabaseTables::Table DatabaseTables::commonTable() {
    return {"COMMON", {{"ID", SQL_INTEGER, 10}, {"Value", SQL_VARCHAR, 64}}, {}};
}

DatabaseTables::Table DatabaseTables::lastSaveTable() {
    return {"LASTSAVE",
            {{"Stamp", SQL_VARCHAR, identifierLength}, {"Person", SQL_LONGVARCHAR, 0}, {"Time", SQL_VARCHAR, 32}},
            {}};
}

DatabaseTables::Table DatabaseTables::tableFor(const TQXTable& table) {
    Table made{table.getName(), {}, {}};
    for (const TQXColumn& column : table.getColumns()) {
        // Objects look for their rows by these.
        const std::string_view name = column.name;
        // At most the first two identifier columns get an index, class identifiers not counted.
        // The place is noted before the column is added, so it is the column's own index.
        if (column.kind == ckIdentifier && made.indexed.size() < 2 && name != "ClassID" && name != "BaseClassID")
            made.indexed.push_back(made.columns.size());
        made.columns.push_back(columnFor(column));
    }
    // In use these two have each other's name.
    if (&table == &tVariables) std::swap(made.columns[tVariables.kind].name, made.columns[tVariables.type].name);
    // Comes last, behind all logical columns, so that the others keep their places: NewRows fills
    // it as the last cell, and load cuts it off by the number of logical columns.
    made.columns.push_back({rowNumber, SQL_INTEGER, 10});
    return made;
}

// Takes the columns of the logical table up to the value, then one or two bounds, then the row
// number. With bounds = 1 only "Left" is added, and the row number stands at rightCell; with 2 it
// stands one further.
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

std::vector<DatabaseTables::Table> DatabaseTables::valueTables() const {
    // The order is that of ValueTable. Where the database rounds reals to 15 digits they are kept
    // as texts, as realText writes them, so that they come back as the same numbers.
    return {valueTable("IVALUES", SQL_INTEGER, 2),
            valueTable("RVALUES", database.roundsReals() ? SQL_VARCHAR : SQL_DOUBLE, 2),
            valueTable("BVALUES", SQL_SMALLINT, 1), valueTable("TVALUES", SQL_LONGVARCHAR, 1)};
}

// ---- the schema

static bool hasColumn(const Database::Table& table, const std::string& name) {
    return std::any_of(table.columns.begin(), table.columns.end(), [&](const auto& each) { return each.name == name; });
}

// Another program may have a table of the same name.
bool DatabaseTables::isOurs(const Database::Table& existing, const Table& table) {
    // The exact name is compared because SQLite may answer a table spelled in another case. A
    // table that doesn't exist has no columns and so isn't ours either.
    return existing.name == table.name && hasColumn(existing, table.columns.front().name);
}

// 0 without a row that tells the version, -1 without a table of ours.
int DatabaseTables::readVersion() {
    const Database::Table existing = database.describe(commonTable().name);
    if (!isOurs(existing, commonTable()) || !hasColumn(existing, "Value")) return -1;
    // Without a version row the text is empty, which atoi turns into 0.
    return std::atoi(readCommon()[versionRow].c_str());
}

// Brings the tables to this schema or throws. With version 12 it makes missing tables and adds
// missing columns; with 1 to 11 it drops our tables and makes them anew; with -1 any existing
// table of one of these names is an error. Version 0 is treated like 12.
void DatabaseTables::prepareSchema() {
    std::vector<Table> tables{commonTable(), lastSaveTable()};
    for (const TQXTable* table : allTables)
        if (table != &tValues) tables.push_back(tableFor(*table));
    for (const Table& table : valueTables()) tables.push_back(table);
    const int version = readVersion();
    // It may have what this one would drop.
    if (version > schemaVersion)
        throw DatabaseError("The project in the database was written by a newer version of Scheduler.");
    const bool isOld = version > 0 && version < schemaVersion;
    std::vector<Database::Table> before;
    // All tables are looked up before the first is changed, so that the decisions below rest on
    // what was found.
    for (const Table& table : tables) before.push_back(database.describe(table.name));
    for (std::size_t i = 0; i < tables.size(); ++i) {
        const Table& table = tables[i];
        const Database::Table& existing = before[i];
        if (existing.columns.empty()) {
            create(table);
        } else if (isOld && existing.name == table.name) {
            database.change("DROP TABLE " + quoted(table.name));
            create(table);
        } else if (version < 0 || !isOurs(existing, table)) {
            throw DatabaseError("The table " + existing.name + " belongs to another program. Choose another database.");
        } else {
            // New columns land at the end of the existing table, behind RowNumber. That does no
            // harm to reading, which asks for columns by name and not by place.
            for (const Database::Column& column : table.columns)
                if (!hasColumn(existing, column.name))
                    database.change("ALTER TABLE " + quoted(table.name) + " ADD COLUMN " + definition(column));
        }
    }
}

void DatabaseTables::create(const Table& table) {
    std::string columns;
    for (const Database::Column& column : table.columns) columns += (columns.empty() ? "" : ", ") + definition(column);
    database.change("CREATE TABLE " + quoted(table.name) + " (" + columns + ')');
    // An index is named after its table and column, as in JOBS_ID, to tell it from those of other
    // tables.
    for (const std::size_t place : table.indexed) {
        const std::string& column = table.columns[place].name;
        database.execute("CREATE INDEX " + quoted(table.name + '_' + column) + " ON " + quoted(table.name) + " (" +
                         quoted(column) + ')');
    }
}

// ---- saving

// The rows that take the place of a table's old ones. Fill the cells of one row, then add it.
class DatabaseTables::NewRows {
public:
    // Making one already empties the table, so a table for which the project has no rows ends up
    // empty too. The limits come from the table as the database describes it, not from our schema,
    // since an existing column may be narrower.
    NewRows(Database& database, const Table& table)
        : cells(table.columns.size()),
          database(database),
          table(table),
          insertion(database, table.name, table.columns) {
        for (const Database::Column& column : database.describe(table.name).columns) {
            const bool isText = column.type == SQL_VARCHAR || column.type == SQL_CHAR || column.type == SQL_WVARCHAR;
            const bool isLimited = isText && column.size > 0 && database.limitsTexts();
            for (std::size_t i = 0; isLimited && i < table.columns.size(); ++i)
                if (table.columns[i].name == column.name) limits.push_back({i, std::size_t(column.size)});
        }
        database.execute("DELETE FROM " + quoted(table.name));
    }

    // Fills only the cells of the given columns. The cells are used again for the next row, so
    // whoever has further ones, like the bounds of a value, must set them each time before add().
    void set(const TQXRow& row, std::span<const TQXColumn> columns) {
        for (std::size_t i = 0; i < columns.size(); ++i) {
            const std::string_view text = row.getText(int(i));
            cells[i] = columns[i].kind == ckIdentifier ? identifierToCell(text) : text;
            toDatabase(cells[i]);
        }
    }
    void add() {
        // Numbers start at 1 and overwrite the last cell, whatever was in it.
        cells.back() = std::to_string(++number);
        // Must come before the row is handed on, as the database refuses a text that is longer
        // than its column.
        widenColumns();
        insertion.add(cells);
    }
    void finish() { insertion.finish(); }

    Database::Row cells;

private:
    struct Limit {
        std::size_t cell, size;
    };

    // A table from before may have narrower ones.
    void widenColumns() {
        // The bytes are compared first because a text never has more characters than bytes; only
        // longer ones are counted. With a limit of 36, a text of 40 bytes with five two-byte
        // letters has 35 characters and fits. A widened column leaves the list, so each is altered
        // once at most.
        std::erase_if(limits, [this](const Limit& limit) {
            const std::string& text = cells[limit.cell];
            if (text.size() <= limit.size || characters(text) <= limit.size) return false;
            widen(limit.cell);
            return true;
        });
    }
    void widen(std::size_t cell) try {
        database.change("ALTER TABLE " + quoted(table.name) + " ALTER COLUMN " + quoted(table.columns[cell].name) +
                        " TYPE TEXT");
    } catch (const DatabaseError& error) {
        // Only a plain DatabaseError is reworded. The derived ones must keep their type, because
        // the caller tries again after one and reports the other as a stop.
        if (typeid(error) != typeid(DatabaseError)) throw; // a rival or the user
        throw DatabaseError("The column " + table.columns[cell].name + " of the table " + table.name +
                            " is too narrow and can't be widened (" + error.what() + ") for the text: " + cells[cell]);
    }

    Database& database;
    // A copy, since callers pass descriptions that are gone after the constructor.
    const Table table;
    std::vector<Limit> limits;
    Database::Insertion insertion;
    int number = 0;
};

// The schema has to be ready first, as the steps after it delete from and insert into these
// tables. If any step throws, the earlier ones are not yet committed.
void DatabaseTables::save(const TQXRowSets& rows) {
    prepareSchema();
    writeCommon(rows.common);
    TUid stamp;
    stamp.generateUnique();
    // The cells follow the columns of lastSaveTable: stamp, person, time.
    replaceRows(lastSaveTable(), {{std::string(identifierToCell(stamp.asString().view())), XPGetUserName().str(),
                                   TQXLastSave::timeText(std::time(nullptr)).str()}});
    writeValues(rows);
    for (const TQXTable* table : allTables) {
        // Its rows have already gone into the four value tables.
        if (table == &tValues) continue;
        NewRows made(database, tableFor(*table));
        for (const TQXRow& row : rows[*table]) {
            made.set(row, table->getColumns());
            made.add();
        }
        made.finish();
    }
}

void DatabaseTables::writeCommon(const TQXCommonData& common) {
    // The first row becomes "0", "12". The identifiers after it go in as asString gives them, not
    // shortened by identifierToCell, and load makes a TUid straight from them.
    std::vector<Database::Row> rows{{std::to_string(versionRow), std::to_string(schemaVersion)}};
    const std::pair<CommonRow, TUid> identifiers[] = {
        {projectRow, common.project}, {mainJobRow, common.mainJob}, {activeProfileRow, common.activeProfile}};
    for (const auto& [row, id] : identifiers) rows.push_back({std::to_string(row), id.asString().str()});
    replaceRows(commonTable(), rows);
}

void DatabaseTables::replaceRows(const Table& table, const std::vector<Database::Row>& rows) {
    database.execute("DELETE FROM " + quoted(table.name));
    Database::Insertion insertion(database, table.name, table.columns);
    for (const Database::Row& row : rows) insertion.add(row);
    // Rows may still wait to be put in; without this they would be lost.
    insertion.finish();
}

void DatabaseTables::writeValues(const TQXRowSets& rows) {
    // All four are open at once because values of different types come mixed. A deque, since
    // NewRows can't be moved, which a growing vector would need.
    std::deque<NewRows> tables;
    for (const Table& table : valueTables()) tables.emplace_back(database, table);
    const std::span columns = tValues.getColumns().first(leftCell);
    // Runs beside the rows: the type at a place belongs to the value row at the same place, so it
    // must step once per row.
    auto type = rows.valueTypes.begin();
    for (const TQXRow& row : rows[tValues]) {
        const dstring text = row.getString(leftCell);
        // The value is read only to find its table and bounds. Each table numbers its own rows: an
        // integer, a text and an integer get 1 and 2 in IVALUES and 1 in TVALUES, and load gives
        // back both integers before the text.
        TIValue value(*type);
        value.asHexString(text, *type++);
        NewRows& made = tables[valueTableFor(value)];
        made.set(row, columns);
        switch (valueTableFor(value)) {
        case integerValues:
            made.cells[leftCell] = std::to_string(value.asIInt().lo);
            made.cells[rightCell] = std::to_string(value.asIInt().hi);
            break;
        case realValues:
            made.cells[leftCell] = realText(value.asIReal().lo);
            made.cells[rightCell] = realText(value.asIReal().hi);
            break;
        case booleanValues:
            made.cells[leftCell] = std::to_string(int(value.asIBool()));
            break;
        case textValues:
            // The text goes in as the row has it, not as the value would write it; this also holds
            // for null and undefined ones.
            made.cells[leftCell] = text.view();
            toDatabase(made.cells[leftCell]);
        }
        made.add();
    }
    for (NewRows& made : tables) made.finish();
}

// ---- loading

// A column that an older table lacks reads as empty.
void DatabaseTables::read(const Table& table, const std::function<void(Database::Row&)>& take) {
    // Without a table of ours nothing is taken and nothing thrown, so callers that need the rows
    // must check for themselves.
    const Database::Table existing = database.describe(table.name);
    if (!isOurs(existing, table)) return;
    std::string query;
    // NULL holds the place of a column that isn't there, so take can rely on the cell order of
    // table.columns.
    for (const Database::Column& column : table.columns)
        query += (query.empty() ? "SELECT " : ",") + (hasColumn(existing, column.name) ? quoted(column.name) : "NULL");
    query += " FROM " + quoted(table.name);
    if (hasColumn(existing, rowNumber)) query += " ORDER BY " + quoted(rowNumber);
    database.select(query, take);
}

std::array<std::string, DatabaseTables::commonRows> DatabaseTables::readCommon() {
    std::array<std::string, commonRows> values;
    read(commonTable(), [&](Database::Row& row) {
        const std::size_t number = std::size_t(leadingInt(row[0]));
        // A negative number becomes a huge one by the conversion, so this drops it as well as 4
        // and above. Rows that aren't there leave empty texts.
        if (number < values.size()) values[number] = row[1];
    });
    return values;
}

// Older databases have no stamp of the save; that of the project tells it from others.
TQXLastSave DatabaseTables::readLastSave() {
    TQXLastSave last;
    // Save asks for this before the tables are prepared, so there may be no tables yet or old
    // ones; the result is then empty.
    if (readVersion() < schemaVersion) return last;
    const auto common = readCommon();
    read(lastSaveTable(), [&](Database::Row& row) { last = {row[0].c_str(), {}, row[1].c_str(), row[2].c_str()}; });
    last.stamp += common[projectRow].c_str();
    if (!isOurs(database.describe(tJobs.getName()), tableFor(tJobs))) return last;
    // COMMON has the identifier as asString wrote it, the ID column without braces, so it must be
    // converted to match.
    const std::string mainJob(identifierToCell(TUid(common[mainJobRow]).asString().view()));
    database.select("SELECT \"Name\" FROM \"JOBS\" WHERE \"ID\" = '" + mainJob + "'",
                    [&](Database::Row& row) { last.name = row[0].c_str(); });
    return last;
}

void DatabaseTables::load(TQXRowSets& rows) {
    const int version = readVersion();
    if (version < 0) throw DatabaseError("The database holds no project.");
    // Also ends with version 0. A higher version is let through: only the columns known here are
    // asked for.
    if (version < schemaVersion) throw DatabaseError("The project in the database is of a version that is too old.");
    const auto common = readCommon();
    rows.common.project = TUid(common[projectRow]);
    rows.common.mainJob = TUid(common[mainJobRow]);
    rows.common.activeProfile = TUid(common[activeProfileRow]);
    const auto add = [&](const TQXTable& table, Database::Row& cells) {
        const std::span<const TQXColumn> columns = table.getColumns();
        // Cuts off the row number: with 5 logical columns, 6 cells come in and 5 stay. Fewer cells
        // than columns are left as they are.
        cells.resize(std::min(columns.size(), cells.size()));
        for (std::size_t i = 0; i < cells.size(); ++i)
            if (columns[i].kind == ckIdentifier) cellToIdentifier(cells[i]);
        rows[table].append(cells);
    };
    for (const TQXTable* table : allTables)
        if (table != &tValues) read(tableFor(*table), [&](Database::Row& row) { add(*table, row); });
    // Can be tested only now, when the jobs are read. Tables that weren't there have been skipped
    // silently until here.
    if (rows.common.mainJob.isEmpty() || !rows.hasMainJob())
        throw DatabaseError("A part of the project is missing there.");

    const std::vector<Table> tables = valueTables();
    for (const ValueTable table : {integerValues, realValues, booleanValues, textValues})
        read(tables[table], [&](Database::Row& row) {
            // Two bounds bring leftCell + 3 cells, one bound leftCell + 2. The row number goes or
            // is ignored, both bounds become one text at leftCell, and the rest is cut so that the
            // row looks like one of the logical table.
            row.resize(rightCell + 1);
            row[leftCell] = valueText(table, row).view();
            row.resize(leftCell + 1);
            add(tValues, row);
        });
    database.checkNotCutOff();
}
