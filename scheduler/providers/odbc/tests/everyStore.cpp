// A project that goes from store to store stays the same, whatever the language of the desktop is.

#include "scheduler/base/TError.h"
#include "scheduler/base/boxes.h"
#include "scheduler/providers/odbc/tests/support/TestServer.h"
#include "scheduler/session/tests/support/OpenSession.h"
#include "scheduler/session/tests/support/RandomPlanner.h"

#include <clocale>

// The C library forgets to free the path of locales that it was told.
extern "C" const char* __lsan_default_suppressions() { return "leak:__argz_add_sep\n"; }

namespace {

class EveryStore : public OpenSession {
protected:
    EveryStore() : server("everyStore") {
        setBoxFunction([](auto...) { return boxPressedYes; });
        setenv("LOCPATH", server.folder.c_str(), 1);
        places[0] = {fileProvider, server.folder / "plan.qxp"};
        places[1] = {databaseProvider, "Driver=SQLite3;Database=" + (server.folder / "plan.db").string()};
        places[2] = {databaseProvider, server.createDatabase("plans")};
    }
    ~EveryStore() override {
        std::setlocale(LC_ALL, "C");
        setBoxFunction(nullptr);
    }

    // Made here, since few machines have them all. The numbers of German have a comma, the capital of a Turkish i is no
    // I.
    void speak(const std::string& language) {
        const std::string name = language + ".UTF-8";
        const std::string make = "localedef -i " + language + " -f UTF-8 " + (server.folder / name).string();
        ASSERT_EQ(std::system(make.c_str()), 0);
        ASSERT_TRUE(std::setlocale(LC_ALL, name.c_str()));
    }

    static std::string firstDifference(const std::string& a, const std::string& b) {
        std::istringstream first(a), second(b);
        std::string one, other;
        do {
            if (!std::getline(first, one)) one.clear();
            if (!std::getline(second, other)) other.clear();
        } while (one == other && (first || second));
        return one == other ? "" : one + "\n" + other;
    }
    static std::string lastError() { return parseLastError(getLastError()).str(); }

    // Saves the project there as a new one, as "Save as" does, and opens that.
    IQXSession& move(const IQXSession& from, int store) {
        for (const bool isCopy : {true, false}) {
            IQXSession& session = open(places[store].provider);
            session.getParams().getAt(0)->setValue(places[store].path.c_str());
            if (!isCopy) {
                EXPECT_TRUE(session.load()) << lastError();
                return session;
            }
            session.copyFrom(from);
            EXPECT_TRUE(session.save()) << lastError();
        }
        throw std::logic_error("unreachable");
    }

    struct Place {
        int provider;
        std::string path;
    };
    TestServer server;
    std::array<Place, 3> places;
};

TEST_F(EveryStore, GivesEveryOtherWhatItGot) {
    static unsigned seed = 0; // goes on when the test is repeated
    const int route[] = {0, 1, 2, 0, 2, 1, 0};
    for (const char* language : {"", "de_DE", "tr_TR"}) {
        if (*language) speak(language);
        for (int round = 0; round < 3; ++round) {
            SCOPED_TRACE(language + std::to_string(++seed));
            const IQXSession* session = &open(memoryProvider);
            IQXProject& project = const_cast<IQXSession*>(session)->getProject();
            RandomPlanner planner(project, seed);
            for (int i = 0; i < 150; ++i) planner.edit();
            planner.addHardThings();
            const std::string dump = TQXDump::of(project);
            for (const int store : route) {
                session = &move(*session, store);
                ASSERT_EQ(firstDifference(TQXDump::of(session->getProject()), dump), "") << "in store " << store;
            }
            vm.initSessions();
        }
    }
}

} // namespace
