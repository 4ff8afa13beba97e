// The kinds of the model one by one: what a new object holds, how copies behave, who is told of a change.

#include "scheduler/model/TQXEnum.h"
#include "scheduler/model/tests/support/StandInSession.h"

#include <gtest/gtest.h>

namespace {

// Each test gets a session and project of its own, so automatic names start afresh: the first job
// is Job1 and the second Job2, which several tests below rely on.
class Objects : public testing::Test {
protected:
    // A null class gives a job of the standard job class, with its three slots of start, finish
    // and duration. A slot added to that class later therefore appears in such a job too.
    IQXJob& job() { return project.createJob(nullptr); }

    // The actions sent since the last call, as one text: 1 copy, 3 attach, 5 change...
    std::string actions() {
        std::string all;
        // Codes are joined with nothing between them, so "22" stands for two notifications of
        // action 2. The text can be read back only while every code has a single digit.
        for (const auto& notification : session.taken()) all += std::to_string(notification.action);
        return all;
    }

    // Copies each name into a string of its own, in the order in which the container is walked.
    // Comparing the result with a list therefore checks order as well as content.
    static std::vector<std::string> names(const auto& components) {
        std::vector<std::string> all;
        for (const auto& component : components) all.emplace_back(component.getName().view());
        return all;
    }

    // Must stay declared before project: members are initialised in order of declaration, and the
    // reference below is taken from this session.
    StandInSession session;
    IQXProject& project = session.getProject();
};
using Names = std::vector<std::string>;

TEST_F(Objects, ProjectStartsWithItsFixedObjects) {
    EXPECT_EQ(names(project.getConstraintClasses()),
              (Names{"JobsOrder", "UnsimultaneousJobs", "ConveyerJobs", "FreeHand", "PDFreeHand"}));
    EXPECT_EQ(names(project.getConstraintClasses(project.getMainJob())), (Names{"StructFreeHand", "StructPDFreeHand"}));
    EXPECT_EQ(names(project.getConstraintClasses(*project.findClass("StdJobClass"))),
              (Names{"ClassFreeHand", "ClassPDFreeHand"}));
    EXPECT_EQ(names(project.getGoalClasses()), (Names{"Minimize", "Maximize", "MinimizeJobDuration"}));
    EXPECT_EQ(project.findStatementClass(idMinimizeGC)->getName(), "Minimize");
    EXPECT_EQ(project.getJobs().getCount(), 0);
    EXPECT_EQ(project.getMainJob().getName(), "MainJob");
    EXPECT_EQ(project.getMainJob().getSlots().getAt(startSlot)->getValue().asString(), "0");
    EXPECT_EQ(project.getActiveProfile()->getName(), "DefaultProfile");

    // The predefined class, constraint class, profile and slot all refuse to be removed. The
    // refusal is a false result and not an exception, so a caller has to look at it.
    EXPECT_FALSE(project.destroyClass(*project.findClass("StdJobClass")));
    EXPECT_FALSE(project.destroyConstraintClass(*project.findStatementClass(idJobOrderCC)));
    EXPECT_FALSE(project.destroyProfile(*project.getActiveProfile()));
    EXPECT_FALSE(
        project.findClass(idStandardJC)->delSlot(*project.findClass(idStandardJC)->getSlots().getAt(startSlot)));

    const std::string before = TQXDump::of(project);
    // Creating the fixed objects a second time must add and change nothing. The dumps before and
    // after are compared as a whole, so a duplicate or a reset value would show.
    project.createPredefinedObjects();
    EXPECT_EQ(TQXDump::of(project), before);
}

// Stores of other projects and installations name them.
TEST_F(Objects, PredefinedIdentifiersNeverChange) {
    EXPECT_EQ(idJobOrderCC.asString(), "{00000001-0016-3000-8000-000000000001}");
    EXPECT_EQ(project.findClass(TUid("{00000003-0010-3000-8000-000000000001}"))->getName(), "StdCResClass");
    // A slot identifier is unique only within its class: the start slot of the job class and the
    // capacity slot of the discrete class share one. Looking up a slot by identifier therefore
    // needs the identifier of its owner as well.
    EXPECT_EQ(TUid(idStandardJC_StartSlot), TUid(idStandardDC_CapacitySlot));
    EXPECT_NE(TUid(idJobOrderCC), TUid(idStandardJC));
}

TEST_F(Objects, EnumerationsNameEveryChoice) {
    EXPECT_EQ(names(project.getVariableTypes(vkTime)), (Names{"Integer", "Interval integer"}));
    EXPECT_EQ(project.getVariableTypes(vkCommon).getCount(), 7);
    EXPECT_EQ(names(project.getConsumptionTypes().getValues()), (Names{"Per Time", "All At Start", "All At Finish"}));
    const IQXStatementClass& order = *project.findStatementClass(idJobOrderCC);
    // The defaults of the two slot parameters differ on purpose of the rule: 1 is the finish of
    // the first job and 0 the start of the second, so a new order statement reads as finish before
    // start.
    EXPECT_EQ(project.findParameter(order, "FirstJobSlot")->getEnum()->getDefaultIndex(), 1);
    EXPECT_EQ(project.findParameter(order, "SecondJobSlot")->getEnum()->getDefaultIndex(), 0);
    EXPECT_EQ(project.findParameter(order, "Lag")->getEnum(), nullptr);
    EXPECT_EQ(TQXEnum(etJobRelation).getDefaultIndex(), 2);
    // Three consumption types are named above, with indices 0 to 2. Index 3 is one past the end
    // and gives an empty name instead of failing.
    EXPECT_EQ(TQXEnumValue(etConsumptionType, 3).getName(), "");
}

// A clone is a working copy: it is edited unseen, handed back through copy, and then destroyed by
// whoever asked for it. It bears the same identifiers as its original, down to the slots, so an
// identifier alone does not tell the two apart.
TEST_F(Objects, CloneKeepsIdentifiersAndIsSilent) {
    IQXJob& original = job();
    session.taken();
    IQXJob& clone = original.clone();
    EXPECT_EQ(clone.getID(), original.getID());
    EXPECT_EQ(clone.getSlots().getAt(durationSlot)->getID(), original.getSlots().getAt(durationSlot)->getID());
    clone.getSlots().getAt(durationSlot)->setValue(TIValue(7));
    clone.addStatement(idStructPlandefCC);
    clone.setTightSubjobs(true);
    // Setting a value, adding a statement and changing a flag on the clone send nothing, and the
    // original still counts as default. Listeners would otherwise react to edits that may yet be
    // dropped.
    EXPECT_EQ(session.taken().size(), 0u);
    EXPECT_TRUE(original.isDefault());
    EXPECT_FALSE(clone.isDefault());

    original.copy(clone);
    // The plain integer 7 was turned into an interval integer by the slot, hence the reading
    // through lo.
    EXPECT_EQ(original.getSlots().getAt(durationSlot)->getValue().asIInt().lo, 7);
    clone.destroy();
}

TEST_F(Objects, RefusedNameChangesNothing) {
    IQXJob& first = job();
    IQXJob& second = job();
    session.taken();
    // Three reasons to refuse: the name belongs to the other job, it is empty, or it holds a
    // space. The old name stays and nobody is notified.
    for (const char* name : {"Job1", "", "two words"}) {
        EXPECT_FALSE(second.setName(name)) << name;
        EXPECT_EQ(second.getName(), "Job2");
    }
    EXPECT_EQ(actions(), "");
    // Setting the name a job already has succeeds, but is no change and sends nothing. The check
    // for duplicates must therefore leave out the job itself.
    EXPECT_TRUE(second.setName("Job2"));
    EXPECT_EQ(actions(), "");
    EXPECT_TRUE(second.setName("Welding"));
    EXPECT_EQ(actions(), "2");
    EXPECT_EQ(project.findJob("Welding"), &second);
    EXPECT_EQ(project.findJob("Job2"), nullptr);

    // A store may hold a name twice: the second one is repaired, and the project needs saving.
    session.loading = true;
    // The first job holds Job1, so the second gets a free name instead of a refusal. Job2 is free
    // again because the second job had become Welding, and the first job keeps its name.
    EXPECT_TRUE(second.setName("Job1"));
    EXPECT_EQ(second.getName(), "Job2");
    EXPECT_TRUE(project.isModified());
    EXPECT_EQ(first.getName(), "Job1");
}

TEST_F(Objects, PropertiesAreFoundByExactName) {
    IQXJob& owner = job();
    TIValue& added = owner.addProperty("Colour", TIValue(3));
    // Adding a property that exists returns the one already there, so references to its value stay
    // good and the count does not grow. Only the spelling with a small letter makes a second
    // property.
    EXPECT_EQ(&owner.addProperty("Colour"), &added);
    owner.addProperty("colour");
    EXPECT_EQ(owner.getProperties().getCount(), 2);
    EXPECT_TRUE(owner.delProperty("Colour"));
    // The second deletion finds nothing and returns false. The other spelling is untouched and
    // moves up to index 0; it was added without a value and so is undefined.
    EXPECT_FALSE(owner.delProperty("Colour"));
    EXPECT_EQ(owner.getProperties().getAt(0)->getName(), "colour");
    EXPECT_TRUE(owner.findProperty("colour")->isUndefined());
}

TEST_F(Objects, WalkIsNotDisturbedByLookups) {
    std::vector<const IQXJob*> made;
    for (int i = 0; i < 40; ++i) made.push_back(&job());
    std::vector<const IQXJob*> seen;
    for (const IQXJob& at : project.getJobs()) {
        seen.push_back(&at);
        // Both lookups run in the middle of the walk and go to other places in the list, the first
        // job and the last. If the list kept one shared position for walking and searching, jobs
        // would be skipped or seen twice.
        project.findJob("Job1");
        project.getJobs().getNext(made.back()->getID());
    }
    EXPECT_EQ(seen, made);

    const auto& jobs = project.getJobs();
    // Neighbours are found from an identifier. Past either end, for an identifier that is not
    // there and for an index outside 0 to 39, the answer is null.
    EXPECT_EQ(jobs.getNext(made[20]->getID()), made[21]);
    EXPECT_EQ(jobs.getPrev(made[20]->getID()), made[19]);
    EXPECT_EQ(jobs.getPrev(made.front()->getID()), nullptr);
    EXPECT_EQ(jobs.getNext(made.back()->getID()), nullptr);
    EXPECT_EQ(jobs.find(TUid()), nullptr);
    EXPECT_EQ(jobs.getAt(-1), nullptr);
    EXPECT_EQ(jobs.getAt(40), nullptr);
}

TEST_F(Objects, FirstOfSeveralEqualKeysCounts) {
    std::vector<IQXResource*> resources;
    for (int i = 0; i < 30; ++i) resources.push_back(&project.createResource(nullptr));
    IQXResource& twin = resources[25]->clone();
    const TUid id = resources[3]->getID();
    // Resources 3 and 25 now share an identifier, and the earlier one is found. When 3 then takes
    // the identifier that 25 had at first, which the twin kept, 25 is left as the only holder and
    // must turn up. An index that forgets the key as soon as one holder leaves would fail here.
    resources[25]->setID(id);
    EXPECT_EQ(project.findResource(id), resources[3]);
    resources[3]->setID(twin.getID());
    EXPECT_EQ(project.findResource(id), resources[25]);

    // Dialogs rename through copy, which checks nothing.
    twin.setName("Crane");
    resources[25]->copy(twin);
    resources[7]->copy(twin);
    // Resource 25 got the name first, yet 7 is found: what counts is the place in the project, not
    // the order of renaming. Once 7 is destroyed, 25 takes over.
    EXPECT_EQ(project.findResource("Crane"), resources[7]);
    EXPECT_TRUE(project.destroyResource(*resources[7]));
    EXPECT_EQ(project.findResource("Crane"), resources[25]);
    twin.destroy();
}

TEST_F(Objects, ClassSlotsReachOwnStructsOnly) {
    IQXClass& base = *project.findClass(idStandardJC);
    IQXClass& derived = project.createClass(base);
    IQXJob& plain = job();
    IQXJob& special = project.createJob(&derived);
    // The derived class took its three slots when it was created. A slot added to the base
    // afterwards reaches the jobs of the base class, here plain with its fourth slot, but neither
    // the derived class nor its jobs.
    IQXClassSlot& slot = base.addSlot(vkVolume, vtInteger);
    EXPECT_EQ(plain.getSlots().getCount(), 4);
    EXPECT_EQ(special.getSlots().getCount(), 3);
    EXPECT_EQ(derived.getSlots().getCount(), 3);
    EXPECT_EQ(derived.getBaseClass(), TUid(idStandardJC));

    // Name and type are those of the class slot; the value is the job's own.
    IQXSlot& own = *plain.getSlots().getAt(3);
    own.setValue(TIValue(5));
    session.taken();
    slot.setName("Weight");
    // Two notifications, one for the slot of the class and one for that of plain. The job of the
    // derived class has no such slot and stays silent.
    EXPECT_EQ(actions(), "22");
    EXPECT_EQ(own.getName(), "Weight");
    slot.setType(vtReal);
    EXPECT_EQ(actions(), "55");
    EXPECT_EQ(own.getValue().getType(), TIValue::ttReal);
    // A change of type converts the job's value instead of clearing it: the integer 5 becomes the
    // real 5.
    EXPECT_EQ(own.getValue().asReal(), 5);
    // The value of a class slot is only what new jobs start with. Plain keeps its 5, while a job
    // created afterwards gets 9.
    slot.setValue(TIValue(9));
    EXPECT_EQ(own.getValue().asReal(), 5);
    EXPECT_EQ(job().getSlots().getAt(3)->getValue().asReal(), 9);

    IQXVariable& edited = slot.clone();
    edited.setType(vtIntervalInteger);
    // Taking over an edited copy must reach the slots of the jobs just as setType on the class
    // slot does, or their values would keep the former type.
    slot.copy(edited);
    edited.destroy();
    EXPECT_EQ(own.getValue().getType(), TIValue::ttIInt);

    IQXJob& clone = plain.clone();
    // Removing the class slot also takes it from the working copy of the job, which was cloned
    // with four slots. It would otherwise be left with a slot whose class slot is gone.
    EXPECT_TRUE(base.delSlot(slot));
    EXPECT_EQ(plain.getSlots().getCount(), 3);
    EXPECT_EQ(clone.getSlots().getCount(), 3);
    clone.destroy();
}

TEST_F(Objects, DerivedClassOwnsDistinctStatements) {
    IQXClass& base = project.createClass(*project.findClass(idStandardRC));
    IQXStatement& rule = *base.addStatement(idClassPlandefCC);
    rule.setName("Rule1");
    IQXClass& derived = project.createClass(base);
    // The derived class holds a copy of the rule with an identifier of its own and the next free
    // name, since Rule1 is taken. Its compound is the derived class, so destroying the base
    // removes Rule1 and leaves Rule2 in place.
    IQXStatement& copy = *derived.getStatements().getAt(0);
    EXPECT_NE(copy.getID(), rule.getID());
    EXPECT_EQ(copy.getName(), "Rule2");
    EXPECT_EQ(copy.getCompound(), static_cast<IQXCompound*>(&derived));
    project.destroyClass(base);
    EXPECT_EQ(project.findStatement("Rule2"), &copy);
    EXPECT_EQ(project.findStatement("Rule1"), nullptr);
}

TEST_F(Objects, SlotsAreFoundByNameAndByIdentifier) {
    IQXClass& jobs = *project.findClass(idStandardJC);
    IQXJob& owner = job();
    // A job may bear the name of a class.
    owner.setName("StdJobClass");
    // With equal names, findVariable prefers the slot of the class, while findSlot looks among the
    // jobs. With equal identifiers, further down, findVariable prefers the job, so the two forms
    // of findVariable settle a tie in opposite ways.
    EXPECT_EQ(project.findVariable("StdJobClass", "Start"), jobs.getSlots().getAt(startSlot));
    EXPECT_EQ(project.findVariable(owner.getID(), idStandardJC_StartSlot), owner.getSlots().getAt(startSlot));
    EXPECT_EQ(project.findVariable(idStandardJC, idStandardJC_StartSlot), jobs.getSlots().getAt(startSlot));
    EXPECT_EQ(project.findSlot("StdJobClass", "Finish"), owner.getSlots().getAt(finishSlot));
    EXPECT_EQ(owner.getSlots().getAt(startSlot)->getStructID(), owner.getID());

    // Equal identifiers on both sides: the struct counts.
    owner.setID(idStandardJC);
    EXPECT_EQ(project.findVariable(idStandardJC, idStandardJC_StartSlot), owner.getSlots().getAt(startSlot));
    IQXVariable& variable = project.createVariable(vkPower, vtReal);
    // A variable of the project has no owner, so the owner's place is left blank in both lookups.
    EXPECT_EQ(project.findVariable(TUid(), variable.getID()), &variable);
    EXPECT_EQ(project.findVariable("", variable.getName()), &variable);
}

TEST_F(Objects, TypeChangeKeepsWhatHasAValue) {
    IQXVariable& variable = project.createVariable(vkCommon, vtInteger);
    variable.setValue(TIValue(5));
    variable.setType(vtReal);
    EXPECT_EQ(variable.getValue().asReal(), 5);
    variable.setType(vtInteger);
    variable.setValue(TIValue(0));
    variable.setType(vtReal);
    // A 5 survives the change from integer to real, but a 0 counts as no value and comes out
    // undefined. Code that changes a type cannot expect a zero to be kept.
    EXPECT_TRUE(variable.getValue().isUndefined());
}

TEST_F(Objects, StatementsStartByTheirClass) {
    IQXStatement& order = *project.addStatement(idJobOrderCC);
    std::string values;
    // An object argument prints as a dash because it has no value to show; the others print their
    // default. The six arguments thus give one text, in which a wrong order or a wrong default is
    // seen at once.
    for (const IQXArg& arg : order.getArgs())
        values += arg.getType() == artObject ? "- " : std::string(arg.getValue().asString().view()) + " ";
    EXPECT_EQ(values, "- 1 0 0 - 0 "); // Finish, lag 0, LE, Start
    EXPECT_FALSE(order.checkArgs());
    EXPECT_EQ(getLastError()->messageId, 10002);
    EXPECT_FALSE(order.getArgs().getAt(0)->checkArg());
    EXPECT_EQ(getLastError()->caption, "Check Arg");
    // An order statement has a fixed set of arguments and refuses another one. It passes the check
    // only when both of its jobs are set; everything else has a default.
    EXPECT_EQ(order.addArg(), nullptr);
    order.getArgs().getAt(firstJobArg)->setObject(&job());
    order.getArgs().getAt(secondJobArg)->setObject(&job());
    EXPECT_TRUE(order.checkArgs());

    IQXStatement& apart = *project.addStatement(idUnsimultCC);
    EXPECT_EQ(apart.getArgs().getCount(), 0);
    apart.addArg()->setObject(&job());
    // The statement on jobs that must not overlap starts empty and grows by one argument per call.
    // An argument added but not yet given an object makes the whole check fail.
    apart.addArg();
    EXPECT_FALSE(apart.checkArgs());
    apart.getArgs().getAt(1)->setObject(&job());
    EXPECT_TRUE(apart.checkArgs());

    IQXStatement& text = *project.addStatement(idPlandefCC);
    dstring model;
    EXPECT_TRUE(text.setModel("Job1.Start > 5;", false));
    EXPECT_EQ(text.getModel(model, false), "Job1.Start > 5;");
    // A class identifier that the project does not know gives null and no statement.
    EXPECT_EQ(project.addStatement(TUid(77, 22, 0, 1)), nullptr);
}

TEST_F(Objects, ParametersReachTheProjectsStatements) {
    IQXStatementClass& rule = project.createConstraintClass();
    IQXStatement& use = project.addStatement(rule);
    // The statement exists before its class has any parameters. Each one added, retyped or deleted
    // must be carried over to the arguments of statements already in use, so that the two lists
    // stay in step.
    IQXParameter& who = rule.addParameter(ptObject);
    IQXParameter& amount = rule.addParameter(ptValue);
    amount.setValue(TIValue(2.5));
    ASSERT_EQ(use.getArgs().getCount(), 2);
    EXPECT_EQ(use.getArgs().getAt(1)->getType(), artValue);
    who.setType(ptValue);
    EXPECT_EQ(use.getArgs().getAt(0)->getType(), artValue);
    EXPECT_TRUE(rule.delParameter(who));
    // A parameter of another class is refused. After the deletion before it, the argument for
    // amount has moved from index 1 to 0 and still points to the same parameter.
    EXPECT_FALSE(rule.delParameter(*project.findStatementClass(idJobOrderCC)->getParameters().getAt(0)));
    ASSERT_EQ(use.getArgs().getCount(), 1);
    EXPECT_EQ(use.getArgs().getAt(0)->getParameter(), &amount);
}

TEST_F(Objects, NestedJobStaysUnderTheMainJob) {
    IQXJob& outer = job();
    IQXJob& inner = job();
    IQXJob& innermost = job();
    outer.attachJob(inner);
    inner.attachJob(innermost);
    // Nesting does not take a job out of the main job: inner stays a direct subjob there and
    // merely stops being foremost. isSubjob looks down through all levels, isDirectSubjob through
    // one.
    EXPECT_TRUE(project.getMainJob().isDirectSubjob(inner));
    EXPECT_FALSE(inner.isForemost());
    EXPECT_TRUE(outer.isSubjob(innermost));
    EXPECT_FALSE(outer.isDirectSubjob(innermost));

    // A circle is refused wherever it would close.
    session.taken();
    // Three ways to close a circle: over two levels, onto itself, and by putting the main job
    // under one of its own. Each is dropped without a notification.
    innermost.attachJob(outer);
    outer.attachJob(outer);
    inner.attachJob(project.getMainJob());
    EXPECT_EQ(actions(), "");
    EXPECT_FALSE(innermost.isSubjob(outer));
    // Copy could bring the circle in by another way: the list of outer holds inner, which already
    // holds innermost. The list of innermost therefore stays empty.
    innermost.copy(outer);
    EXPECT_EQ(innermost.getJobs().getCount(), 0);

    outer.detachJob(inner);
    EXPECT_TRUE(inner.isForemost());
    EXPECT_TRUE(project.getMainJob().isSubjob(innermost));
}

TEST_F(Objects, DeepNestingNeedsNoStack) {
    IQXJob* outermost = &job();
    IQXJob* at = outermost;
    // Makes a chain of 20001 jobs, each inside the one before. Attaching, the search over all
    // levels and the clearing away at the end of the test have to work by loops, as one call per
    // level could use up the stack.
    for (int i = 0; i < 20000; ++i) {
        IQXJob& next = job();
        at->attachJob(next);
        at = &next;
    }
    EXPECT_TRUE(outermost->isSubjob(*at));
    EXPECT_FALSE(at->isSubjob(*outermost));
}

TEST_F(Objects, AttachingAResourceTellsEachStep) {
    IQXJob& user = job();
    IQXResource& resource = project.createResource(nullptr);
    session.taken();
    IQXResourceUsage& usage = user.attachResource(resource, false, nullptr, nullptr);
    // One action 0, four changes and the attachment come in this order. The attachment is told
    // last, when the usage is already filled in.
    EXPECT_EQ(actions(), "055553");
    EXPECT_EQ(usage.getName(), "");
    EXPECT_FALSE(usage.isExclusive());
    EXPECT_TRUE(user.isAttached(resource));
    user.detachResource(usage);
    EXPECT_EQ(actions(), "4");
    // Detaching does not destroy the usage: the project still finds it by its identifier, and the
    // reference stays usable.
    EXPECT_EQ(project.findResourceUsage(usage.getID()), &usage);
}

TEST_F(Objects, UsagesFollowPoolsAndTargets) {
    IQXResourcePool& pool = project.createResourcePool();
    IQXResource& early = project.createResource(nullptr);
    IQXResource& late = project.createResource(nullptr);
    pool.attachResource(early);
    IQXResourceUsage& usage = job().attachResource(pool, 2, true, false, nullptr, nullptr);
    pool.attachResource(late);
    // The usage was made when the pool held one resource. A resource that joins later must list it
    // too, since the usage asks for any 2 of the pool.
    EXPECT_EQ(late.getResourceUsages().getAt(0), &usage);
    EXPECT_EQ(usage.getQuantity(), 2);

    // Editing a working copy of the pool shows only when it is taken over.
    IQXResourcePool& edited = pool.clone();
    edited.detachResource(early);
    EXPECT_EQ(early.getResourceUsages().getCount(), 1);
    pool.copy(edited);
    edited.destroy();
    EXPECT_EQ(early.getResourceUsages().getCount(), 0);
    EXPECT_EQ(late.getResourceUsages().getCount(), 1);

    // Moving the usage from the pool to a single resource takes it off the pool and off every
    // resource that had it only through the pool. The quantity of 2 goes back to 0.
    usage.setResource(&early);
    EXPECT_EQ(pool.getResourceUsages().getCount(), 0);
    EXPECT_EQ(late.getResourceUsages().getCount(), 0);
    EXPECT_EQ(early.getResourceUsages().getAt(0), &usage);
    EXPECT_EQ(usage.getQuantity(), 0);
}

TEST_F(Objects, PoolHasThePowerSlotsOfAllItsResources) {
    IQXClass& base = project.createClass(*project.findClass(idStandardRC));
    base.addSlot(vkCommon, vtString);
    IQXClassSlot& power = base.addSlot(vkPower, vtReal);
    IQXResourcePool& pool = project.createResourcePool();
    EXPECT_EQ(pool.getPowerSlots().getCount(), 0);
    pool.attachResource(project.createResource(&base));
    pool.attachResource(project.createResource(&project.createClass(base)));
    ASSERT_EQ(pool.getPowerSlots().getCount(), 1);
    // The second resource is of a derived class with its own copy of the slot, yet it counts as
    // the same one, and the slot of the base is returned. The string slot is left out because it
    // is not of the power kind.
    EXPECT_EQ(pool.getPowerSlots().getAt(0), &power);
    pool.attachResource(project.createResource(nullptr));
    // The standard resource lacks the slot, so nothing is common to all three any more and the
    // list becomes empty.
    EXPECT_EQ(pool.getPowerSlots().getCount(), 0);
}

TEST_F(Objects, BreaksConvertTheirValues) {
    IQXQuantity& stock = project.createQuantity(nullptr);
    session.taken();
    IQXBreak& item = stock.addBreak(TIValue(10), TIValue(5.5));
    EXPECT_EQ(actions(), "5");
    EXPECT_EQ(item.getTime().getType(), TIValue::ttIInt);
    // Plain numbers are stored as intervals whose ends are equal: 10 as an interval integer and
    // 5.5 as an interval real from 5.5 to 5.5.
    EXPECT_EQ(item.getTime().asIInt().hi, 10);
    EXPECT_EQ(item.getAddition().asIReal().lo, 5.5);
    EXPECT_EQ(item.getAddition().asIReal().hi, 5.5);
    IQXQuantity& other = project.createQuantity(nullptr);
    EXPECT_FALSE(other.delBreak(item));
    other.addBreak();
    other.addBreak();
    // Copy replaces the breaks and does not add to them: two empty ones give way to the single one
    // of stock, identifier included.
    other.copy(stock);
    ASSERT_EQ(other.getBreaks().getCount(), 1);
    EXPECT_EQ(other.getBreaks().getAt(0)->getID(), item.getID());
    EXPECT_TRUE(stock.delBreak(item));
}

TEST_F(Objects, ConsumptionIsWhatWasSetLast) {
    IQXQuantity& stock = project.createQuantity(nullptr);
    IQXVariable& amount = project.createVariable(vkVolume, vtReal);
    IQXQuantityUsage& usage = job().attachQuantity(stock, TIValue(3), ctAllAtStart);
    EXPECT_EQ(usage.getType(), qutValue);
    EXPECT_EQ(usage.getConsumptionVariable(), nullptr);
    usage.setConsumptionVariable(amount);
    EXPECT_EQ(usage.getType(), qutVariable);
    usage.setConsumptionValue(TIValue(4));
    EXPECT_EQ(usage.getType(), qutValue);
    // Setting a value switches the type back but keeps the variable. Whoever reads the consumption
    // has to ask for the type first, as a variable that is present need not be in use.
    EXPECT_EQ(usage.getConsumptionVariable(), &amount);

    IQXDiscrete& first = project.createDiscrete(nullptr);
    IQXDiscrete& second = project.createDiscrete(nullptr);
    IQXDiscreteUsage& part = job().attachDiscrete(first, amount);
    part.setDiscrete(&second);
    EXPECT_EQ(first.getDiscreteUsages().getCount(), 0);
    EXPECT_EQ(second.getDiscreteUsages().getAt(0), &part);
    session.taken();
    // Setting the target it already has is no change and sends nothing.
    part.setDiscrete(&second);
    EXPECT_EQ(actions(), "");
}

TEST_F(Objects, ProfileKnowsItsDefaults) {
    IQXProfile& profile = project.createProfile();
    EXPECT_TRUE(profile.isDefault());
    profile.setHeuristic(htJobShop, true);
    EXPECT_FALSE(profile.isDefault());
    session.taken();
    profile.setHeuristic(static_cast<TQXHeuristicType>(4), true);
    EXPECT_EQ(actions(), "");
    profile.addStatement(idMinimizeJobDurationGC)->setName("Fast");
    profile.setAccuracyDigits(2);
    // A goal that belongs to a profile is found through the project as well, but only as a goal
    // and not as a constraint.
    EXPECT_EQ(project.findGoal("Fast"), profile.getStatements().getAt(0));
    EXPECT_EQ(project.findConstraint("Fast"), nullptr);
    // Brings back every default at once: the heuristic, the digits and the added goal all have to
    // go for the profile to count as default.
    profile.init();
    EXPECT_TRUE(profile.isDefault());
}

TEST_F(Objects, SolutionListsChosenResources) {
    IQXResourcePool& pool = project.createResourcePool();
    IQXResource* resources[3];
    for (IQXResource*& resource : resources) pool.attachResource(*(resource = &project.createResource(nullptr)));
    IQXJob& user = job();
    IQXResourceUsage& usage = user.attachResource(pool, 2, true, false, nullptr, nullptr);

    IQXSolution& solution = project.createSolution(false);
    solution.createValues();
    EXPECT_EQ(solution.getObjects().getCount(), 6);
    user.getSlots().getAt(startSlot)->setValue(TIValue(8));
    // createValues took the values as they were. The 8 set afterwards stays in the project, and
    // the solution still says 0.
    EXPECT_EQ(solution.findObject(*user.getSlots().getAt(startSlot))->asIInt().lo, 0);
    EXPECT_EQ(solution.findObject(user), nullptr);

    IQXResourceUsage& record = solution.addUsage(user).addUsage(usage);
    // The choice is filed in the solution's own record. The usage in the project keeps an empty
    // list, as checked below.
    record.attachResource(*resources[0]);
    record.attachResource(*resources[2]);
    // Comes after the last attachment and before the lookups, which read what is linked here.
    // Resource 1 was not chosen and gives null, not an empty list, so callers must test the
    // pointer.
    solution.linkUsages();
    EXPECT_EQ(solution.findUsages(*resources[0])->getAt(0), &record);
    EXPECT_EQ(solution.findUsages(*resources[1]), nullptr);
    EXPECT_EQ(solution.findUsages(*resources[2])->getAt(0), &record);
    EXPECT_EQ(solution.findUsages(user)->getCount(), 1);
    EXPECT_EQ(solution.findUsages(project.getMainJob()), nullptr);
    EXPECT_EQ(usage.getResources().getCount(), 0);
    EXPECT_EQ(project.createSolution(true).getName(), "Refined");
}

TEST_F(Objects, ProviderIsAPlugIn) {
    TExtensionRegistry registry;
    registry.loadExtension("qxmem32.so");
    ASSERT_EQ(registry.getExtensions().getCount(), 1);
    const auto& provider = dynamic_cast<const IQXDataProvider&>(*registry.getExtensions().getAt(0));
    EXPECT_EQ(provider.getID(), 1);
    EXPECT_FALSE(provider.canCreate() || provider.canRead() || provider.canWrite());
    EXPECT_EQ(provider.getDefaultParams().getCount(), 0);

    // A session's copy of a parameter refuses what the provider's own refuses.
    struct Strict : TQXParam {
        // A negative position means that the text was not found, so "plan.qxp" is accepted and
        // "secret=1" is refused.
        bool checkValue(const dstring& text) const override { return text.find("secret") < 0; }
        // Copying the list has to go through this call. A copy made as a plain TQXParam would lose
        // the check above and accept any text.
        TQXParam* clone() const override { return new Strict(*this); }
    };
    TQXParams params;
    TQXParam& file = params.append(new Strict);
    file.name = "FileName";
    const TQXParams copy = params;
    EXPECT_TRUE(params.getAt(0)->setValue("plan.qxp"));
    EXPECT_EQ(copy.getAt(0)->getValue(), "");
    EXPECT_FALSE(TQXParams(copy).getAt(0)->setValue("secret=1"));
    EXPECT_TRUE(CompareParamName()(file, "FileName"));
    EXPECT_FALSE(CompareParamName()(file, "filename"));
}

} // namespace
