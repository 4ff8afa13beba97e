#include "scheduler/providers/odbc/TQXODBCProject.h"

#include "scheduler/base/TError.h"
#include "scheduler/model/tables/TQXTableReader.h"
#include "scheduler/model/tables/TQXTableWriter.h"
#include "scheduler/providers/common/TQXStoreProvider.h"
#include "scheduler/providers/odbc/DataSource.h"
#include "scheduler/providers/odbc/DatabaseTables.h"

#include <new>

namespace {

enum DatabaseMessage { cannotLoad = 10000, cannotSave = 10001 };

bool fail(DatabaseMessage message, const char* action, const DatabaseError& error) {
    setLastError("QXODBC", message, errError, btnOk, action, error.what());
    return false;
}

// Names a data source.
class DataSourceParam : public TQXParam {
public:
    DataSourceParam() {
        descr = "Name of a data source, or Driver=SQLite3;Database=/home/me/plans.db";
        required = true;
    }
    bool checkValue(const dstring& text) const override {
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
    TQXRowSets rows;
    TQXLastSave there;
    try {
        Database database(place.str(), Database::Use::Read);
        DatabaseTables tables(database);
        tables.load(rows);
        there = tables.readLastSave();
    } catch (const DatabaseError& error) {
        return fail(cannotLoad, "Loading project", error);
    }
    init();
    TQXTableReader::read(rows, *this);
    guard.remember(place, there);
    return true;
}

bool TQXODBCProject::save(const IQXParams& params) {
    const dstring place = placeOf(params);
    TQXRowSets rows;
    TQXTableWriter::write(*this, rows);
    TQXLastSave there;
    do {
        try {
            Database database(place.str(), Database::Use::Write);
            DatabaseTables tables(database);
            there = tables.readLastSave();
            if (guard.isKnown(place, there)) {
                tables.save(rows);
                there = tables.readLastSave();
                database.commit();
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
