// Searches run on workers while a window goes on reading.

#include "scheduler/model/tests/support/HardShop.h"
#include "scheduler/session/tests/support/OpenSession.h"

#include <atomic>
#include <chrono>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

struct StopFlag : TQXAbortProc {
    // Atomic, because a search may ask on one thread while another thread sets it.
    std::atomic<bool> wanted = false;
    bool isAbortRequested() override { return wanted; }
};

class Searches : public OpenSession {
protected:
    // Jobs on a few machines with so many equally short schedules that a search doesn't end by itself.
    static void fill(IQXProject& project) {
        // Job i goes to machine i % 3 and takes 3 + i % 5, so the machines carry 38, 41 and 39
        // units of work. The limit of 200 is far above that and leaves the search plenty of room.
        std::vector<IQXResource*> machines;
        for (int i = 0; i < 3; ++i) machines.push_back(&project.createResource(nullptr));
        for (int i = 0; i < 24; ++i) {
            IQXJob& job = addJob(project, ("J" + std::to_string(i)).c_str(), 3 + i % 5);
            job.attachResource(*machines[i % 3], true, nullptr, nullptr);
        }
        finishBy(project, 200);
        // The goal's first argument names what is to be shortened: the duration of the main job.
        ownProfile(project, 0)
            .addStatement(idMinimizeJobDurationGC)
            ->getArgs()
            .getAt(0)
            ->setObject(&project.getMainJob());
    }
};

TEST_F(Searches, AWindowReadsWhileTwoProjectsSearch) {
    IQXSession& session = open();
    IQXSession& other = open();
    // One flag serves both sessions, so setting it once stops both searches.
    StopFlag stop;
    for (IQXSession* each : {&session, &other}) {
        fill(each->getProject());
        each->setAbortProc(&stop);
        // Without this the window's loop would get null instead of ranges.
        each->calculateResourceRanges(true);
    }
    std::string heard;
    const int handler = session.registerNotification(
        [](TQXActionType action, const IQXObject*, TQXObjectType type, const IQXObject*, TQXObjectType, void* data) {
            if (type == otSolution) *static_cast<std::string*>(data) += std::to_string(action);
        },
        &heard, true);
    // While locked, the handler waits for checkNotifications. So it runs on this thread, and the
    // plain string needs no lock of its own.
    session.lockNotifications(-1);

    std::atomic<int> running = 2;
    const auto search = [&](IQXSession& of) {
        of.findSolutions(true);
        --running;
    };
    // std::thread copies its arguments, so the sessions are passed by std::ref.
    std::thread first(search, std::ref(session)), second(search, std::ref(other));
    const IQXProject& project = session.getProject();
    // The searches aren't expected to end by themselves, so the reading is limited by time.
    const auto end = Clock::now() + std::chrono::milliseconds(300);
    std::size_t letters = 0;
    while (running > 0 && Clock::now() < end) {
        // Adding up the lengths makes use of the names that were read; the sum also proves
        // afterwards that the loop ran at all.
        for (const IQXJob& job : project.getJobs()) letters += dstring(job.getName()).len();
        for (const IQXResource& resource : project.getResources())
            EXPECT_NE(session.getResourceRanges(resource, nullptr), nullptr);
        session.checkNotifications(handler);
    }
    EXPECT_GT(letters, 0u);

    // The flag has to be set before the joins, or they would wait for searches that go on.
    stop.wanted = true;
    first.join();
    second.join();
    // Unlocked only after the joins: from here on a change calls the handler at once, on whichever
    // thread makes it.
    session.unlockNotifications(-1);
    // What was found before the stop is there, and the window heard of each: made (0), complete (5).
    ASSERT_GE(project.getSolutions().getCount(), 2);
    EXPECT_EQ(heard.substr(0, 2), "05") << heard;
}

// As a program on a server opens them.
TEST_F(Searches, SessionsComeAndGoOnSeveralThreads) {
    const auto plan = [this] {
        for (int times = 0; times < 10; ++times) {
            IQXSession& session = open();
            IQXSession& copy = open();
            IQXProject& project = session.getProject();
            // C++ leaves open which of the two addJob calls runs first, so the job is looked up by
            // its name below and not by its position.
            order(project, addJob(project, "Dig", 2), addJob(project, "Pour", 3));
            copy.copyFrom(session);
            EXPECT_TRUE(copy.calculate());
            EXPECT_EQ(time(*copy.getProject().getSolutions().getAt(0), *copy.getProject().findJob("Pour"), startSlot)
                          .substr(0, 3),
                      "[2,");
            // Both sessions go in each round, so that after 4 threads with 10 rounds none of the
            // 80 is left in the shared vm.
            EXPECT_TRUE(vm.destroySession(session));
            EXPECT_TRUE(vm.destroySession(copy));
        }
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back(plan);
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(vm.getSessions().getCount(), 0);
}

TEST_F(Searches, ALongSearchShowsAScheduleSoon) {
    IQXSession& session = open();
    StopFlag stop;
    session.setAbortProc(&stop);
    fillHardShop(session.getProject());
    // A handler gets a single pointer for its data, so the flag and the counter travel together.
    struct Window {
        StopFlag& stop;
        int created;
    } window{stop, 0};
    session.registerNotification(
        [](TQXActionType action, const IQXObject*, TQXObjectType type, const IQXObject*, TQXObjectType, void* data) {
            auto& [stop, created] = *static_cast<Window*>(data);
            // The counter rises only when a solution is created. The first creation is the refined
            // values, the second the preview; the stop is asked for then, and the search still
            // adds its answer as the third.
            if (type == otSolution && action == atCreate && ++created == 2) stop.wanted = true;
        },
        &window, true);
    session.setPreviews(true);
    session.findSolutions(true);
    const auto& solutions = session.getProject().getSolutions();
    ASSERT_EQ(solutions.getCount(), 3) << "the refined values, the preview and the answer";
    EXPECT_EQ(session.getOutcome().preview, solutions.getAt(1)->getID());
    EXPECT_EQ(solutions.getAt(2)->getName(), "Solution1");
    // This needs a fixed duration: std::stoi would throw on a range such as "[4, 9]".
    const auto length = [&](int solution) {
        return std::stoi(time(*solutions.getAt(solution), session.getProject().getMainJob(), 2));
    };
    EXPECT_LE(length(2), length(1));
}

TEST_F(Searches, AStopAnswersSoon) {
    IQXSession& session = open();
    StopFlag stop;
    session.setAbortProc(&stop);
    fill(session.getProject());
    // Written by the window's thread and read here only after the join, so it needs no atomic.
    Clock::time_point asked;
    std::thread window([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        asked = Clock::now();
        stop.wanted = true;
    });
    session.findSolutions(true);
    // Taken before the join, so that waiting for the window's thread doesn't count.
    const auto answered = Clock::now();
    window.join();
    // The time goes into the test report; no limit is set for it.
    RecordProperty("milliseconds",
                   int(std::chrono::duration_cast<std::chrono::milliseconds>(answered - asked).count()));
    EXPECT_TRUE(stop.wanted) << "the search was still running";
}

} // namespace
