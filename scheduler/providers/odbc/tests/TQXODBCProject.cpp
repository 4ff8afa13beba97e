#include "scheduler/providers/odbc/TQXODBCProject.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/boxes.h"
#include "scheduler/model/tests/support/sampleProject.h"
#include "scheduler/providers/common/tests/support/Store.h"
#include "scheduler/providers/odbc/Database.h"
#include "scheduler/providers/odbc/tests/support/TestServer.h"

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sys/wait.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;

// Every test runs on a database file and on a server that belongs to this program alone.
class ODBCProject : public testing::TestWithParam<const char*> {
protected:
    static inline std::unique_ptr<TestServer> server;
    static inline int databases = 0;

    static void SetUpTestSuite() { server = std::make_unique<TestServer>("qxodbc"); }
    static void TearDownTestSuite() { server.reset(); }

    void SetUp() override {
        const std::string name = "test" + std::to_string(++databases);
        place = GetParam() == std::string("SQLite")
                    ? "Driver=SQLite3;Database=" + (server->folder / name).string() + ";"
                    : server->createDatabase(name);
    }

    static std::string lastError() {
        const TErrorPtr error = getLastError();
        return error ? std::string(error->argument.view()) : std::string();
    }
    std::vector<std::string> allRows() {
        std::vector<std::string> all;
        Database database(place, Database::Use::Write);
        for (const char* table : {"COMMON", "JOBS", "IVALUES", "RVALUES", "TVALUES", "ARGS", "PARAMETERS"})
            database.select(std::string("SELECT * FROM \"") + table + "\" ORDER BY 1,2", [&](Database::Row& row) {
                std::string line = table;
                for (const std::string& cell : row) line += '|' + cell;
                all.push_back(line);
            });
        return all;
    }

    // Answers what saves ask, and keeps the questions.
    void answer(BoxResult button) {
        loadMessages(fs::read_symlink("/proc/self/exe").parent_path().c_str());
        setBoxFunction([this, button](void*, const dstring& text, const dstring&, unsigned short) {
            questions.emplace_back(text.view());
            return button;
        });
    }
    void TearDown() override { setBoxFunction(nullptr); }

    std::string place;
    std::vector<std::string> questions;
};

INSTANTIATE_TEST_SUITE_P(Databases, ODBCProject, testing::Values("SQLite", "PostgreSQL"),
                         [](const auto& info) { return std::string(info.param); });

TEST_P(ODBCProject, KeepsEverything) {
    Store store(place);
    store.project().createJob(nullptr).setName(std::string(300, 'N').c_str());
    fillSampleProject(store.project());
    ASSERT_TRUE(store.save()) << lastError();
    const auto rows = allRows();

    Store other(place);
    ASSERT_TRUE(other.load()) << lastError();
    EXPECT_EQ(other.dump(), store.dump());
    ASSERT_TRUE(other.save()) << lastError();
    EXPECT_EQ(allRows(), rows);
}

TEST_P(ODBCProject, LeavesOtherProgramsAlone) {
    {
        Database database(place, Database::Use::Write);
        database.execute("CREATE TABLE \"JOBS\" (\"Person\" VARCHAR(10))");
        database.execute("INSERT INTO \"JOBS\" VALUES ('Ann')");
        database.commit();
    }
    Store store(place);
    EXPECT_FALSE(store.save());
    EXPECT_NE(lastError().find("another program"), std::string::npos);
    const std::string before = store.dump();
    EXPECT_FALSE(store.load());
    EXPECT_EQ(store.dump(), before);
    std::string person;
    Database(place, Database::Use::Read).select("SELECT * FROM \"JOBS\"", [&](Database::Row& row) { person = row[0]; });
    EXPECT_EQ(person, "Ann");
    EXPECT_TRUE(Database(place, Database::Use::Read).describe("COMMON").columns.empty()) << "nothing was created";
}

// Names in quotes differ by case, but not in SQLite.
TEST_P(ODBCProject, TablesInOtherLettersAreOthersToo) {
    const auto create = [&](const char* name) {
        Database database(place, Database::Use::Write);
        database.execute("CREATE TABLE " + std::string(name) + " (person VARCHAR(10))");
        database.execute("INSERT INTO " + std::string(name) + " VALUES ('Ann')");
        database.commit();
    };
    const bool canStandBeside = GetParam() != std::string("SQLite");
    create("jobs");
    Store store(place);
    EXPECT_EQ(store.save(), canStandBeside);
    if (!canStandBeside) {
        EXPECT_NE(lastError().find("jobs belongs to another program"), std::string::npos);
        return;
    }
    // An older version of ours had no such table, so another program's may be there.
    {
        Database database(place, Database::Use::Write);
        database.execute("DROP TABLE \"PARAMETERS\"");
        database.commit();
    }
    create("parameters");
    fillSampleProject(store.project());
    ASSERT_TRUE(store.save()) << lastError();
    Store other(place);
    ASSERT_TRUE(other.load()) << lastError();
    EXPECT_EQ(other.dump(), store.dump());
}

// Asked for tables of a schema, a server takes an underscore for any letter.
TEST_P(ODBCProject, SchemasWithSimilarNamesAreOthers) {
    if (GetParam() == std::string("SQLite")) return; // which has none
    {
        Database database(place, Database::Use::Write);
        for (const std::string statement : {"CREATE SCHEMA our_plans", "CREATE SCHEMA \"our-plans\"",
                                            "CREATE TABLE \"our-plans\".\"JOBS\" (\"Person\" VARCHAR(10))"})
            database.execute(statement);
        database.execute("ALTER DATABASE test" + std::to_string(databases) + " SET search_path = our_plans");
        database.commit();
    }
    EXPECT_TRUE(Store(place).save()) << lastError();
    EXPECT_TRUE(Store(place).load()) << lastError();
}

TEST_P(ODBCProject, TextsOfOldFilesBecomeUTF8) {
    Store store(place);
    store.project().getMainJob().setDescr("Gr\xF6\xDF"
                                          "e 5 \x80"); // of the Windows code page
    store.project().getMainJob().addProperty("Note", TIValue("Stra\xDF"
                                                             "e",
                                                             TIValue::ttString));
    ASSERT_TRUE(store.save()) << lastError();
    Store other(place);
    ASSERT_TRUE(other.load()) << lastError();
    EXPECT_EQ(other.project().getMainJob().getDescr(), "Größe 5 €");
    EXPECT_EQ(other.project().getMainJob().findProperty("Note")->asString(), "Straße");
}

TEST_P(ODBCProject, AsksBeforeOthersLoseTheirWork) {
    answer(boxPressedNo);
    Store ann(place), ben(place), stranger(place);
    ann.project().getMainJob().setName("House");
    ASSERT_TRUE(ann.save() && ann.save() && ben.load() && ben.save()) << lastError();
    EXPECT_TRUE(questions.empty());

    ann.project().createJob(nullptr).setName("Roof");
    EXPECT_FALSE(ann.save());
    EXPECT_FALSE(stranger.save());
    EXPECT_TRUE(ben.save()) << "nothing has changed for him";
    ASSERT_EQ(questions.size(), 2u);
    EXPECT_NE(questions[0].find("Somebody else has changed the project since you opened it: House, saved by "),
              std::string::npos)
        << questions[0];
    EXPECT_NE(questions[1].find("There is a project already: House, saved by "), std::string::npos) << questions[1];

    answer(boxPressedYes);
    EXPECT_TRUE(ann.save());
    EXPECT_TRUE(ann.save());
    EXPECT_EQ(questions.size(), 3u) << "one question is enough";
    ASSERT_TRUE(ben.load());
    EXPECT_TRUE(ben.project().findJob("Roof"));

    // Who has opened another project since then is a stranger, too.
    const std::string elsewhere = "Driver=SQLite3;Database=" + (server->folder / "elsewhere").string() + ";";
    ASSERT_TRUE(Store(elsewhere).save());
    IQXParam& where = *ben.session.params.getAt(0);
    where.setValue(elsewhere.c_str());
    ASSERT_TRUE(ben.load()) << lastError();
    where.setValue(place.c_str());
    answer(boxPressedNo);
    EXPECT_FALSE(ben.save());
    EXPECT_TRUE(ann.load() && ann.project().findJob("Roof"));
}

TEST_P(ODBCProject, ASaveGivesUpWhileAnotherProgramWrites) {
    place += "Timeout=100;";
    Store store(place);
    ASSERT_TRUE(store.save()) << lastError();
    const auto rows = allRows();
    {
        Database writer(place, Database::Use::Write);
        writer.execute("DELETE FROM \"JOBS\"");
        EXPECT_FALSE(store.save());
        EXPECT_NE(lastError().find("Another program is writing"), std::string::npos);
    }
    EXPECT_EQ(allRows(), rows);
    EXPECT_TRUE(store.save()) << lastError();
}

TEST_P(ODBCProject, ASaveWaitsForAnotherProgramUntilTheUserStopsIt) {
    struct User : TQXAbortProc {
        std::function<bool()> hasEnough;
        bool isAbortRequested() override { return hasEnough(); }
    } user;
    Store store(place);
    ASSERT_TRUE(store.save()) << lastError();
    store.project().createJob(nullptr).setName("Roof");
    store.session.setAbortProc(&user);
    const auto rows = allRows();
    auto writer = std::make_unique<Database>(place, Database::Use::Write);
    writer->execute("DELETE FROM \"JOBS\"");
    using Clock = std::chrono::steady_clock;
    Clock::time_point start = Clock::now();
    const auto isLater = [&] { return Clock::now() > start + std::chrono::milliseconds(800); }; // after the first try

    user.hasEnough = isLater;
    EXPECT_FALSE(store.save());
    const TErrorPtr refusal = getLastError();
    ASSERT_TRUE(refusal);
    EXPECT_EQ(refusal->type, errMessage) << "no failure: " << refusal->argument.str();

    start = Clock::now();
    user.hasEnough = [&] {
        if (isLater()) writer.reset();
        return false;
    };
    EXPECT_TRUE(store.save()) << lastError();
    EXPECT_NE(allRows(), rows);
}

// Between any two statements.
TEST_P(ODBCProject, ALostConnectionIsToldAndChangesNothing) {
    if (GetParam() == std::string("SQLite")) return; // which has none
    struct User : TQXAbortProc {
        std::function<void()> cut;
        int left = -1;
        bool isAbortRequested() override {
            if (left >= 0 && left-- == 0) cut();
            return false;
        }
    } user;
    user.cut = [this] {
        Database(place, Database::Use::Read)
            .select("SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE datname = current_database() "
                    "AND pid <> pg_backend_pid()",
                    [](Database::Row&) {});
    };
    Store store(place);
    ASSERT_TRUE(store.save()) << lastError();
    const auto rows = allRows();
    store.project().createJob(nullptr);
    const std::string before = store.dump();
    store.session.setAbortProc(&user);
    for (const bool saves : {true, false})
        for (const int statement : {2, 8, 12, 30}) {
            user.left = statement;
            EXPECT_FALSE(saves ? store.save() : store.load()) << statement;
            EXPECT_EQ(lastError(), "The connection to the database was lost. Try again.") << statement;
            EXPECT_EQ(allRows(), rows);
            EXPECT_EQ(store.dump(), before);
        }
    EXPECT_TRUE(store.save()) << lastError();
}

TEST_P(ODBCProject, APartOfAProjectDoesNotPassForTheWhole) {
    Store store(place);
    fillSampleProject(store.project());
    ASSERT_TRUE(store.save()) << lastError();
    const std::string before = store.dump();
    if (GetParam() == std::string("SQLite")) {
        const fs::path file = server->folder / ("test" + std::to_string(databases)), copy = file.string() + "copy";
        fs::copy(file, copy);
        fs::resize_file(copy, fs::file_size(copy) - 100);
        EXPECT_FALSE(Store("Driver=SQLite3;Database=" + copy.string()).load());
    }
    // Saves of older programs could end half-way.
    for (const char* lost : {"\"JOBS\"", "\"COMMON\" WHERE \"ID\" > 0"}) {
        Database database(place, Database::Use::Write);
        database.execute(std::string("DELETE FROM ") + lost);
        database.commit();
        EXPECT_FALSE(store.load()) << lost;
        EXPECT_EQ(store.dump(), before);
    }
}

TEST_P(ODBCProject, ReplacesTablesOfAnOlderVersionOnly) {
    {
        Database database(place, Database::Use::Write);
        database.execute("CREATE TABLE \"COMMON\" (\"ID\" INTEGER, \"Value\" VARCHAR(64))");
        database.execute("INSERT INTO \"COMMON\" VALUES (0, '11')");
        database.execute("CREATE TABLE \"JOBS\" (\"Old\" INTEGER)");
        database.commit();
    }
    Store store(place);
    EXPECT_FALSE(store.load());
    ASSERT_TRUE(store.save()) << lastError();
    EXPECT_TRUE(Store(place).load());

    // A newer one can be read, but may have what this one would drop.
    {
        Database database(place, Database::Use::Write);
        database.execute("UPDATE \"COMMON\" SET \"Value\" = '13' WHERE \"ID\" = 0");
        database.commit();
    }
    const auto rows = allRows();
    EXPECT_TRUE(store.load());
    EXPECT_FALSE(store.save());
    EXPECT_NE(lastError().find("newer version"), std::string::npos);
    EXPECT_EQ(allRows(), rows);
}

// Tables from before have narrower columns. They get room, unless somebody's view shows them: then the save fails
// before anything changes.
TEST_P(ODBCProject, TextsOfAnyLengthFitIntoOldTables) {
    Store store(place);
    ASSERT_TRUE(store.save()) << lastError();
    {
        Database database(place, Database::Use::Write);
        database.execute("DROP TABLE \"JOBS\"");
        database.execute("CREATE TABLE \"JOBS\" (\"ID\" VARCHAR(36), \"Name\" VARCHAR(8), \"Description\" TEXT, "
                         "\"ClassID\" VARCHAR(36), \"Tight\" SMALLINT)");
        database.execute("CREATE VIEW \"report\" AS SELECT \"Name\" FROM \"JOBS\"");
        database.commit();
    }
    ASSERT_TRUE(store.save()) << lastError();
    const auto rows = allRows();
    for (int i = 0; i < 60; ++i) store.project().createJob(nullptr); // which are on their way already
    store.project().createJob(nullptr).setName("LongerThanEight");
    if (GetParam() != std::string("SQLite")) { // which keeps whatever it gets
        EXPECT_FALSE(store.save());
        EXPECT_NE(lastError().find("LongerThanEight"), std::string::npos) << lastError();
        EXPECT_EQ(allRows(), rows);
        Database database(place, Database::Use::Write);
        database.execute("DROP VIEW \"report\"");
        database.commit();
    }
    ASSERT_TRUE(store.save()) << lastError();
    Store other(place);
    ASSERT_TRUE(other.load()) << lastError();
    EXPECT_EQ(other.dump(), store.dump());
}

TEST_P(ODBCProject, ARowThatTheDatabaseRefusesFailsTheSave) {
    Store store(place);
    ASSERT_TRUE(store.save()) << lastError();
    {
        Database database(place, Database::Use::Write);
        database.execute("CREATE UNIQUE INDEX \"once\" ON \"JOBS\" (\"Description\")");
        database.commit();
    }
    const auto rows = allRows();
    for (int i = 0; i < 120; ++i) store.project().createJob(nullptr);
    EXPECT_FALSE(store.save());
    EXPECT_FALSE(lastError().empty());
    EXPECT_EQ(allRows(), rows);
}

TEST_P(ODBCProject, AKilledOrRivalSaveLeavesOneWholeProject) {
    answer(boxPressedYes);
    Store small(place), large(place);
    ASSERT_TRUE(small.save()) << lastError();
    for (int i = 0; i < 300; ++i) large.project().createJob(nullptr);
    fillSampleProject(large.project());
    const std::string dumps[] = {small.dump(), large.dump()};
    const auto isOneOfThem = [&] {
        Store read(place);
        if (!read.load()) return false;
        const std::string dump = read.dump();
        return dump == dumps[0] || dump == dumps[1];
    };
    for (int delay = 0; delay < 120; delay += 15) {
        const pid_t child = fork();
        if (child == 0) {
            while (true) large.save();
        }
        usleep(1000 * delay);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        ASSERT_TRUE(isOneOfThem()) << delay << lastError();
    }
    // Two programs save, a third one reads.
    pid_t rivals[2];
    for (int i = 0; i < 2; ++i)
        if ((rivals[i] = fork()) == 0) {
            for (int times = 0; times < 5; ++times) (i ? small : large).save();
            _exit(0);
        }
    for (int times = 0; times < 5; ++times) {
        Store read(place);
        if (!read.load()) continue;
        EXPECT_TRUE(read.dump() == dumps[0] || read.dump() == dumps[1]);
    }
    for (const pid_t rival : rivals) waitpid(rival, nullptr, 0);
    EXPECT_TRUE(isOneOfThem());
}

TEST(ODBCProvider, AWriterThatFindsTheDatabaseTakenLetsGoOfIt) {
    const fs::path folder = fs::canonical(fs::temp_directory_path());
    const fs::path file = folder / ("qxodbc" + std::to_string(getpid()) + ".db");
    const std::string place = "Driver=SQLite3;Database=" + file.string() + ";Timeout=50;";
    const auto countOpen = [&] {
        int open = 0;
        std::error_code gone;
        for (const auto& entry : fs::directory_iterator("/proc/self/fd"))
            open += fs::read_symlink(entry.path(), gone) == file;
        return open;
    };
    {
        Database first(place, Database::Use::Write);
        EXPECT_GT(countOpen(), 0);
        EXPECT_THROW(Database(place, Database::Use::Write), DatabaseError);
    }
    EXPECT_EQ(countOpen(), 0);
    fs::remove(file);
}

// SQLite itself reads no database with a log where it may make no files.
TEST(ODBCProvider, ADatabaseWithALogIsReadOnAReadOnlyShare) {
    const fs::path folder = fs::temp_directory_path() / ("share" + std::to_string(getpid())), share = folder / "share";
    fs::create_directories(share);
    const std::string file = folder / "plan.db", driver = "Driver=SQLite3;Database=";
    Store store(driver + file);
    ASSERT_TRUE(store.save());
    std::fstream(file, std::ios::in | std::ios::out | std::ios::binary).seekp(18) << "\2\2"; // has a log from now on
    store.project().createJob(nullptr).setName("Roof");
    {
        Database reader(driver + file, Database::Use::Read); // the last one to leave empties the log
        reader.select("SELECT * FROM \"JOBS\"", [](Database::Row&) {});
        ASSERT_TRUE(store.save());
        for (const char* ending : {"", "-wal"}) fs::copy_file(file + ending, share / ("plan.db"s + ending));
    }
    fs::permissions(share, fs::perms(0555));
    if (const pid_t child = fork(); child == 0) {
        if (geteuid() == 0 && setuid(65534) != 0) _exit(1);
        Store other(driver + (share / "plan.db").string());
        _exit(!other.load() || !other.project().findJob("Roof"));
    } else {
        int status = -1;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
    fs::permissions(share, fs::perms::all);
    fs::remove_all(folder);
}

TEST(ODBCProvider, ReadingMakesNoDatabase) {
    const fs::path file = fs::temp_directory_path() / ("none" + std::to_string(getpid()) + ".db");
    Store store("Driver=SQLite3;Database=" + file.string());
    EXPECT_FALSE(store.load());
    EXPECT_NE(getLastError()->argument.find("There is no such database"), -1);
    EXPECT_FALSE(fs::exists(file));
}

TEST(ODBCProvider, RefusesPasswordsAndEmptyPlaces) {
    const std::unique_ptr<IQXDataProvider> provider(static_cast<IQXDataProvider*>(getExtension(nullptr)));
    TQXParams params(dynamic_cast<const TQXParams&>(provider->getDefaultParams()));
    IQXParam& param = *params.getAt(0);
    EXPECT_TRUE(param.setValue("plans"));
    for (const char* text : {"DSN=plans;PWD=secret", "Driver=X; Password = secret", "pwd=x"})
        EXPECT_FALSE(param.setValue(text)) << text;
    EXPECT_EQ(param.getValue(), "plans");
    StandInSession session(provider.get());
    param.setValue("");
    EXPECT_FALSE(session.getProject().save(params));
    EXPECT_FALSE(session.getProject().load(params));
}

} // namespace
