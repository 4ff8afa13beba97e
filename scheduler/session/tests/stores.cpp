// Whatever a planner does: a copy of the project and what comes back from its file are the project itself.

#include "scheduler/session/tests/support/OpenSession.h"

#include <random>
#include <set>
#include <unistd.h>

namespace {

class Stores : public OpenSession {
protected:
    void SetUp() override {
        place = std::filesystem::temp_directory_path() / ("stores" + std::to_string(getpid()) + ".qxp");
    }
    void TearDown() override { std::filesystem::remove(place); }

    int below(int n) { return std::uniform_int_distribution<int>(0, n - 1)(random); }

    template <class I>
    I* any(IQXContainer<I>& list) {
        return list.getCount() ? list.getAt(below(list.getCount())) : nullptr;
    }

    // Standard classes, with which every list of classes begins, can't be changed.
    template <class I>
    I* anyOwn(IQXContainer<I>& list) {
        I* item = any(list);
        return item && !item->isPredefined() ? item : nullptr;
    }

    void edit(IQXProject& project);

    // The project as its file gives it back.
    std::string stored(IQXProject& project) {
        IQXSession& session = open(file);
        session.getParams().getAt(0)->setValue(place.c_str());
        EXPECT_TRUE(project.save(session.getParams()));
        EXPECT_TRUE(session.load());
        EXPECT_FALSE(session.getProject().isModified()) << "something got another name";
        return TQXDump::of(session.getProject());
    }

    std::mt19937 random;
    std::filesystem::path place;
};

void Stores::edit(IQXProject& project) {
    IQXJob& job = project.getJobs().getCount() ? *any(project.getJobs()) : project.createJob(nullptr);
    IQXResource* resource = any(project.getResources());
    IQXResourcePool* pool = any(project.getResourcePools());
    IQXVariable* variable = below(2) ? any(project.getVariables()) : any(job.getSlots());
    switch (below(22)) {
    case 0:
    case 1:
        project.createJob(any(project.getJobClasses()));
        break;
    case 2:
        project.createResource(any(project.getResourceClasses()));
        break;
    case 3:
        project.createResourcePool();
        break;
    case 4:
        project.createDiscrete(nullptr);
        project.createQuantity(nullptr).addBreak(TIValue(3), TIValue(4.5));
        break;
    case 5:
        project.createVariable(vkCommon, TQXVariableType(below(7))).setValue(TIValue(below(9)));
        break;
    case 6:
        project.createClass(*any(below(2) ? project.getJobClasses() : project.getResourceClasses()));
        break;
    case 7:
        if (IQXClass* item = anyOwn(project.getJobClasses())) item->addSlot(vkVolume, TQXVariableType(below(7)));
        if (IQXClass* item = anyOwn(project.getResourceClasses())) item->addSlot(vkPower, vtInteger);
        break;
    case 8:
        if (IQXClass* item = anyOwn(project.getJobClasses()))
            item->addStatement(idClassPlandefCC)->setModel("Duration >= 0;", true);
        break;
    case 9: {
        IQXStatementClass& rule = project.createConstraintClass();
        rule.addParameter(ptObject).setSubType(otJob);
        rule.addParameter(ptValue).getValue().setType(TIValue::ttInt);
        rule.addStatement(idUserPlandefCC)->setModel("Parameter2 > 3;", true);
        break;
    }
    case 10:
        if (IQXStatementClass* rule = anyOwn(project.getConstraintClasses()))
            project.addStatement(*rule).getArgs().getAt(0)->setObject(&job);
        break;
    case 11:
        order(project, job, *any(project.getJobs()), below(5));
        break;
    case 12:
        project.addStatement(idUnsimultCC)->addArg()->setObject(&job);
        break;
    case 13:
        job.addStatement(idStructPlandefCC)->setModel(job.getName() + ".Start >= 5;", true);
        break;
    case 14:
        job.attachJob(*any(project.getJobs()));
        break;
    case 15:
        if (resource) job.attachResource(*resource, below(2), any(resource->getPowerSlots()), variable);
        break;
    case 16:
        if (pool && resource) pool->attachResource(*resource);
        if (pool) job.attachResource(*pool, below(3), below(2), below(2), nullptr, variable);
        break;
    case 17:
        if (IQXDiscrete* discrete = any(project.getDiscretes()); discrete && variable)
            job.attachDiscrete(*discrete, *variable);
        break;
    case 18:
        if (IQXQuantity* quantity = any(project.getQuantities()))
            job.attachQuantity(*quantity, TIValue(2.5), TQXConsumptionType(below(3)));
        break;
    case 19:
        any(job.getSlots())->setValue(TIValue(below(99)));
        job.setName("Name" + dstring(below(30)));
        break;
    case 20:
        if (below(2)) project.destroyJob(job);
        break;
    case 21: {
        IQXProfile& profile = project.createProfile();
        if (variable) profile.addStatement(idMinimizeGC)->getArgs().getAt(0)->setObject(variable);
        project.setActiveProfile(profile);
        break;
    }
    }
}

TEST_F(Stores, KeepTheNameThatTheMainJobGaveUp) {
    IQXProject& project = open(file).getProject();
    project.getMainJob().setName("House");
    project.createResource(nullptr).setName("MainJob");
    EXPECT_EQ(stored(project), TQXDump::of(project));
}

TEST_F(Stores, GiveBackWhatTheyGot) {
    for (int round = 0; round < 30; ++round) {
        random.seed(round);
        IQXSession& session = open(file);
        IQXProject& project = session.getProject();
        for (int i = 0; i < 200; ++i) edit(project);
        const std::string dump = TQXDump::of(project);
        IQXSession& copy = open(file);
        copy.copyFrom(session);
        ASSERT_EQ(TQXDump::of(copy.getProject()), dump) << round;
        ASSERT_EQ(stored(project), dump) << round;

        // A project that was put into another twice has no name or identifier twice.
        IQXProject& all = copy.getProject();
        copy.appendFrom(session, any(all.getJobs()));
        for (int i = 0; i < 50; ++i) edit(all);
        copy.appendFrom(session, nullptr);
        std::set<std::string> names, identifiers;
        for (const IQXJob& job : all.getJobs()) {
            EXPECT_TRUE(names.insert(job.getName().str()).second) << job.getName();
            EXPECT_TRUE(identifiers.insert(job.getID().asString().str()).second) << job.getName();
        }
        ASSERT_EQ(stored(all), TQXDump::of(all)) << round;
        vm.initSessions();
    }
}

} // namespace
