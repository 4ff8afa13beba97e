// What goes with an object that is destroyed, what stays, and in which order the session hears of it.

#include "scheduler/model/tests/support/StandInSession.h"
#include "scheduler/model/tests/support/checkProject.h"

#include <gtest/gtest.h>

namespace {

// Each test gets a fresh session and project. TearDown checks the whole project after every test,
// so a test whose own expectations hold still fails if a cascade leaves something unsound
// elsewhere.
class Cascades : public testing::Test {
protected:
    void TearDown() override { EXPECT_EQ(checkProject(project), ""); }

    IQXJob& job() { return project.createJob(nullptr); }

    // Types of the objects whose destruction was announced, in order.
    std::vector<TQXObjectType> destroyed() {
        std::vector<TQXObjectType> types;
        for (const auto& notification : session.taken())
            if (notification.action == atDestroy) types.push_back(notification.type);
        return types;
    }
    using Types = std::vector<TQXObjectType>;

    StandInSession session;
    // Must stay below session, since members are initialized in the order of their declaration.
    IQXProject& project = session.getProject();
};

TEST_F(Cascades, ListLosesOneJobAndAnOrderGoes) {
    IQXJob* jobs[] = {&job(), &job(), &job()};
    IQXStatement& apart = *project.addStatement(idUnsimultCC);
    // With the extra argument below, the list reads 0, 1, 2, 0: the job to be destroyed stands in
    // it twice, first and last.
    for (IQXJob* each : jobs) apart.addArg()->setObject(each);
    apart.addArg()->setObject(jobs[0]);
    IQXStatement& order = *jobs[2]->addStatement(idJobOrderCC);
    order.getArgs().getAt(firstJobArg)->setObject(jobs[0]);
    order.getArgs().getAt(secondJobArg)->setObject(jobs[1]);
    session.taken();

    EXPECT_TRUE(project.destroyJob(*jobs[0]));
    // The two otArg are the first and fourth arguments of the list, which lives on with the other
    // two. The order can't do without either of its jobs, so it goes as a whole, announced once as
    // otConstraint with no otArg of its own. The job comes last, after all that named it.
    EXPECT_EQ(destroyed(), (Types{otArg, otArg, otConstraint, otJob}));
    ASSERT_EQ(apart.getArgs().getCount(), 2);
    EXPECT_EQ(apart.getArgs().getAt(0)->getObject(), jobs[1]);
    EXPECT_EQ(jobs[2]->getStatements().getCount(), 0);
    EXPECT_EQ(project.getMainJob().getJobs().getCount(), 2);
    // The main job can't be destroyed; the call refuses and says so by its result.
    EXPECT_FALSE(project.destroyJob(project.getMainJob()));
}

TEST_F(Cascades, SubjobsStayInTheProject) {
    IQXJob& outer = job();
    IQXJob& inner = job();
    outer.attachJob(inner);
    project.destroyJob(outer);
    // Destroying the outer job moves the inner one up to the main job instead of taking it along.
    EXPECT_TRUE(project.getMainJob().isDirectSubjob(inner));
    EXPECT_FALSE(inner.isForemost());
}

// A class of the user may ask for any kind of object.
TEST_F(Cascades, StatementsGoWithWhateverTheyName) {
    IQXStatementClass& rule = project.createConstraintClass();
    rule.addParameter(ptObject);
    IQXResourcePool& pool = project.createResourcePool();
    IQXResource& resource = project.createResource(nullptr);
    IQXQuantity& quantity = project.createQuantity(nullptr);
    IQXClass& derived = project.createClass(*project.findClass(idStandardJC));
    IQXClassSlot& slot = derived.addSlot(vkPower, vtReal);
    // One statement for each of five objects, so each destruction below must lower the count by
    // exactly one. The slot has to go before the class that owns it: the other way round, one call
    // would remove two statements.
    for (IQXObject* object : std::initializer_list<IQXObject*>{&pool, &resource, &quantity, &slot, &derived})
        project.addStatement(rule).getArgs().getAt(0)->setObject(object);

    int left = 5;
    project.destroyResourcePool(pool);
    EXPECT_EQ(project.getStatements().getCount(), --left);
    project.destroyResource(resource);
    EXPECT_EQ(project.getStatements().getCount(), --left);
    project.destroyQuantity(quantity);
    EXPECT_EQ(project.getStatements().getCount(), --left);
    derived.delSlot(slot);
    EXPECT_EQ(project.getStatements().getCount(), --left);
    project.destroyClass(derived);
    EXPECT_EQ(project.getStatements().getCount(), 0);
}

TEST_F(Cascades, UsagesGoWithEitherSide) {
    IQXJob& user = job();
    IQXQuantity& stock = project.createQuantity(nullptr);
    IQXDiscrete& room = project.createDiscrete(nullptr);
    IQXResource& machine = project.createResource(nullptr);
    // Three usages of the same quantity, by a discrete, a resource and the main job, so that the
    // cascade is tried from the consumer's side and from the quantity's.
    room.attachQuantity(stock, TIValue(1), ctPerTime);
    machine.attachQuantity(stock, TIValue(1), ctPerTime);
    project.getMainJob().attachQuantity(stock, TIValue(1), ctPerTime);
    IQXDiscreteUsage& part = project.getMainJob().attachDiscrete(room, TIValue(2));
    // Listed twice under the same job on purpose: the destruction must clear every entry, not just
    // the first one found.
    user.attachDiscrete(part);
    user.attachDiscrete(part);

    // Takes the discrete's own use of the quantity, which brings three quantity usages down to
    // two, and the discrete usage with its entries in both jobs.
    project.destroyDiscrete(room);
    EXPECT_EQ(project.getQuantityUsages().getCount(), 2);
    EXPECT_EQ(project.getDiscreteUsages().getCount(), 0);
    EXPECT_EQ(project.getMainJob().getDiscretes().getCount(), 0);
    EXPECT_EQ(user.getDiscretes().getCount(), 0);
    project.destroyQuantity(stock);
    EXPECT_EQ(project.getMainJob().getQuantities().getCount(), 0);
    EXPECT_EQ(machine.getQuantities().getCount(), 0);
}

TEST_F(Cascades, OnlyUsagesGivenByTheVariableGo) {
    IQXVariable& amount = project.createVariable(vkVolume, vtReal);
    IQXQuantity& stock = project.createQuantity(nullptr);
    IQXQuantityUsage& byValue = job().attachQuantity(stock, amount, ctPerTime);
    job().attachQuantity(stock, amount, ctPerTime);
    // From here on this usage rests on the number 3, so it survives the variable. The other one
    // still takes its amount from the variable and goes, which leaves one of two.
    byValue.setConsumptionValue(TIValue(3));
    // The variable is the volume here, and that is enough for the resource usage to go with it.
    job().attachResource(project.createResource(nullptr), true, nullptr, &amount);
    project.destroyVariable(amount);
    ASSERT_EQ(project.getQuantityUsages().getCount(), 1);
    EXPECT_EQ(project.getQuantityUsages().getAt(0), &byValue);
    EXPECT_EQ(byValue.getConsumptionVariable(), nullptr);
    EXPECT_EQ(project.getResourceUsages().getCount(), 0);
}

TEST_F(Cascades, SchedulesForgetWhatIsDestroyed) {
    IQXClass& machines = project.createClass(*project.findClass(idStandardRC));
    IQXClassSlot& power = machines.addSlot(vkPower, vtReal);
    IQXVariable& volume = project.createVariable(vkVolume, vtReal);
    IQXResource& first = project.createResource(&machines);
    IQXResource& second = project.createResource(&machines);
    IQXResourcePool& pool = project.createResourcePool();
    pool.attachResource(first);
    pool.attachResource(second);
    IQXJob& user = job();
    // Names the slot as its power and the variable as its volume, so the record made from it below
    // has both to lose.
    IQXResourceUsage& pooled = user.attachResource(pool, 2, true, false, &power, &volume);
    IQXResourceUsage& direct = user.attachResource(second, true, nullptr, nullptr);

    IQXSolution& solution = project.createSolution(false);
    solution.createValues();
    IQXSolutionUsage& usage = solution.addUsage(user);
    IQXResourceUsage& record = usage.addUsage(pooled);
    // The first resource is entered twice and the second once, so destroying the first must drop
    // two entries and leave one.
    for (IQXResource* chosen : {&first, &first, &second}) record.attachResource(*chosen);
    usage.addUsage(direct);
    solution.linkUsages();

    project.destroyResource(first);
    EXPECT_EQ(record.getResources().getCount(), 1);
    project.destroyVariable(volume);
    machines.delSlot(power);
    // Unlike the usage whose amount came from a destroyed variable, the record stays and merely
    // loses its power and volume.
    EXPECT_EQ(record.getPower(), nullptr);
    EXPECT_EQ(record.getVolume(), nullptr);
    // The pooled usage goes with its pool, and its record in the schedule too. What remains is the
    // record of the direct usage, the one still found under the second resource.
    project.destroyResourcePool(pool);
    EXPECT_EQ(usage.getUsages().getCount(), 1);
    EXPECT_EQ(solution.findUsages(second)->getCount(), 1);
    project.destroyResource(second);
    EXPECT_EQ(usage.getUsages().getCount(), 0);
    project.destroyJob(user);
    EXPECT_EQ(solution.getUsages().getCount(), 0);
    EXPECT_EQ(solution.getObjects().getCount(), 3); // those of the main job
}

TEST_F(Cascades, ClassTakesItsStructsAlong) {
    IQXClass& special = project.createClass(*project.findClass(idStandardJC));
    IQXJob& one = project.createJob(&special);
    IQXJob& other = job();
    other.attachJob(one);
    // A clone is a working copy outside the project's list of jobs; it must survive the class that
    // it was made from.
    IQXJob& open = one.clone();
    session.taken();
    EXPECT_TRUE(project.destroyClass(special));
    // The job of the class goes before the class itself. The clone isn't announced, and the job
    // that had been the parent stays.
    EXPECT_EQ(destroyed(), (Types{otJob, otJobClass}));
    EXPECT_EQ(project.getJobs().getCount(), 1);
    // A dialog may still show the job.
    EXPECT_EQ(open.getBaseClass().getName(), "StdJobClass");
    EXPECT_EQ(open.getSlots().getAt(startSlot)->getName(), "Start");
    // Whoever asked for a clone has to release it.
    open.destroy();
}

TEST_F(Cascades, EmptyingKeepsWhatIsFixed) {
    // Taken before anything is added: emptying must bring the project back to exactly this,
    // predefined objects included.
    const std::string before = TQXDump::of(project);
    IQXClass& special = project.createClass(*project.findClass(idStandardJC));
    IQXJob& one = project.createJob(&special);
    one.attachResource(project.createResource(nullptr), true, nullptr, nullptr);
    project.addStatement(project.createConstraintClass());
    project.getActiveProfile()->addStatement(idMinimizeJobDurationGC)->getArgs().getAt(0)->setObject(&one);
    project.createProfile();
    project.createSolution(true).createValues();
    session.taken();

    project.init();
    const auto notifications = session.taken();
    // Everything that the emptying announces lies between this pair, so a listener can hold back
    // its updates until the end.
    EXPECT_EQ(notifications.front(), (StandInSession::Notification{atBeginUpdate, &project, otProject, nullptr}));
    EXPECT_EQ(notifications.back(), (StandInSession::Notification{atEndUpdate, &project, otProject, nullptr}));
    EXPECT_EQ(TQXDump::of(project), before);
}

TEST_F(Cascades, ForeignObjectIsNotDestroyed) {
    StandInSession other;
    // The solution belongs to the project of another session, so the call must refuse and leave it
    // where it is.
    EXPECT_FALSE(project.destroySolution(other.getProject().createSolution(false)));
    EXPECT_EQ(other.getProject().getSolutions().getCount(), 1);
}

} // namespace
