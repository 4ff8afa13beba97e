/*
 * Takes the text of a data source apart, refuses what it doesn't know, and builds the text for the
 * driver manager from the accepted parts alone. The constructor collects the parts through add
 * before checkPlace and makeAbsolute look at them. Whether the driver is installed is asked only
 * in connectionText, so a text that names a missing one can still be held.
 */
#include "scheduler/providers/odbc/DataSource.h"

#include "scheduler/base/text.h"
#include "scheduler/providers/odbc/Database.h"

#include <sql.h>
#include <sqlext.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <string_view>

namespace {

constexpr std::size_t longestText = 1000;

enum class Use { Always, WithDriverOnly };

struct Key {
    std::string_view name;
    Use use;
};

// Beside the name of a data source stands nothing that leads to another host: the password that its owner stored for
// it would go there.
constexpr std::array keys{Key{"DRIVER", Use::WithDriverOnly},
                          Key{"DSN", Use::Always},
                          Key{"Database", Use::Always},
                          Key{"Server", Use::WithDriverOnly},
                          Key{"Servername", Use::WithDriverOnly},
                          Key{"Port", Use::WithDriverOnly},
                          Key{"UID", Use::Always},
                          Key{"Username", Use::Always},
                          Key{"SSLmode", Use::WithDriverOnly},
                          Key{"Timeout", Use::Always}};

// Part of a word is enough, so "PWD" and "SSLPassword" both count.
bool isPassword(std::string_view key) {
    std::string word(key);
    lower(word.data(), int(word.size()));
    return word.find("pwd") != word.npos || word.find("pass") != word.npos;
}

std::string inQuotes(std::string_view text) { return '"' + std::string(text) + '"'; }

// The driver manager would load any library whose path stands in place of a driver's name.
std::string installedDriver(const std::string& wanted) {
    SQLHANDLE environment = nullptr;
    SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &environment);
    // SQLDrivers refuses an environment whose version isn't set yet.
    SQLSetEnvAttr(environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
    std::string found, installed;
    SQLCHAR name[256], attributes[1024];
    SQLSMALLINT length = 0;
    for (SQLUSMALLINT place = SQL_FETCH_FIRST; SQL_SUCCEEDED(
             SQLDrivers(environment, place, name, sizeof name, &length, attributes, sizeof attributes, &length));
         place = SQL_FETCH_NEXT) {
        const std::string driver = reinterpret_cast<const char*>(name);
        // The driver manager's own spelling is kept: "sqlite3" finds "SQLite3".
        if (isSameName(driver, wanted)) found = driver;
        installed += (installed.empty() ? "" : ", ") + driver;
    }
    SQLFreeHandle(SQL_HANDLE_ENV, environment);
    if (!found.empty()) return found;
    throw DatabaseError("No driver " + inQuotes(wanted) + " is installed here. " +
                        (installed.empty() ? "There is none at all." : "There are: " + installed + "."));
}

} // namespace

DataSource::DataSource(const std::string& given) : text(given) {
    const std::string_view place = trimmed(text);
    if (place.empty()) throw DatabaseError("No data source is given.");
    if (text.size() > longestText) throw DatabaseError("The data source's text is too long.");
    if (place.starts_with('/') || place.starts_with("./")) {
        // The new text is whole before it replaces the old one, into which place points. From here
        // on place is stale.
        text = "Driver=SQLite3;Database=" + std::string(place);
    } else if (place.find('=') == place.npos) {
        // A bare name has no driver and no path, so the steps at the end have nothing to do, and
        // the text stays as typed.
        add("DSN", text);
        return;
    }
    for (std::size_t start = 0; start < text.size();) {
        // For "DSN=plans;UID=me" the ends are 9 and 16: after the last semicolon the size stands
        // in for npos, and start becomes 17, which ends the loop.
        const std::size_t end = std::min(text.find(';', start), text.size());
        const std::string_view part = trimmed(std::string_view(text).substr(start, end - start));
        start = end + 1;
        if (part.empty()) continue;
        const std::size_t sign = part.find('=');
        if (sign == part.npos) throw DatabaseError(inQuotes(part) + " in the data source has no value.");
        add(trimmed(part.substr(0, sign)), part.substr(sign + 1));
    }
    checkPlace();
    makeAbsolute();
}

void DataSource::add(std::string_view key, std::string_view value) {
    if (isPassword(key))
        throw DatabaseError("Leave the password out here. It belongs into your own settings of the data source.");
    const auto known =
        std::find_if(keys.begin(), keys.end(), [&](const Key& each) { return isSameName(each.name, key); });
    if (known == keys.end()) {
        std::string names;
        for (const Key& each : keys) (names += names.empty() ? "" : ", ") += each.name;
        throw DatabaseError(inQuotes(key) + " isn't allowed in a data source. It may have: " + names + ".");
    }
    // Compared in the table's spelling, so "dsn=a;DSN=b" is refused as well.
    if (find(known->name)) throw DatabaseError(inQuotes(known->name) + " stands twice in the data source.");

    value = trimmed(value);
    // One pair of braces goes: "{SQLite3}" becomes "SQLite3", while "{{a}}" keeps a pair that is
    // refused below.
    if (value.size() >= 2 && value.front() == '{' && value.back() == '}') value = value.substr(1, value.size() - 2);
    // connectionText doesn't quote values, so a semicolon in one would begin another key; a bare
    // name, which isn't split, can bring one here. Unsigned, since UTF-8 bytes from 128 on may be
    // negative as char and so below a blank.
    const auto isForbidden = [](unsigned char c) { return c < ' ' || c == 127 || c == ';' || c == '{' || c == '}'; };
    if (value.empty() || std::any_of(value.begin(), value.end(), isForbidden))
        throw DatabaseError("The data source's " + std::string(known->name) + " can't be " + inQuotes(value) + ".");
    parts.push_back({std::string(known->name), std::string(value)});
}

// The key must have the table's spelling. The pointer holds until parts grows; null means that the
// key wasn't given.
const std::string* DataSource::find(std::string_view key) const {
    const auto part = std::find_if(parts.begin(), parts.end(), [&](const Part& each) { return each.key == key; });
    return part == parts.end() ? nullptr : &part->value;
}

void DataSource::checkPlace() const {
    const bool isNamed = find("DSN");
    // Equal means both or neither.
    if (isNamed == bool(find("DRIVER")))
        throw DatabaseError("Give either the name of a data source or Driver=...;Database=...");
    for (const Key& key : keys)
        if (isNamed && key.use == Use::WithDriverOnly && find(key.name))
            throw DatabaseError(inQuotes(key.name) + " can't be set beside the name of a data source.");

    // A database in a file: a pipe or a device would block whoever opens it.
    const std::string* database = find("Database");
    // With it, a name that is no file, such as a server's database, passes instead of throwing.
    std::error_code unknown;
    if (database && (database->starts_with("file:") || std::filesystem::is_other(*database, unknown)))
        throw DatabaseError(inQuotes(*database) + " is no database file.");
}

// To other drivers the database is a name.
void DataSource::makeAbsolute() {
    const std::string* driver = find("DRIVER");
    if (!driver || !isSameName(driver->substr(0, 6), "SQLite")) return;
    const auto database =
        std::find_if(parts.begin(), parts.end(), [](const Part& each) { return each.key == "Database"; });
    if (database == parts.end() || std::filesystem::path(database->value).is_absolute()) return;
    database->value = std::filesystem::absolute(database->value).lexically_normal();
    // getText has to give the absolute path, so the text is made anew from parts, in the table's
    // spelling and without braces around values.
    text.clear();
    for (const Part& part : parts) text += (text.empty() ? "" : ";") + part.key + '=' + part.value;
}

// Each part ends in a semicolon, so Database can append keys of its own. It looks for "Timeout="
// in just this spelling, which holds even if the user typed "timeout=5".
std::string DataSource::connectionText() const {
    std::string made;
    for (const Part& part : parts)
        made += part.key + '=' + (part.key == "DRIVER" ? installedDriver(part.value) : part.value) + ';';
    return made;
}
