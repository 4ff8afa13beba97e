// Providers, session files, notifications, names, ranges and copies.

#include "scheduler/base/TError.h"
#include "scheduler/model/TQXDataProvider.h"
#include "scheduler/model/TQXLock.h"
#include "scheduler/model/TQXProject.h"
#include "scheduler/model/tests/support/sampleProject.h"
#include "scheduler/session/TQXRange.h"
#include "scheduler/session/TQXVM.h"
#include "scheduler/session/tests/support/OpenSession.h"

#include <fstream>
#include <stdexcept>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

class Shell : public OpenSession {
protected:
    void SetUp() override {
        // The process number keeps test programs that run at the same time out of each other's
        // folder.
        folder = fs::temp_directory_path() / ("session" + std::to_string(getpid()));
        fs::create_directories(folder);
    }
    // This runs after a failed ASSERT too, so the files of a broken test don't reach the next one.
    void TearDown() override { fs::remove_all(folder); }

    fs::path folder;
};

TEST_F(Shell, FindsProvidersByWhatTheyCan) {
    // The second argument names abilities a provider must have, the third those it must not have:
    // the same kind is found when writing is asked for and not found when it is ruled out.
    EXPECT_EQ(vm.findProvider(2, pfCreate | pfWrite, 0)->getName(), "Indirect File Provider");
    EXPECT_EQ(vm.findProvider(2, 0, pfWrite), nullptr);
    EXPECT_NE(vm.findProvider(1, 0, 0), nullptr);
    EXPECT_EQ(vm.findProvider(1, pfCreate, 0), nullptr);
    EXPECT_EQ(vm.findProvider(99, 0, 0), nullptr);
    const int count = vm.getProviders().getCount();
    // The folder is empty, so providers that are already there would show up here if they were
    // added twice.
    vm.initProviders(folder.c_str());
    EXPECT_EQ(vm.getProviders().getCount(), count) << "a second folder adds its own plug-ins only";

    IQXSession& session = open();
    IQXSession& other = open(fileProvider);
    EXPECT_EQ(vm.getSessions().getCount(), 2);
    EXPECT_TRUE(vm.destroySession(session));
    EXPECT_FALSE(vm.destroySession(session)) << "it is gone";
    // A provider refuses a session that belongs to another one. So this session is still there for
    // initSessions to clear away.
    EXPECT_FALSE(vm.findProvider(1, 0, 0)->destroySession(other));
    vm.initSessions();
    EXPECT_EQ(vm.getSessions().getCount(), 0);
}

// A line that holds a comma needs quotes, or it isn't read.
TEST_F(Shell, EveryMessageCanBeShown) {
    const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path();
    loadMessages(programs.c_str());
    int count = 0;
    for (const auto& file : fs::directory_iterator(programs)) {
        if (file.path().extension() != ".msg") continue;
        std::ifstream lines(file.path());
        std::string module;
        for (std::string line; std::getline(lines, line);) {
            // The name between the brackets holds for the lines below it: in "[abc]" the closing
            // bracket is at 4, so 3 characters from position 1 are taken.
            if (line.starts_with('[')) module = line.substr(1, line.find(']') - 1);
            // Message lines begin with their number; std::stoi reads that far and ignores the
            // rest.
            if (line.empty() || !std::isdigit(line[0])) continue;
            EXPECT_FALSE(loadMessage(module.c_str(), std::stoi(line)).isEmpty()) << file << ": " << line;
            ++count;
        }
    }
    // Without this the test would also pass if no message file were found.
    EXPECT_GT(count, 0);
}

TEST_F(Shell, SessionFilesLeadBackToTheProject) {
    // Commas, blanks, quotes and equals signs have a meaning of their own in a session file or are
    // easily lost there, so both paths are full of them.
    const std::string path = folder / "plan, the =second.qxs", data = folder / "a=b, \"c\".qxp";
    IQXSession& session = open(fileProvider);
    fillSampleProject(session.getProject());
    session.setName(path.c_str());
    session.getParams().getAt(0)->setValue(data.c_str());
    ASSERT_TRUE(session.save());
    std::ifstream saved(path, std::ios::binary);
    std::string line;
    std::getline(saved, line);
    // std::getline takes away the \n only; the \r that stays shows that lines end in \r\n.
    EXPECT_EQ(line, "# This is the generated Scheduler Session file\r");

    IQXSession* again = vm.openSession(path.c_str());
    ASSERT_TRUE(again);
    ASSERT_TRUE(again->load());
    EXPECT_EQ(again->getParams().getAt(0)->getValue(), data.c_str());
    // Two projects are compared by their dumps, which are plain texts, so a difference can be read
    // in the test's output.
    EXPECT_EQ(TQXDump::of(again->getProject()), TQXDump::of(session.getProject()));

    // A session that bears the name of the project's own file has no other.
    again->setName((folder / "." / "a=b, \"c\".qxp").c_str());
    // The "." in the name spells the project's path in another way, so a plain comparison of the
    // two texts wouldn't find them equal. If a session file were written over the project, this
    // load would fail.
    ASSERT_TRUE(again->save() && again->load());
    EXPECT_EQ(TQXDump::of(again->getProject()), TQXDump::of(session.getProject()));

    const std::string database = folder / "plan.db";
    IQXSession& stored = open(databaseProvider);
    fillSampleProject(stored.getProject());
    stored.setName(database.c_str());
    stored.getParams().getAt(0)->setValue(("Driver=SQLite3; Database = " + database).c_str());
    // Taken before saving, as load puts what was stored in place of what the session held.
    const std::string sample = TQXDump::of(stored.getProject());
    ASSERT_TRUE(stored.save() && stored.load());
    EXPECT_EQ(TQXDump::of(stored.getProject()), sample);

    // The session file doesn't name a place where nothing is.
    session.getParams().getAt(0)->setValue((folder / "missing" / "x.qxp").c_str());
    // The session file as it was; the stream is closed at the end of the lambda, before save might
    // write to the file.
    const std::string before = [&] {
        std::ifstream in(path);
        return std::string(std::istreambuf_iterator<char>(in), {});
    }();
    // The project can't be stored in a missing folder. The session file has to stay as it was, or
    // it would lead to a project that doesn't exist.
    EXPECT_FALSE(session.save());
    std::ifstream in(path);
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(in), {}), before);

    // Without a session file there is a reason, too.
    getLastError();
    // The last error has just been taken away, so the reasons found below come from these calls.
    session.setName((folder / "missing" / "x.qxs").c_str());
    EXPECT_FALSE(session.load());
    EXPECT_NE(getLastError(), nullptr);
    EXPECT_FALSE(session.save());
    EXPECT_NE(getLastError(), nullptr);

    EXPECT_EQ(vm.openSession((folder / "none.qxs").c_str()), nullptr);
    // The stream is a temporary and closes at the end of this statement, so the text is in the
    // file when openSession reads it. No provider has the number 77.
    std::ofstream(folder / "other.qxs") << "[PROVIDER]\nID=77\n";
    EXPECT_EQ(vm.openSession((folder / "other.qxs").c_str()), nullptr);
}

// A plug-in of another maker, which doesn't know how failures are told here.
TEST_F(Shell, WhatAStoreThrowsIsTold) {
    // Its load makes a job before it throws, so there is something half done to clear away.
    struct Project : TQXProject {
        using TQXProject::TQXProject;
        bool load(const IQXParams&) override {
            createJob(nullptr);
            throw std::runtime_error("The line is dead");
        }
        bool save(const IQXParams&) override { throw std::runtime_error("The line is dead"); }
    };
    struct Store : TQXDataProvider {
        IQXProject& createProject(IQXSession& session) override { return *new Project(session); }
    } store;
    // Declared after store, so it is destroyed before the store it was built on.
    TQXProvider provider(store, static_cast<TQXVM&>(vm));
    IQXSession& session = provider.createSession();
    // The exception must not leave load: it becomes false and a last error with the same words.
    EXPECT_FALSE(session.load());
    EXPECT_EQ(parseLastError(getLastError()), "The line is dead");
    // The mark for loading has to be taken back on this way out too, not just after a success.
    EXPECT_FALSE(session.isLoading());
    EXPECT_EQ(session.getProject().getJobs().getCount(), 0) << "half a project would be saved";
    EXPECT_FALSE(session.save());
    EXPECT_EQ(parseLastError(getLastError()), "The line is dead");
}

TEST_F(Shell, NamesStayValidAndFree) {
    IQXSession& session = open();
    IQXProject& project = session.getProject();
    project.createJob(nullptr).setName("Job2");
    project.createJob(nullptr).setName("Job3");
    // Sets where the numbering goes on. Job1 is free; the next name passes over Job2 and Job3,
    // which are taken, and becomes Job4.
    session.setNextName(otJob, "Job1");
    EXPECT_EQ(project.createJob(nullptr).getName(), "Job1");
    EXPECT_EQ(project.createJob(nullptr).getName(), "Job4");
    EXPECT_EQ(project.createResourcePool().getName(), "ResourcePool1");

    // Otherwise a stored project would come back with other names.
    const IQXStatement& inner = *project.createConstraintClass().addStatement(idUserPlandefCC);
    EXPECT_NE(project.addStatement(idPlandefCC)->getName(), inner.getName());

    dstring name;
    session.findNextName(name, otJob, "7 days", nullptr);
    // A name can't begin with a digit or hold a blank, so an underscore goes in front and another
    // one replaces the blank.
    EXPECT_EQ(name, "_7_days");
    session.findNextName(name, otJob, "Job2", nullptr);
    // Job2, Job3 and Job4 are in use by now.
    EXPECT_EQ(name, "Job5");
    const struct {
        const char* name;
        int error;
    } rows[] = {{"", 403}, {"1abc", 400}, {"ab c", 401}, {"Job2", 402}, {"Caf\xC3\xA9", 401}, {"_x1", 0}};
    // The rows try an empty name, a digit in front, a blank, a name in use, a letter outside ASCII
    // and a valid name.
    for (const auto& row : rows) {
        EXPECT_EQ(session.checkName(otJob, row.name, nullptr), row.error == 0) << row.name;
        // Asked for in each round, also after a success: the last row has to find no error left
        // over from the one before.
        const TErrorPtr error = getLastError();
        EXPECT_EQ(error ? error->messageId : 0, row.error) << row.name;
    }
}

TEST_F(Shell, LocksCountAndEndWithTheirScope) {
    IQXSession& session = open();
    // Unlocking what isn't locked must not count below zero, or the lock taken next would only
    // bring the count back to zero.
    session.unlock(ltRead);
    {
        // The inner lock ends first and gives back its own share alone, so the session is still
        // locked for reading until outer ends as well.
        const TQXLock outer(session, ltRead, lwNoWait);
        { const TQXLock inner(session, ltWrite, lwWait); }
        EXPECT_TRUE(session.isLocked(ltRead));
    }
    EXPECT_FALSE(session.isLocked(ltRead));
}

TEST_F(Shell, LockedHandlersHearLaterInOrder) {
    IQXSession& session = open();
    std::string heard;
    const int id = session.registerNotification(
        [](TQXActionType action, const IQXObject*, TQXObjectType type, const IQXObject*, TQXObjectType, void* data) {
            if (type == otJob) *static_cast<std::string*>(data) += std::to_string(action);
        },
        &heard, true);
    // From here on the handler's calls are held back until checkNotifications asks for them.
    session.lockNotifications(-1);
    IQXJob& job = session.getProject().createJob(nullptr);
    job.setName("Renamed");
    EXPECT_EQ(heard, "");
    session.checkNotifications(id);
    // The creation (0) comes before the renaming (2). Only the two ends are compared, so other
    // notifications may lie between them.
    EXPECT_EQ(heard.front(), '0');
    EXPECT_EQ(heard.back(), '2');
    session.unlockNotifications(-1);
    heard.clear();
    job.setName("Again");
    // Without the lock a change is heard at once, with no call to checkNotifications.
    EXPECT_EQ(heard, "2");
    session.unregisterNotification(id);
    job.setName("Quiet");
    // Still the one from before: a handler that was unregistered hears nothing more.
    EXPECT_EQ(heard, "2");
}

// Writes a range as its begin and the least and greatest amount, so "5:2-2 " says that from 5 on
// exactly 2 are taken. Ranges that begin beyond 1000 on either side are the open ends and are left
// out.
template <class Ranges>
std::string amounts(const Ranges& ranges) {
    std::string all;
    for (const auto& range : ranges)
        if (range.getBegin() > -1000 && range.getBegin() < 1000)
            all += std::to_string(range.getBegin()) + ":" + std::to_string(range.getFrom()) + "-" +
                   std::to_string(range.getTo()) + " ";
    return all;
}

// One digit for a range, with the open ends included, so a resource that nobody uses gives "00".
std::string states(const IQXResourceRanges& ranges) {
    std::string all;
    for (const auto& range : ranges) all += std::to_string(range.getState());
    return all;
}

TEST_F(Shell, RangesShowWhatIsTakenWhen) {
    IQXSession& session = open();
    IQXProject& project = session.getProject();
    IQXDiscrete& crew = project.createDiscrete(nullptr);
    IQXResource& machine = project.createResource(nullptr);
    IQXResourcePool& pool = project.createResourcePool();
    pool.attachResource(machine);
    IQXJob& job = project.createJob(nullptr);
    // The job starts between 0 and 5 and ends between 10 and 15. So its 2 are perhaps taken from
    // 0, surely from 5 to 10, perhaps again until 15, and free after that.
    job.getSlots().getAt(startSlot)->setValue(TIValue(TIInt{0, 5}));
    job.getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{10, 15}));
    job.attachDiscrete(crew, TIValue(2));
    // There are no ranges until their calculation is switched on, and none after it is switched
    // off at the end of this test.
    EXPECT_EQ(session.getDiscreteRanges(crew, nullptr), nullptr);
    session.calculateDiscreteRanges(true);
    session.calculateResourceRanges(true);
    session.calculatePoolRanges(true);
    EXPECT_EQ(amounts(*session.getDiscreteRanges(crew, nullptr)), "0:0-2 5:2-2 10:0-2 15:0-0 ");
    EXPECT_EQ(states(*session.getResourceRanges(machine, nullptr)), "00") << "the two ends";

    // Changes show without a word.
    std::vector<IQXJob*> users;
    // Three jobs take the machine from 10 to 20, one after another. The second digit stands for
    // that time and goes from 1 to 3 to 7; the ranges are asked for again without a new call to
    // calculate them.
    for (const char* expected : {"0100", "0300", "0700"}) {
        users.push_back(&project.createJob(nullptr));
        users.back()->getSlots().getAt(startSlot)->setValue(TIValue(10));
        users.back()->getSlots().getAt(finishSlot)->setValue(TIValue(20));
        users.back()->attachResource(machine, true, nullptr, nullptr);
        EXPECT_EQ(states(*session.getResourceRanges(machine, nullptr)), expected);
    }
    // The first job now takes 1 from the pool too, and the pool holds just the one machine, so it
    // is full from 10 to 20.
    users[0]->attachResource(pool, 1, true, false, nullptr, nullptr);
    EXPECT_EQ(amounts(*session.getPoolRanges(pool)), "10:1-1 20:0-0 ");
    // Range 0 is the open end that amounts leaves out, so the one that begins at 10 is number 1.
    EXPECT_EQ(session.getPoolRanges(pool)->getAt(1)->getState(1), psFull);
    project.destroyJob(*users[0]);
    // With its job destroyed, two users are left on the machine, and the state is the one that two
    // users gave before.
    EXPECT_EQ(states(*session.getResourceRanges(machine, nullptr)), "0300");
    session.calculateDiscreteRanges(false);
    EXPECT_EQ(session.getDiscreteRanges(crew, nullptr), nullptr);
}

TEST(Ranges, TellHowFullItIs) {
    const struct {
        TIInt taken, capacity;
        TQXDiscreteState state;
    } cases[] = {{{0, 0}, {2, 2}, dsFree},          {{0, 1}, {2, 2}, dsWithin},    {{0, 2}, {2, 2}, dsMaybeFull},
                 {{2, 2}, {2, 2}, dsFull},          {{2, 2}, {2, 3}, dsMaybeFull}, {{1, 3}, {2, 2}, dsMaybeOverused},
                 {{3, 3}, {2, 4}, dsMaybeOverused}, {{3, 4}, {2, 2}, dsOverused}};
    // Amount and capacity are both ranges, so the state depends on how they overlap: 3 of 2 to 4
    // may be too much, while 3 to 4 of exactly 2 is too much in any case.
    for (const auto& [taken, capacity, state] : cases)
        EXPECT_EQ(TQXDiscreteRange(taken, 0, 1).getState(TIValue(capacity)), state) << taken.lo << " to " << taken.hi;
    // A pool's capacity is a plain number, here 2. Taking 0 to 2 of it counts as within, where a
    // discrete with the same numbers is maybe full.
    const std::pair<TIInt, TQXPoolState> ofTwo[] = {
        {{0, 0}, psFree}, {{0, 2}, psWithin}, {{2, 2}, psFull}, {{2, 3}, psMaybeOverused}, {{3, 3}, psOverused}};
    for (const auto& [taken, state] : ofTwo)
        EXPECT_EQ(TQXPoolRange(taken, 0, 1).getState(2), state) << taken.lo << " to " << taken.hi;
}

TEST_F(Shell, RangesOfASolutionTakeItsAmounts) {
    IQXSession& session = open();
    IQXProject& project = session.getProject();
    IQXDiscrete& crew = project.createDiscrete(nullptr);
    IQXVariable& workers = project.createVariable(vkCommon, vtIntervalInteger);
    workers.setValue(TIValue(TIInt{1, 4}));
    IQXJob& job = project.createJob(nullptr);
    job.getSlots().getAt(startSlot)->setValue(TIValue(0));
    job.getSlots().getAt(finishSlot)->setValue(TIValue(10));
    job.attachDiscrete(crew, workers);
    IQXSolution& solution = project.createSolution(false);
    // The values have to be created first; only then does the solution hold one for workers that
    // can be set.
    solution.createValues();
    solution.findObject(workers)->set(TIValue(TIInt{3, 3}));
    session.calculateDiscreteRanges(true);
    // Without a solution the variable's own range of 1 to 4 counts; with one, the 3 that it
    // settled on.
    EXPECT_EQ(amounts(*session.getDiscreteRanges(crew, nullptr)), "0:1-4 10:0-0 ");
    EXPECT_EQ(amounts(*session.getDiscreteRanges(crew, &solution)), "0:3-3 10:0-0 ");
}

// The first object whose name was made from the given one.
template <class Objects>
auto& copyOf(Objects& objects, const std::string& name) {
    for (auto& object : objects)
        if (object.getName().view().starts_with(name) && object.getName() != name.c_str()) return object;
    // The result is a reference, so there is no null to return; the exception ends the test with
    // the name that was missing.
    throw std::runtime_error("no copy of " + name);
}

TEST_F(Shell, CopiesKeepOrRenewIdentifiers) {
    IQXSession& source = open();
    fillSampleProject(source.getProject());
    const std::string before = TQXDump::of(source.getProject());
    IQXSession& copy = open();
    ASSERT_TRUE(copy.copyFrom(source));
    // copyFrom keeps the identifiers, so even the dumps are equal. appendFrom, further down, has
    // to give new names, as the old ones are in use.
    EXPECT_EQ(TQXDump::of(copy.getProject()), before);

    IQXProject& target = copy.getProject();
    IQXJob& place = target.createJob(nullptr);
    // Counted after place was added. The sample has three jobs, so the count grows by 3 with each
    // round.
    const int jobs = target.getJobs().getCount();
    for (int times = 1; times <= 2; ++times) {
        ASSERT_TRUE(copy.appendFrom(source, &place));
        EXPECT_EQ(target.getJobs().getCount(), jobs + 3 * times);
    }
    // Appending reads the source and must leave it as it was.
    EXPECT_EQ(TQXDump::of(source.getProject()), before);
    // What a copy refers to is a copy of its own.
    const IQXJob& weld = copyOf(target.getJobs(), "Weld");
    const IQXResource* used = dynamic_cast<const IQXResource*>(weld.getResources().getAt(0)->getResource());
    // Addresses are compared, not names: a copy that still used the original Lathe would have a
    // fitting name but the wrong object.
    EXPECT_EQ(used, &copyOf(target.getResources(), "Lathe"));
    EXPECT_EQ(weld.getDiscretes().getAt(0)->getDiscrete(), &copyOf(target.getDiscretes(), "Crew"));
    const IQXStatement& order = copyOf(target.getStatements(), "WeldFirst");
    EXPECT_EQ(order.getArgs().getAt(0)->getObject(), &weld);
    // isSubjob looks through the levels in between, isDirectSubjob doesn't.
    EXPECT_TRUE(place.isSubjob(weld));
    EXPECT_FALSE(place.isDirectSubjob(weld)) << "it stands below its own outer job";
}

TEST_F(Shell, AProjectBelowAJobWaitsForItsTurn) {
    IQXSession& house = open();
    IQXJob& walls = addJob(house.getProject(), "Walls", 4);
    finishBy(house.getProject(), 10);
    order(house.getProject(), house.getProject().getMainJob(), walls, 1);
    auto& args = house.getProject().getStatements().getAt(0)->getArgs();
    // The order now counts from the start of the main job, so Walls begins at least 1 after it.
    args.getAt(firstSlotArg)->setValue(TIValue(startSlot));
    house.getProject().getMainJob().addStatement(idStructPlandefCC)->setModel("MainJob.Duration <= 9;", true);
    IQXSession& site = open();
    IQXProject& project = site.getProject();
    IQXJob& build = project.createJob(nullptr);
    order(project, addJob(project, "Dig", 20), build);
    // The build job takes the part of the house's main job, so what was said about that one now
    // holds for build.
    ASSERT_TRUE(site.appendFrom(house, &build));
    ASSERT_TRUE(site.calculate());
    const IQXSolution& times = *project.getSolutions().getAt(0);
    // The upper end of 9 comes from the statement on the house's main job.
    EXPECT_EQ(time(times, build, durationSlot), "[4, 9]") << "as long as the house may take";
    // Dig takes 20, so build starts at 20 at the earliest and Walls 1 later. That is past the
    // house's own limit of 10, which therefore can't have come along.
    EXPECT_EQ(times.findObject(*project.findJob("Walls")->getSlots().getAt(startSlot))->asIInt().lo, 21);
}

TEST_F(Shell, ClassesOfAnAddedProjectStayAsTheyWere) {
    IQXSession& house = open();
    house.getProject().createClass(*house.getProject().getJobClasses().getAt(0)).setName("Walls");
    IQXSession& site = open();
    IQXClass& standard = *site.getProject().getJobClasses().getAt(0);
    // The standard class of the site now has a slot and a statement that the house's class never
    // had.
    standard.addSlot(vkVolume, vtInteger);
    standard.addStatement(idClassPlandefCC)->setModel("Duration >= 2;", true);
    ASSERT_TRUE(site.appendFrom(house, nullptr));
    const IQXClass& walls = *site.getProject().findClass("Walls");
    // If Walls took over what the site added to its standard class, there would be 4 slots here
    // and a statement below.
    EXPECT_EQ(walls.getSlots().getCount(), 3);
    EXPECT_EQ(walls.getStatements().getCount(), 0);
}

TEST_F(Shell, JobsThatLostTheirOuterJobAreCopiedBelowTheTarget) {
    IQXSession& source = open();
    IQXJob& outer = addJob(source.getProject(), "Outer", 1);
    outer.attachJob(addJob(source.getProject(), "Inner", 1));
    // Destroying Outer leaves Inner in the project, but without a job above it.
    source.getProject().destroyJob(outer);
    IQXSession& target = open();
    IQXJob& place = addJob(target.getProject(), "Place", 1);
    target.appendFrom(source, &place);
    // With no outer job of its own left, Inner has to stand right below the place, or it would be
    // lost from the tree.
    EXPECT_TRUE(place.isDirectSubjob(*target.getProject().findJob("Inner")));

    IQXJob& all = target.getProject().getMainJob();
    target.appendFrom(source, &all);
    // Appending below the main job is the special case: a job listed there a second time would
    // make the two counts differ.
    EXPECT_EQ(all.getJobs().getCount(), target.getProject().getJobs().getCount()) << "each once";
}

} // namespace
