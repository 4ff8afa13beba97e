// A project stored in a file, opened again, calculated and optimised.

#include "demo/Canvas.h"
#include "scheduler/base/TError.h"
#include "scheduler/model/IQXVM.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/model.h"

#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <stdexcept>
#include <string>

namespace {

namespace fs = std::filesystem;

// A folder that nobody else writes to and that is gone afterwards.
struct OwnFolder {
    OwnFolder() {
        // mkdtemp replaces the six X in place, so it needs a writable string and not the path
        // itself.
        std::string name = fs::temp_directory_path() / "houseXXXXXX";
        if (!mkdtemp(name.data())) throw std::runtime_error("no folder for temporary files can be made");
        path = name;
    }
    ~OwnFolder() {
        // With an error code, a folder that can't be removed doesn't throw; an exception leaving a
        // destructor would end the program.
        std::error_code ignored;
        fs::remove_all(path, ignored);
    }
    // A copy would remove the folder while the other object still uses it.
    OwnFolder(const OwnFolder&) = delete;
    OwnFolder& operator=(const OwnFolder&) = delete;
    fs::path path;
};

// The session layer with its stores, as the scheduler program has it.
struct Scheduler {
    explicit Scheduler(const fs::path& programs) : vm(IQXVM::create()) {
        loadMessages(programs.c_str());
        vm.initProviders(programs.c_str());
    }
    // Undoes the constructor backwards: the providers end while the machine still exists. As vm is
    // only a reference, nothing would destroy it by itself.
    ~Scheduler() {
        vm.finiProviders();
        IQXVM::destroy(vm);
    }
    // Only tells the session which file it belongs to, through its first parameter. Nothing is
    // read here: the caller either fills the project and saves it, or calls load.
    IQXSession& open(const fs::path& file) {
        IQXProvider* provider = vm.findProvider(fileProvider, 0, 0);
        if (!provider) throw std::runtime_error("the store for project files is missing");
        IQXSession& session = provider->createSession();
        session.getParams().getAt(0)->setValue(file.c_str());
        return session;
    }
    IQXVM& vm;
};

// The length counts days, the unit in which the chart and the printed texts speak.
IQXJob& addJob(IQXProject& project, const char* name, int length) {
    IQXJob& job = project.createJob(nullptr);
    job.setName(name);
    job.getSlots().getAt(durationSlot)->setValue(TIValue(length));
    return job;
}

// States that the finish of the first job is less than or equal to the start of the second.
// Equality is allowed: if Dig runs from 0 to 3, Foundation may start at 3.
void order(IQXProject& project, IQXJob& first, IQXJob& second) {
    auto& args = project.addStatement(idJobOrderCC)->getArgs();
    args.getAt(firstJobArg)->setObject(&first);
    args.getAt(firstSlotArg)->setValue(TIValue(finishSlot));
    args.getAt(relationArg)->setValue(TIValue(cmLessEqual));
    args.getAt(secondJobArg)->setObject(&second);
    args.getAt(secondSlotArg)->setValue(TIValue(startSlot));
}

// A small house: two crews of masons, one crane, one electrician.
void plan(IQXProject& project) {
    IQXResource& crane = project.createResource(nullptr);
    crane.setName("Crane");
    IQXResource& electrician = project.createResource(nullptr);
    electrician.setName("Electrician");
    IQXResourcePool& masons = project.createResourcePool();
    masons.setName("Masons");
    // The crews are resources of their own and members of the pool, so a job can ask for masons
    // without naming a crew.
    for (const char* name : {"CrewA", "CrewB"}) {
        IQXResource& crew = project.createResource(nullptr);
        crew.setName(name);
        masons.attachResource(crew);
    }

    IQXJob& dig = addJob(project, "Dig", 3);
    IQXJob& foundation = addJob(project, "Foundation", 4);
    IQXJob& walls = addJob(project, "Walls", 6);
    IQXJob& garage = addJob(project, "Garage", 5);
    IQXJob& chimney = addJob(project, "Chimney", 3);
    IQXJob& roof = addJob(project, "Roof", 4);
    IQXJob& wiring = addJob(project, "Wiring", 3);
    IQXJob& heating = addJob(project, "Heating", 4);
    IQXJob& paint = addJob(project, "Paint", 2);
    // Dig, Foundation, Walls, Roof and Paint form the longest chain: 3 + 4 + 6 + 4 + 2 = 19 days,
    // so no schedule can be shorter, whatever the resources allow.
    order(project, dig, foundation);
    order(project, dig, garage);
    order(project, foundation, walls);
    order(project, walls, roof);
    order(project, walls, chimney);
    order(project, walls, wiring);
    order(project, walls, heating);
    // Paint waits for the five jobs at the ends of the chains. Dig, Foundation and Walls come
    // before it through these and need no order of their own.
    for (IQXJob* before : {&roof, &wiring, &heating, &garage, &chimney}) order(project, *before, paint);
    for (IQXJob* job : {&foundation, &walls, &garage, &chimney})
        job->attachResource(masons, 1, true, false, nullptr, nullptr);
    for (IQXJob* job : {&dig, &garage, &roof}) job->attachResource(crane, true, nullptr, nullptr);
    for (IQXJob* job : {&wiring, &heating}) job->attachResource(electrician, true, nullptr, nullptr);

    // The second session in showPlan sets no goal itself, so what it optimises has to come from
    // this profile by way of the file. That is why the profile is made active before the project
    // is saved.
    IQXProfile& shortest = project.createProfile();
    shortest.setName("Shortest");
    shortest.setMaxSolutions(1);
    shortest.addStatement(idMinimizeJobDurationGC)->getArgs().getAt(0)->setObject(&project.getMainJob());
    project.setActiveProfile(shortest);
    // Limits the end of the whole project to a range from day 0 to day 40. The chart takes its
    // width from the upper end of this range in the solution.
    project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 40}));
}

// A solution holds a range for each time, not one number. Where lo and hi are equal, the time is
// settled.
TIInt timeOf(const IQXSolution& solution, const IQXJob& job, JobSlot slot) {
    return solution.findObject(*job.getSlots().getAt(slot))->asIInt();
}

// Bars show where a job surely is, dots where it may be.
void draw(const IQXProject& project, const IQXSolution& solution) {
    constexpr int left = 13, columnsPerDay = 2;
    // The latest possible end of the project sets the width. With 40 days the canvas has 13 + 2 *
    // 40 + 30 = 123 columns: names, bars and the resources used.
    const int days = timeOf(solution, project.getMainJob(), finishSlot).hi;
    Canvas canvas(left + columnsPerDay * days + 30, project.getJobs().getCount() + 1);
    for (int day = 0; day <= days; day += 5) canvas.write(left + columnsPerDay * day, 0, std::to_string(day));
    int row = 1;
    for (const IQXJob& job : project.getJobs()) {
        const TIInt from = timeOf(solution, job, startSlot), to = timeOf(solution, job, finishSlot);
        canvas.write(0, row, std::string(job.getName().view()));
        // The dots go first, from the earliest start to the latest finish, and the next loop
        // writes over them from the latest start to the earliest finish. A start within 3 to 5 and
        // a finish within 7 to 9 give dots over days 3 to 9 and bars over 5 to 7. If the latest
        // start isn't before the earliest finish, only dots remain.
        for (int x = columnsPerDay * from.lo; x < columnsPerDay * to.hi; ++x) canvas.put(left + x, row, '.');
        for (int x = columnsPerDay * from.hi; x < columnsPerDay * to.lo; ++x) canvas.put(left + x, row, '#');
        std::string uses;
        // A job may have no usages at all; the pointer is null then and the text stays empty.
        if (const auto* usages = solution.findUsages(job))
            for (const IQXResourceUsage& usage : *usages) {
                for (const IQXResource& chosen : usage.getResources()) (uses += ' ') += chosen.getName().view();
                if (usage.getType() == rutResource) (uses += ' ') += usage.getResource()->getName().view();
            }
        // Starts one column behind the last day, so the names never touch a bar; the row advances
        // only here, after everything for this job is drawn.
        canvas.write(left + columnsPerDay * days + 1, row++, uses);
    }
    canvas.print();
    std::cout << '\n';
}

} // namespace

void showPlan() {
    // The link leads to the running executable on Linux. Messages and providers are looked for in
    // its folder, not in the current directory.
    const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path();
    // Declared before the scheduler and therefore destroyed after it: the providers have ended by
    // the time the folder is removed.
    const OwnFolder folder;
    const fs::path file = folder.path / "house.qxp";
    Scheduler scheduler(programs);
    {
        IQXSession& session = scheduler.open(file);
        plan(session.getProject());
        if (!session.save()) throw std::runtime_error("the project can't be saved");
    }
    // A new session on the same file, so the project solved below comes from storage and not from
    // the objects that plan made.
    IQXSession& session = scheduler.open(file);
    const bool opened = session.load();
    if (!opened || !session.findSolutions(true)) throw std::runtime_error("the project has no schedule");
    const IQXProject& project = session.getProject();
    // Solutions are told apart by position alone: the first holds the narrowed ranges, the second
    // the schedule found for the active profile.
    const IQXSolution& refined = *project.getSolutions().getAt(0);
    const IQXSolution& best = *project.getSolutions().getAt(1);
    std::cout << "Scheduler: a stored project of " << project.getJobs().getCount()
              << " jobs, and where each may be within 40 days\n\n";
    draw(project, refined);
    std::cout << "The shortest schedule, proven: " << timeOf(best, project.getMainJob(), durationSlot).lo
              << " days\n\n";
    draw(project, best);
}
