#include "scheduler/providers/odbc/TQXODBCProject.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/boxes.h"
#include "scheduler/base/platform.h"
#include "scheduler/model/tables/TQXTableReader.h"
#include "scheduler/model/tables/TQXTableWriter.h"
#include "scheduler/providers/common/TQXStoreProvider.h"
#include "scheduler/providers/odbc/DataSource.h"

#include <array>
#include <ctime>
#include <memory>
#include <new>

namespace {

enum DatabaseMessage {
    cannotLoad = 10000,
    cannotSave = 10001,
    notReplaced = 10002,
    holdsProject = 10003,
    changedMeanwhile = 10004
};

bool fail(DatabaseMessage message, const char* action, const char* reason) {
    setLastError("QXODBC", message, errError, btnOk, action, reason);
    return false;
}

DatabaseTables::LastSave signSave(const TUid& project) {
    TUid stamp;
    stamp.generateUnique();
    std::array<char, 32> now;
    const std::time_t time = std::time(nullptr);
    std::tm local;
    std::strftime(now.data(), now.size(), "%Y-%m-%d %H:%M", localtime_r(&time, &local));
    return {project, {}, std::string(stamp.asString().view().substr(1, 36)), XPGetUserName().str(), now.data()};
}

// Tells who would lose what. Without a window to ask in, nothing is replaced.
bool askToReplace(const DatabaseTables::LastSave& there, bool wasOpened) {
    std::string save = there.name;
    if (!there.person.empty()) save += ", saved by " + there.person + " on " + there.time;
    const dstring question = parseLastError(std::make_unique<const TError>(
        TError{"QXODBC", wasOpened ? changedMeanwhile : holdsProject, {}, errWarning, {}, save.c_str()}));
    return mbox(question, "Saving project", boxQuestion | boxYesNo | boxSecondIsDefault) == boxPressedYes;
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
    TQXParam* clone() const override { return new DataSourceParam(*this); }
};

class TQXODBCProvider : public TQXStoreProvider<TQXODBCProject> {
public:
    TQXODBCProvider()
        : TQXStoreProvider(3, "Database Provider", "Provider which can store data in a database", prtDatabase) {
        addParam(new DataSourceParam, "DataSourceName", patText, "");
    }
};

} // namespace

bool TQXODBCProject::load(const IQXParams& params) {
    const std::string place = placeOf(params).str();
    TQXRowSets rows;
    DatabaseTables::LastSave there;
    try {
        Database database(place, Database::Use::Read);
        DatabaseTables tables(database);
        tables.load(rows);
        there = tables.readLastSave();
    } catch (const DatabaseError& error) {
        return fail(cannotLoad, "Loading project", error.what());
    }
    init();
    TQXTableReader::read(rows, *this);
    knownPlace = place;
    known = there;
    return true;
}

bool TQXODBCProject::isKnown(const std::string& place, const DatabaseTables::LastSave& there) const {
    if (there.project.isEmpty()) return true;
    return place == knownPlace && there.project == known.project && there.stamp == known.stamp;
}

bool TQXODBCProject::save(const IQXParams& params) {
    constexpr const char* action = "Saving project";
    const std::string place = placeOf(params).str();
    TQXRowSets rows;
    TQXTableWriter::write(*this, rows);
    while (true) {
        DatabaseTables::LastSave there;
        try {
            Database database(place, Database::Use::Write);
            DatabaseTables tables(database);
            there = tables.readLastSave();
            if (isKnown(place, there)) {
                const DatabaseTables::LastSave own = signSave(getID());
                tables.save(rows, own);
                database.commit();
                knownPlace = place;
                known = own;
                return true;
            }
        } catch (const DatabaseError& error) {
            return fail(cannotSave, action, error.what());
        }
        // Others use the database while the user thinks.
        const bool wasOpened = place == knownPlace && there.project == known.project;
        if (!askToReplace(there, wasOpened)) return fail(notReplaced, action, "");
        knownPlace = place;
        known = there;
    }
}

extern "C" int getSpecVersion() { return 2; }
extern "C" TExtension* getExtension(const TExtensionData*) { return new (std::nothrow) TQXODBCProvider; }
