/*
 * Loads and saves a project through a database and offers this as a provider. Both ways run their
 * work in withDatabase, which opens a new connection for each try. The guard remembers the last
 * save seen at a place; saving compares it with what is there now and asks the user before it
 * replaces a save it doesn't know.
 */
#include "scheduler/providers/odbc/TQXODBCProject.h"

#include "scheduler/base/TError.h"
#include "scheduler/model/tables/TQXTableReader.h"
#include "scheduler/model/tables/TQXTableWriter.h"
#include "scheduler/providers/common/TQXStoreProvider.h"
#include "scheduler/providers/odbc/DataSource.h"
#include "scheduler/providers/odbc/DatabaseTables.h"

#include <chrono>
#include <new>
#include <optional>

namespace {

enum DatabaseMessage { cannotLoad = 10000, cannotSave = 10001, stopped = 10002 };

// So long others may keep the database, unless the data source says otherwise.
constexpr std::chrono::seconds longestWait{5};

// Does the work anew while another program writes.
template <class Work>
void withDatabase(const dstring& place, Database::Use use, TQXAbortProc* user, Work work) {
    const auto end = std::chrono::steady_clock::now() + longestWait;
    while (true) {
        try {
            Database database(place.str(), use, user);
            work(database);
            return;
        } catch (const DatabaseTaken&) {
            // With a Timeout the connection itself has already waited that long, so the first
            // clash is final. Otherwise tries go on until 5 seconds have passed; one that began
            // before may end later.
            if (DataSource(place.str()).hasTimeout() || std::chrono::steady_clock::now() > end) throw;
        }
    }
}

// Returns false in every case, so that callers can return its result directly.
bool fail(DatabaseMessage message, const char* action, const DatabaseError& error) {
    if (dynamic_cast<const StoppedByUser*>(&error))
        setLastError("QXODBC", stopped, errMessage, btnOk, action);
    else
        setLastError("QXODBC", message, errError, btnOk, action, error.what());
    return false;
}

// Names a data source.
class DataSourceParam : public TQXParam {
public:
    DataSourceParam() {
        descr = "Name of a data source, /home/me/plans.db, or Driver=...;Database=...";
        required = true;
    }
    bool checkValue(const dstring& text) const override {
        // An empty text passes here.
        if (text.isEmpty()) return true;
        try {
            const DataSource source(text.str());
            return true;
        } catch (const DatabaseError& error) {
            setLastError(error.what());
            return false;
        }
    }
    bool setValue(const dstring& text) override {
        if (!TQXParam::setValue(text)) return false;
        // Replaces what the base class has stored by the text that DataSource makes of it.
        if (!text.isEmpty()) value = DataSource(text.str()).getText().c_str();
        return true;
    }
    TQXParam* clone() const override { return new DataSourceParam(*this); }
};

class TQXODBCProvider : public TQXStoreProvider<TQXODBCProject> {
public:
    TQXODBCProvider()
        : TQXStoreProvider(databaseProvider, "Database Provider", "Provider which can store data in a database",
                           prtDatabase) {
        addParam(new DataSourceParam, "DataSourceName", patText, "");
    }
};

} // namespace

bool TQXODBCProject::load(const IQXParams& params) {
    const dstring place = placeOf(params);
    std::optional<TQXRowSets> rows;
    TQXLastSave there;
    try {
        withDatabase(place, Database::Use::Read, getSession().getAbortProc(), [&](Database& database) {
            DatabaseTables tables(database);
            // Drops the rows that a failed try may have left.
            rows.emplace();
            tables.load(*rows);
            there = tables.readLastSave();
        });
    } catch (const DatabaseError& error) {
        return fail(cannotLoad, "Loading project", error);
    }
    // The project is emptied only now, so a failed load leaves it as it was.
    init();
    TQXTableReader::read(*rows, *this);
    guard.startWith(place, there);
    return true;
}

bool TQXODBCProject::save(const IQXParams& params) {
    const dstring place = placeOf(params);
    TQXRowSets rows;
    TQXTableWriter::write(*this, rows);
    TQXLastSave there;
    do {
        try {
            bool isSaved = false;
            withDatabase(place, Database::Use::Write, getSession().getAbortProc(), [&](Database& database) {
                DatabaseTables tables(database);
                there = tables.readLastSave();
                // Leaves without a commit; isSaved stays false and the user is asked below, after
                // the connection is closed.
                if (!guard.isKnown(place, there)) return;
                tables.save(rows);
                // Read again to learn the new stamp, but remembered only after the commit has
                // succeeded.
                there = tables.readLastSave();
                database.commit();
                isSaved = true;
            });
            if (isSaved) {
                guard.remember(place, there);
                return true;
            }
        } catch (const DatabaseError& error) {
            return fail(cannotSave, "Saving project", error);
        }
    } while (guard.ask(place, there)); // others use the database while the user thinks
    return false;
}

extern "C" int getSpecVersion() { return 2; }
extern "C" TExtension* getExtension(const TExtensionData*) { return new (std::nothrow) TQXODBCProvider; }
