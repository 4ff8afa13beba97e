#include "scheduler/providers/odbc/Database.h"

#include "scheduler/providers/odbc/DataSource.h"

#include <sql.h>
#include <sqlext.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>
#include <filesystem>
#include <future>
#include <thread>

static constexpr std::size_t rowsAtOnce = 50;

static constexpr std::chrono::seconds longestConnecting{6};
static constexpr std::chrono::milliseconds untilNextQuestion{50}; // to the user

// So long a statement waits for other programs that write, unless the data source says otherwise.
static constexpr std::string_view timeoutKey = "Timeout=";
static constexpr int longestWait = 500; // milliseconds
static constexpr int attempts = 2;      // SQLite's driver waits again before it gives up

// SQLite makes a database that isn't there, unless told not to. Other drivers pass the word over.
static constexpr std::string_view noNewFile = "NoCreat=1;";

// Its driver has functions that read and write any file. A view or trigger in a stranger's database can't call them.
static constexpr const char* trustNoSchema = "PRAGMA trusted_schema = OFF";

// 64 MiB hold most projects whole: SQLite then writes each page once, when the save commits.
static constexpr const char* pageCache = "PRAGMA cache_size = -65536";

static SQLCHAR* textOf(const std::string& text) { return reinterpret_cast<SQLCHAR*>(const_cast<char*>(text.c_str())); }

// Whether the driver gave up because of another program: SQLite tells it in words, servers by a state.
static bool isRival(std::string_view state, std::string_view text) {
    constexpr std::string_view lockWaitOver = "55P03", deadlock = "40P01", changedMeanwhile = "40001";
    return state == lockWaitOver || state == deadlock || state == changedMeanwhile ||
           text.find("database is locked") != text.npos;
}

// What drivers say of files and names, in words for those who keep plans there.
static std::string_view plainWords(std::string_view told) {
    static constexpr std::string_view isMissing = "There is no such database file, or it may not be read.",
                                      isDamaged = "The database file is damaged. Take a copy of it that is whole.";
    static constexpr std::pair<std::string_view, std::string_view> known[] = {
        {"[SQLite]connect failed", isMissing},
        {"[SQLite]unable to open database file", isMissing},
        {"[SQLite]attempt to write a readonly database", "The database file or its folder may not be written."},
        {"[SQLite]database or disk is full", "There is no room left for the database file."},
        {"[SQLite]file is not a database", "The file is no database."},
        {"[SQLite]database disk image is malformed", isDamaged},
        {"[SQLite]malformed database schema", isDamaged},
        {"[unixODBC][Driver Manager]Data source name not found",
         "No data source of that name is set up on this machine. A database file is named by its whole path."}};
    for (const auto& [theirs, plain] : known)
        if (told.starts_with(theirs)) return plain;
    return told;
}

// Drivers have many words for a server that has gone.
static bool isLost(SQLHANDLE connection) {
    SQLUINTEGER isDead = SQL_CD_FALSE;
    return SQL_SUCCEEDED(SQLGetConnectAttr(connection, SQL_ATTR_CONNECTION_DEAD, &isDead, 0, nullptr)) &&
           isDead == SQL_CD_TRUE;
}

// Throws what the driver says of the last call.
[[noreturn]] static void fail(SQLSMALLINT kind, SQLHANDLE handle, SQLHANDLE connection) {
    std::string all;
    SQLCHAR state[6], text[1024];
    SQLINTEGER code = 0;
    SQLSMALLINT length = 0;
    for (SQLSMALLINT record = 1;
         SQL_SUCCEEDED(SQLGetDiagRec(kind, handle, record, state, &code, text, sizeof text, &length)); ++record) {
        const std::string_view told = reinterpret_cast<const char*>(text);
        if (isRival(reinterpret_cast<const char*>(state), told)) throw DatabaseTaken();
        if (!all.empty()) all += ' ';
        all += plainWords(told);
    }
    std::erase(all, '\t'); // before the hints of servers
    if (isLost(connection)) throw DatabaseError("The connection to the database was lost. Try again.");
    throw DatabaseError(all.empty() ? "The database doesn't answer." : all);
}

static void check(SQLRETURN answer, SQLHANDLE connection) {
    if (!SQL_SUCCEEDED(answer)) fail(SQL_HANDLE_DBC, connection, connection);
}

// Without the locale, which may know another small i.
bool isSameName(std::string_view a, std::string_view b) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [&](char x, char y) { return lower(x) == lower(y); });
}

std::string realText(double value) {
    std::array<char, 32> text;
    return {text.data(), std::to_chars(text.data(), text.data() + text.size(), value).ptr};
}

class Database::Statement {
public:
    explicit Statement(SQLHANDLE connection) : connection(connection) {
        ::check(SQLAllocHandle(SQL_HANDLE_STMT, connection, &handle), connection);
    }
    ~Statement() { SQLFreeHandle(SQL_HANDLE_STMT, handle); }
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;

    // A statement that finds no row to work on is no failure.
    void done(SQLRETURN answer) const {
        if (answer != SQL_NO_DATA) check(answer);
    }
    bool next() const {
        const SQLRETURN answer = SQLFetch(handle);
        if (answer == SQL_NO_DATA) return false;
        check(answer);
        return true;
    }
    std::vector<SQLSMALLINT> columnTypes() const {
        SQLSMALLINT count = 0;
        SQLNumResultCols(handle, &count);
        std::vector<SQLSMALLINT> types(count);
        for (SQLUSMALLINT i = 0; i < count; ++i)
            done(SQLDescribeCol(handle, i + 1, nullptr, 0, nullptr, &types[i], nullptr, nullptr, nullptr));
        return types;
    }
    // Drivers write a real as the locale has it, and some cut it.
    void readReal(SQLUSMALLINT column, std::string& cell) const {
        double value = 0;
        SQLLEN length = 0;
        done(SQLGetData(handle, column, SQL_C_DOUBLE, &value, sizeof value, &length));
        cell = length == SQL_NULL_DATA ? std::string() : realText(value);
    }
    // Long texts come in pieces.
    void read(SQLUSMALLINT column, std::string& cell) const {
        std::array<char, 4096> piece;
        cell.clear();
        while (true) {
            SQLLEN length = 0;
            const SQLRETURN answer = SQLGetData(handle, column, SQL_C_CHAR, piece.data(), piece.size(), &length);
            if (answer == SQL_NO_DATA || length == SQL_NULL_DATA) return;
            check(answer);
            const bool isWhole = length != SQL_NO_TOTAL && length < SQLLEN(piece.size());
            cell.append(piece.data(), isWhole ? std::size_t(length) : piece.size() - 1);
            if (isWhole) return;
        }
    }

    SQLHANDLE handle = nullptr;

private:
    void check(SQLRETURN answer) const {
        if (!SQL_SUCCEEDED(answer)) fail(SQL_HANDLE_STMT, handle, connection);
    }

    const SQLHANDLE connection;
};

// The driver manager's handles.
class Database::Link {
public:
    Link() {
        SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &environment);
        SQLSetEnvAttr(environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
        SQLAllocHandle(SQL_HANDLE_DBC, environment, &connection);
        SQLSetConnectAttr(connection, SQL_ATTR_LOGIN_TIMEOUT, SQLPOINTER(longestConnecting.count()), 0);
    }
    ~Link() {
        SQLEndTran(SQL_HANDLE_DBC, connection, SQL_ROLLBACK);
        SQLDisconnect(connection);
        SQLFreeHandle(SQL_HANDLE_DBC, connection);
        SQLFreeHandle(SQL_HANDLE_ENV, environment);
    }
    Link(const Link&) = delete;
    Link& operator=(const Link&) = delete;

    void connect(const std::string& text) const {
        SQLCHAR completed[2048];
        SQLSMALLINT length = 0;
        check(SQLDriverConnect(connection, nullptr, textOf(text), SQL_NTS, completed, sizeof completed, &length,
                               SQL_DRIVER_NOPROMPT),
              connection);
    }

    SQLHANDLE environment = nullptr, connection = nullptr;
};

// A driver's own time limit ends when the host has let us in: one that then says nothing would hold us for ever. So it
// connects on a thread of its own, which is left to itself with its handles when the time is over.
static void connectInTime(std::shared_ptr<Database::Link> link, const std::string& text, TQXAbortProc* user) {
    std::packaged_task<void()> connecting([link = std::move(link), text]() mutable {
        const std::shared_ptr<Database::Link> own = std::move(link); // given back before the result is there
        own->connect(text);
    });
    std::future<void> result = connecting.get_future();
    std::thread(std::move(connecting)).detach();
    const auto end = std::chrono::steady_clock::now() + longestConnecting;
    while (result.wait_for(untilNextQuestion) == std::future_status::timeout) {
        if (user && user->isAbortRequested()) throw StoppedByUser();
        if (std::chrono::steady_clock::now() > end) throw DatabaseError("The database doesn't answer.");
    }
    result.get();
}

static std::string connectionText(const std::string& place, Database::Use use) {
    std::string text = DataSource(place).connectionText();
    if (text.find(timeoutKey) == text.npos) text.append(timeoutKey) += std::to_string(longestWait / attempts) + ';';
    if (use == Database::Use::Read) text += noNewFile;
    return text;
}

Database::Database(const std::string& place, Use use, TQXAbortProc* user) : user(user) {
    const std::string text = connectionText(place, use);
    connect(text);
    SQLCHAR name[64] = "";
    SQLSMALLINT length = 0;
    SQLGetInfo(connection, SQL_DBMS_NAME, name, sizeof name, &length);
    const std::string_view product = reinterpret_cast<const char*>(name);
    const bool isPostgreSQL = product == "PostgreSQL";
    isSQLite = product.starts_with("SQLite");
    if (isSQLite && use == Use::Read) readElsewhereIfNeeded(text);
    if (isSQLite) {
        execute(trustNoSchema);
        execute(pageCache);
        // Its driver leaves some statements out of the transaction that it begins by itself. A writer takes the
        // database at once, so that rivals wait for each other.
        execute(use == Use::Write ? "BEGIN IMMEDIATE" : "BEGIN");
        return;
    }
    SQLSetConnectAttr(connection, SQL_ATTR_TXN_ISOLATION, SQLPOINTER(SQL_TXN_SERIALIZABLE), 0);
    SQLSetConnectAttr(connection, SQL_ATTR_AUTOCOMMIT, SQLPOINTER(SQL_AUTOCOMMIT_OFF), 0);
    if (!isPostgreSQL) return;
    const int wait = attempts * std::atoi(text.c_str() + text.find(timeoutKey) + timeoutKey.size());
    execute("SET lock_timeout = " + std::to_string(wait));
    select("SELECT current_schema()", [this](Row& row) { schema = row[0]; });
}

Database::~Database() = default;

void Database::connect(const std::string& text) {
    link = std::make_shared<Link>();
    connection = link->connection;
    connectInTime(link, text, user);
}

// Of two databases in a connection text the first one counts.
void Database::readElsewhereIfNeeded(const std::string& text) {
    select("PRAGMA database_list", [this](Row& row) {
        if (row[1] == "main") copy = ReadableCopy::ifNeeded(row[2]);
    });
    if (copy) connect("Database=" + copy->getPath().string() + ';' + text);
}

void Database::checkStop() const {
    if (user && user->isAbortRequested()) throw StoppedByUser();
}

void Database::commit() {
    checkStop();
    if (isSQLite)
        execute("COMMIT");
    else
        check(SQLEndTran(SQL_HANDLE_DBC, connection, SQL_COMMIT), connection);
}

void Database::checkNotCutOff() {
    if (!isSQLite) return;
    select("SELECT \"file\", \"page_size\" FROM pragma_database_list, pragma_page_size", [](Row& row) {
        std::error_code unknown;
        const std::uintmax_t size = std::filesystem::file_size(row[0], unknown);
        if (!unknown && size % std::stoul(row[1]) != 0) throw DatabaseError("The database file was cut off.");
    });
}

// Asks for all at once: a server far away answers each question slowly.
void Database::listTables() {
    enum { schemaColumn = 2, tableColumn = 3, nameColumn = 4, typeColumn = 5, sizeColumn = 7 };
    const Statement statement(connection);
    SQLCHAR* own = schema.empty() ? nullptr : textOf(schema);
    statement.done(SQLColumns(statement.handle, nullptr, 0, own, SQL_NTS, nullptr, 0, nullptr, 0));
    tables.emplace();
    std::string place, table, name, type, size;
    while (statement.next()) {
        statement.read(schemaColumn, place);
        if (!schema.empty() && place != schema) continue; // what was asked for is a pattern
        statement.read(tableColumn, table);
        statement.read(nameColumn, name);
        statement.read(typeColumn, type);
        statement.read(sizeColumn, size);
        if (tables->empty() || tables->back().name != table) tables->push_back({table, {}});
        tables->back().columns.push_back({name, std::atoi(type.c_str()), std::atol(size.c_str())});
    }
    // A view is no table of ours, and a stranger's may never end.
    if (isSQLite)
        select("SELECT \"name\" FROM \"sqlite_master\" WHERE \"type\" = 'view'",
               [this](Row& row) { std::erase_if(*tables, [&](const Table& each) { return each.name == row[0]; }); });
}

Database::Table Database::describe(const std::string& name) {
    if (!tables) listTables();
    const auto found = std::find_if(tables->begin(), tables->end(), [&](const Table& each) {
        return isSQLite ? isSameName(each.name, name) : each.name == name;
    });
    return found == tables->end() ? Table() : *found;
}

void Database::change(const std::string& statement) {
    execute(statement);
    tables.reset();
}

static bool isReal(int type) { return type == SQL_DOUBLE || type == SQL_FLOAT || type == SQL_REAL; }
static bool isNumber(int type) { return type == SQL_INTEGER || type == SQL_SMALLINT || isReal(type); }

void Database::execute(const std::string& text) {
    checkStop();
    const Statement statement(connection);
    statement.done(SQLExecDirect(statement.handle, textOf(text), SQL_NTS));
}

void Database::select(const std::string& query, const std::function<void(Row&)>& take) {
    checkStop();
    const Statement statement(connection);
    statement.done(SQLExecDirect(statement.handle, textOf(query), SQL_NTS));
    const std::vector<SQLSMALLINT> types = statement.columnTypes();
    Row row;
    while (statement.next()) {
        row.resize(types.size()); // the taker may have kept or cut it
        for (std::size_t i = 0; i < types.size(); ++i)
            if (isReal(types[i]))
                statement.readReal(SQLUSMALLINT(i + 1), row[i]);
            else
                statement.read(SQLUSMALLINT(i + 1), row[i]);
        take(row);
    }
}

Database::Insertion::Insertion(const Database& database, const std::string& table, const std::vector<Column>& columns)
    : database(database),
      columns(columns),
      statement(std::make_unique<Statement>(database.connection)),
      rows(rowsAtOnce, Row(columns.size())),
      lengths(rowsAtOnce * columns.size()) {
    // SQLite's driver prepares a statement anew for each run, unless it begins with "WITH".
    if (database.isSQLite) start = "WITH \"kept\" AS (SELECT 1) ";
    start += "INSERT INTO \"" + table + '"';
    for (const Column& column : columns) {
        start += (marks.empty() ? " (\"" : ",\"") + column.name + '"';
        marks += marks.empty() ? "(?" : ",?";
    }
    start += ") VALUES ";
    marks += ')';
}

Database::Insertion::~Insertion() = default;

void Database::Insertion::add(const Row& row) {
    rows[count++] = row;
    if (count == rowsAtOnce) run();
}

void Database::Insertion::finish() {
    if (count > 0) run();
}

// Full portions share one prepared statement; the rest gets one of its own.
void Database::Insertion::run() {
    database.checkStop();
    if (prepared != count) {
        std::string text = start + marks;
        for (std::size_t i = 1; i < count; ++i) text += ',' + marks;
        statement->done(SQLPrepare(statement->handle, textOf(text), SQL_NTS));
        prepared = count;
    }
    for (std::size_t i = 0; i < count * columns.size(); ++i) {
        std::string& cell = rows[i / columns.size()][i % columns.size()];
        const int type = columns[i % columns.size()].type;
        lengths[i] = cell.empty() && isNumber(type) ? SQLLEN(SQL_NULL_DATA) : SQLLEN(cell.size());
        statement->done(SQLBindParameter(statement->handle, SQLUSMALLINT(i + 1), SQL_PARAM_INPUT, SQL_C_CHAR,
                                         SQLSMALLINT(type), std::max<SQLULEN>(1, cell.size()), 0, cell.data(),
                                         SQLLEN(cell.size()), &lengths[i]));
    }
    statement->done(SQLExecute(statement->handle));
    count = 0;
}
