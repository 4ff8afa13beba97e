// Whatever a planner does: a copy of the project and what comes back from its file are the project itself.

#include "scheduler/session/tests/support/OpenSession.h"
#include "scheduler/session/tests/support/RandomPlanner.h"

#include <set>
#include <unistd.h>

namespace {

// Fixture with one temporary file, which each test may write through stored() and which is removed
// after it.
class Stores : public OpenSession {
protected:
    void SetUp() override {
        // The process number keeps test programs that run side by side from writing to the same
        // file.
        place = std::filesystem::temp_directory_path() / ("stores" + std::to_string(getpid()) + ".qxp");
    }
    void TearDown() override { std::filesystem::remove(place); }

    // The project as its file gives it back.
    std::string stored(IQXProject& project) {
        // The project is saved with the parameters of a second session, which then loads that file
        // into its own project. So the returned dump shows what was read, not the object that was
        // saved.
        IQXSession& session = open(fileProvider);
        session.getParams().getAt(0)->setValue(place.c_str());
        EXPECT_TRUE(project.save(session.getParams()));
        EXPECT_TRUE(session.load());
        EXPECT_FALSE(session.getProject().isModified()) << "something got another name";
        return TQXDump::of(session.getProject());
    }

    std::filesystem::path place;
};

TEST_F(Stores, KeepTheNameThatTheMainJobGaveUp) {
    IQXProject& project = open(fileProvider).getProject();
    // The main job lets go of its name before a resource takes MainJob. The dumps agree only if
    // loading keeps both names as they are.
    project.getMainJob().setName("House");
    project.createResource(nullptr).setName("MainJob");
    EXPECT_EQ(stored(project), TQXDump::of(project));
}

TEST_F(Stores, NothingIsLeftOfTheProjectThatWasOpenBefore) {
    IQXSession& session = open(fileProvider);
    IQXProject& project = session.getProject();
    // Besides giving the dump, this leaves the file of the untouched project at place, for the
    // load below.
    const std::string before = stored(project);
    // The changes touch things that are there without being created in this test. A load that only
    // added what the file holds would leave them behind.
    project.getMainJob().addProperty("Note", TIValue(1));
    project.getMainJob().getSlots().getAt(startSlot)->addProperty("Note", TIValue(1));
    project.getJobClasses().getAt(0)->getSlots().getAt(durationSlot)->setValue(TIValue(7));
    // stored() set the path in the parameters of its own session only, so this session needs it
    // too.
    session.getParams().getAt(0)->setValue(place.c_str());
    ASSERT_TRUE(session.load());
    EXPECT_EQ(TQXDump::of(project), before);
    // The load has undone this change, so it is made again to see that init() alone undoes it too.
    project.getJobClasses().getAt(0)->getSlots().getAt(durationSlot)->setValue(TIValue(7));
    project.init(); // as before a file that says nothing of classes
    EXPECT_EQ(TQXDump::of(project), before);
}

TEST_F(Stores, GiveBackWhatTheyGot) {
    for (int round = 0; round < 30; ++round) {
        IQXSession& session = open(fileProvider);
        IQXProject& project = session.getProject();
        // The round is the seed, so the number printed with a failure is enough to build the same
        // project again.
        RandomPlanner planner(project, round);
        for (int i = 0; i < 200; ++i) planner.edit();
        const std::string dump = TQXDump::of(project);
        IQXSession& copy = open(fileProvider);
        copy.copyFrom(session);
        ASSERT_EQ(TQXDump::of(copy.getProject()), dump) << round;
        ASSERT_EQ(stored(project), dump) << round;

        // A project that was put into another twice has no name or identifier twice.
        IQXProject& all = copy.getProject();
        RandomPlanner other(all, round);
        // The first append names a random job of the target and the second names none. The edits
        // between them let the second meet names that are already there.
        copy.appendFrom(session, other.any(all.getJobs()));
        for (int i = 0; i < 50; ++i) other.edit();
        copy.appendFrom(session, nullptr);
        std::set<std::string> names, identifiers;
        for (const IQXJob& job : all.getJobs()) {
            // insert() answers false in second for a value that the set already holds.
            EXPECT_TRUE(names.insert(job.getName().str()).second) << job.getName();
            EXPECT_TRUE(identifiers.insert(job.getID().asString().str()).second) << job.getName();
        }
        ASSERT_EQ(stored(all), TQXDump::of(all)) << round;
        vm.initSessions();
    }
}

} // namespace
