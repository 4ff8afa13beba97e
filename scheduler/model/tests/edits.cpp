// Whatever a planner does and in whatever order: every reference in the project stays sound.

#include "scheduler/model/tests/support/StandInSession.h"
#include "scheduler/model/tests/support/checkProject.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

namespace {

// Edits a project at random. Each edit is one that a window or a store can make.
class Planner {
public:
    // The same seed gives the same edits again with the same standard library, which is what makes
    // a reported failure repeatable.
    explicit Planner(unsigned seed) : random(seed) {}
    // Releases the copies still open. The body of a destructor runs before the members go, so the
    // session is still there for them.
    ~Planner() {
        for (const auto& release : copies) release();
    }

    // Carries out one edit and returns its name, so that a failed check can say what came just
    // before it.
    std::string edit() {
        const auto& [name, action, weight] = choose();
        action(*this);
        return name;
    }

    StandInSession session;
    IQXProject& project = session.getProject();

private:
    // The action is a plain function pointer, so its lambda can't capture anything and reaches all
    // state through the Planner. The weight is a share relative to the sum of all weights, not a
    // percentage.
    struct Edit {
        const char* name;
        void (*action)(Planner&);
        int weight;
    };
    static const std::vector<Edit> edits;

    // From 0 to n - 1. n must be at least 1, as the distribution needs a range that isn't empty.
    int below(int n) { return std::uniform_int_distribution<int>(0, n - 1)(random); }
    bool chance(int percent) { return below(100) < percent; }

    // Draws an edit in proportion to its weight by subtracting weights until the number drops
    // below zero. With 12, 8 and 4 in front, a draw of 11 gives the first edit, 12 to 19 the
    // second and 20 to 23 the third.
    const Edit& choose() {
        int total = 0;
        for (const Edit& edit : edits) total += edit.weight;
        int left = below(total);
        for (const Edit& edit : edits)
            if ((left -= edit.weight) < 0) return edit;
        // Not reached, since the draw is below the sum of the weights; it just gives every path a
        // result.
        return edits.front();
    }

    template <class I>
    I* any(IQXContainer<I>& list) {
        return list.getCount() ? list.getAt(below(list.getCount())) : nullptr;
    }

    IQXJob* anyJob() { return any(project.getJobs()); }
    IQXStruct* anyStruct() {
        switch (below(4)) {
        case 0:
            return any(project.getDiscretes());
        case 1:
            return any(project.getQuantities());
        case 2:
            return any(project.getResources());
        default:
            // The main job isn't in getJobs, so it is offered separately: a tenth of this quarter,
            // or one draw in forty.
            return chance(10) ? &project.getMainJob() : anyJob();
        }
    }
    // Callers use the result without a test, so none of these four lists may ever run empty.
    IQXClass* anyClass() {
        switch (below(4)) {
        case 0:
            return any(project.getJobClasses());
        case 1:
            return any(project.getDiscreteClasses());
        case 2:
            return any(project.getQuantityClasses());
        default:
            return any(project.getResourceClasses());
        }
    }
    // A variable of the project in 40 of 100 draws, a class slot in 12 (a fifth of the other 60)
    // and a slot of a struct in 48. Null if the chosen place has none.
    IQXVariable* anyVariable() {
        if (chance(40)) return any(project.getVariables());
        if (chance(20)) return any(anyClass()->getSlots());
        IQXStruct* owner = anyStruct();
        return owner ? any(owner->getSlots()) : nullptr;
    }
    // Null when the chosen list is empty, so edits also try references that name nothing.
    IQXObject* anyObject() {
        switch (below(6)) {
        case 0:
            return anyVariable();
        case 1:
            return any(project.getResourcePools());
        case 2:
            return any(project.getResourceUsages());
        case 3:
            return anyClass();
        default:
            return anyStruct();
        }
    }
    IQXCompound* anyCompound() {
        switch (below(6)) {
        case 0:
            return anyClass();
        case 1:
            return any(project.getProfiles());
        case 2:
            return anyStruct();
        case 3:
            return any(project.getConstraintClasses());
        default:
            return &project;
        }
    }
    // Null also stands for a usage without a power slot, so callers pass it on untested.
    IQXClassSlot* anyPower() {
        IQXResource* resource = any(project.getResources());
        return resource ? any(resource->getPowerSlots()) : nullptr;
    }

    // A working copy that a dialog keeps open while the project changes.
    template <class I>
    void keep(I& copy) {
        // Wrapping the call hides the type, so one list can hold copies of every kind. The capture
        // refers to the object itself, not to the parameter, and stays valid after this method
        // returns.
        copies.push_back([&copy] { copy.destroy(); });
    }

    template <class I>
    void copyOrClone(IQXContainer<I>& list) {
        I* object = any(list);
        if (!object) return;
        if (chance(30)) {
            // The second draw can't be null, as the list has just yielded an object. It may yield
            // the same one, so copying an object onto itself is tried too.
            object->copy(*any(list));
            return;
        }
        I& copy = object->clone();
        copy.setName("Edited" + dstring(below(20)));
        // Written back or not, the copy stays open, and later edits may change or destroy its
        // original first.
        if (chance(70)) object->copy(copy);
        keep(copy);
    }

    std::mt19937 random;
    std::vector<std::function<void()>> copies;
};

// The lambdas may use private members of Planner because they stand in the initializer of its
// static member.
const std::vector<Planner::Edit> Planner::edits = {
    {"create a job", [](Planner& p) { p.project.createJob(p.chance(50) ? p.any(p.project.getJobClasses()) : nullptr); },
     12},
    {"create a resource", [](Planner& p) { p.project.createResource(p.any(p.project.getResourceClasses())); }, 8},
    {"create a discrete", [](Planner& p) { p.project.createDiscrete(p.any(p.project.getDiscreteClasses())); }, 4},
    {"create a quantity",
     [](Planner& p) {
         p.project.createQuantity(p.any(p.project.getQuantityClasses())).addBreak(TIValue(1), TIValue(2));
     },
     4},
    {"create a pool", [](Planner& p) { p.project.createResourcePool(); }, 3},
    {"create a variable", [](Planner& p) { p.project.createVariable(vkVolume, vtIntervalReal); }, 4},
    {"derive a class", [](Planner& p) { p.project.createClass(*p.anyClass()); }, 3},
    {"create a constraint class",
     [](Planner& p) {
         IQXStatementClass& item = p.project.createConstraintClass();
         // None to three parameters, so classes without any occur as well.
         for (int i = p.below(4); i > 0; --i) item.addParameter(TQXParameterType(p.below(3)));
     },
     2},
    {"add a class slot",
     [](Planner& p) { p.anyClass()->addSlot(p.chance(50) ? vkPower : vkCommon, TQXVariableType(p.below(7))); }, 4},
    {"change a class slot",
     [](Planner& p) {
         IQXClassSlot* slot = p.any(p.anyClass()->getSlots());
         if (slot && !slot->isPredefined()) slot->setType(TQXVariableType(p.below(7)));
     },
     3},
    {"delete a class slot",
     [](Planner& p) {
         IQXClass* owner = p.anyClass();
         // Predefined slots are drawn here too, unlike in the change above, so delSlot has to cope
         // with being asked for one.
         if (IQXClassSlot* slot = p.any(owner->getSlots())) owner->delSlot(*slot);
     },
     3},
    {"rename",
     [](Planner& p) {
         // The cast gives null both for no object and for one that isn't a component. With just 50
         // names, duplicates are bound to turn up.
         if (auto* component = dynamic_cast<IQXComponent*>(p.anyObject()))
             component->setName("Name" + dstring(p.below(50)));
     },
     10},
    {"nest a job",
     [](Planner& p) {
         // The second draw is sure to find a job, since the first did. It may be the same job or
         // one that already contains it, so attachJob gets to see requests for a cycle.
         if (IQXJob* job = p.anyJob()) job->attachJob(*p.anyJob());
     },
     12},
    {"take a job out",
     [](Planner& p) {
         IQXJob* job = p.anyJob();
         IQXJob* subjob = job ? p.any(job->getJobs()) : nullptr;
         if (subjob) job->detachJob(*subjob);
     },
     4},
    {"use a resource",
     [](Planner& p) {
         IQXJob* job = p.anyJob();
         IQXResource* resource = p.any(p.project.getResources());
         // The power slot may come from another resource than the one used, and both it and the
         // volume may be null.
         if (job && resource) job->attachResource(*resource, p.chance(50), p.anyPower(), p.anyVariable());
     },
     16},
    {"use a pool",
     [](Planner& p) {
         IQXJob* job = p.anyJob();
         IQXResourcePool* pool = p.any(p.project.getResourcePools());
         if (!job || !pool) return;
         IQXResourceUsage& usage = job->attachResource(*pool, 2, true, false, p.anyPower(), p.anyVariable());
         // Chosen among the pool's own members; an empty pool leaves the usage without a choice.
         if (IQXResource* resource = p.any(pool->getResources())) usage.attachResource(*resource);
     },
     12},
    {"list a usage again",
     [](Planner& p) {
         IQXResourceUsage* usage = p.any(p.project.getResourceUsages());
         IQXJob* job = p.anyJob();
         // One usage may thus stand under several jobs, or more than once under the same job.
         if (usage && job) job->attachResource(*usage);
     },
     2},
    {"change what is used",
     [](Planner& p) {
         IQXResourceUsage* usage = p.any(p.project.getResourceUsages());
         if (!usage) return;
         // Moves a usage between single resources and pools. If the list drawn from is empty,
         // setResource gets null.
         if (p.chance(50))
             usage->setResource(p.any(p.project.getResources()));
         else
             usage->setResource(p.any(p.project.getResourcePools()));
     },
     8},
    {"join a pool",
     [](Planner& p) {
         IQXResourcePool* pool = p.any(p.project.getResourcePools());
         IQXResource* resource = p.any(p.project.getResources());
         if (pool && resource) pool->attachResource(*resource);
     },
     8},
    {"leave a pool",
     [](Planner& p) {
         IQXResourcePool* pool = p.any(p.project.getResourcePools());
         IQXResource* resource = pool ? p.any(pool->getResources()) : nullptr;
         if (resource) pool->detachResource(*resource);
     },
     4},
    {"take of a discrete",
     [](Planner& p) {
         IQXJob* job = p.anyJob();
         IQXDiscrete* discrete = p.any(p.project.getDiscretes());
         IQXVariable* amount = p.anyVariable();
         if (!job || !discrete) return;
         if (amount && p.chance(50))
             job->attachDiscrete(*discrete, *amount);
         else
             job->attachDiscrete(*discrete, TIValue(2)).setDiscrete(p.any(p.project.getDiscretes()));
     },
     10},
    {"consume a quantity",
     [](Planner& p) {
         IQXStruct* consumer = p.anyStruct();
         IQXQuantity* quantity = p.any(p.project.getQuantities());
         IQXVariable* amount = p.anyVariable();
         if (!consumer || !quantity) return;
         if (amount && p.chance(50))
             consumer->attachQuantity(*quantity, *amount, ctAllAtStart);
         else
             consumer->attachQuantity(*quantity, TIValue(1.5), ctPerTime);
     },
     10},
    {"write a statement",
     [](Planner& p) {
         IQXCompound* compound = p.anyCompound();
         // One statement in five is of a goal class. The cast is there because getGoalClasses
         // gives a const list, while any takes a mutable one.
         IQXStatementClass* item =
             p.any(p.chance(80) ? p.project.getConstraintClasses()
                                : const_cast<IQXObjectContainer<IQXStatementClass>&>(p.project.getGoalClasses()));
         // Classes made by the user are tried on the project alone; classes, structs and profiles
         // get statements of predefined classes.
         if (!compound || (compound != &p.project && !item->isPredefined())) return;
         IQXStatement& statement = compound->addStatement(*item);
         for (int i = p.below(4); i > 0; --i) statement.addArg();
         for (IQXArg& arg : statement.getArgs())
             if (arg.getType() == artObject) arg.setObject(p.anyObject());
     },
     14},
    {"find a schedule",
     [](Planner& p) {
         // At most four schedules stand at a time: with four, this edit does nothing until one is
         // destroyed.
         if (p.project.getSolutions().getCount() > 3) return;
         IQXSolution& solution = p.project.createSolution(p.chance(30));
         solution.createValues();
         // A refined solution gets values but no usages.
         if (solution.isRefined()) return;
         solution.createUsages();
         for (IQXSolutionUsage& usage : solution.getUsages())
             for (const IQXResourceUsage& used : usage.getJob()->getResources()) {
                 // A usage may have been set to no resource by an earlier edit; there is nothing
                 // to record for it.
                 if (!used.getResource()) continue;
                 IQXResourceUsage& record = usage.addUsage(used);
                 // For a pool, the record names all its current members as chosen. A usage of a
                 // single resource needs no such list.
                 if (auto* pool = dynamic_cast<const IQXResourcePool*>(used.getResource()))
                     for (const IQXResource& resource : pool->getResources())
                         record.attachResource(const_cast<IQXResource&>(resource));
             }
         // Comes last, once every record has its resources.
         solution.linkUsages();
     },
     3},
    {"copy a job", [](Planner& p) { p.copyOrClone(p.project.getJobs()); }, 5},
    {"copy a resource", [](Planner& p) { p.copyOrClone(p.project.getResources()); }, 4},
    {"copy a discrete", [](Planner& p) { p.copyOrClone(p.project.getDiscretes()); }, 2},
    {"copy a quantity", [](Planner& p) { p.copyOrClone(p.project.getQuantities()); }, 2},
    {"copy a pool", [](Planner& p) { p.copyOrClone(p.project.getResourcePools()); }, 3},
    {"copy a class",
     [](Planner& p) {
         IQXClass* item = p.anyClass();
         IQXClass& copy = item->clone();
         // Written back without a new name, unlike in copyOrClone.
         if (p.chance(50)) item->copy(copy);
         p.keep(copy);
     },
     2},
    {"copy a statement",
     [](Planner& p) {
         IQXStatement* statement = p.any(p.project.getStatements());
         if (!statement) return;
         IQXStatement& copy = statement->clone();
         if (p.chance(50)) statement->copy(copy);
         p.keep(copy);
     },
     3},
    {"close a dialog",
     [](Planner& p) {
         if (p.copies.empty()) return;
         // Closes a copy at random, not the latest: the chosen one trades places with the last, so
         // that pop_back removes it.
         std::swap(p.copies[p.below(int(p.copies.size()))], p.copies.back());
         // Has to run before the entry is dropped, since destroying the closure alone wouldn't
         // release the copy.
         p.copies.back()();
         p.copies.pop_back();
     },
     12},
    {"destroy a job",
     [](Planner& p) {
         if (IQXJob* job = p.anyJob()) p.project.destroyJob(*job);
     },
     8},
    {"destroy a resource",
     [](Planner& p) {
         if (IQXResource* resource = p.any(p.project.getResources())) p.project.destroyResource(*resource);
     },
     4},
    {"destroy a discrete",
     [](Planner& p) {
         if (IQXDiscrete* discrete = p.any(p.project.getDiscretes())) p.project.destroyDiscrete(*discrete);
     },
     3},
    {"destroy a quantity",
     [](Planner& p) {
         if (IQXQuantity* quantity = p.any(p.project.getQuantities())) p.project.destroyQuantity(*quantity);
     },
     3},
    {"destroy a pool",
     [](Planner& p) {
         if (IQXResourcePool* pool = p.any(p.project.getResourcePools())) p.project.destroyResourcePool(*pool);
     },
     2},
    {"destroy a usage",
     [](Planner& p) {
         // Up to one usage of each kind. Each is drawn after the destruction before it, so nothing
         // that went along with the previous one can be picked.
         if (IQXResourceUsage* usage = p.any(p.project.getResourceUsages())) p.project.destroyResourceUsage(*usage);
         if (IQXQuantityUsage* usage = p.any(p.project.getQuantityUsages())) p.project.destroyQuantityUsage(*usage);
         if (IQXDiscreteUsage* usage = p.any(p.project.getDiscreteUsages())) p.project.destroyDiscreteUsage(*usage);
     },
     3},
    {"destroy a variable",
     [](Planner& p) {
         if (IQXVariable* variable = p.any(p.project.getVariables())) p.project.destroyVariable(*variable);
     },
     3},
    {"destroy a class", [](Planner& p) { p.project.destroyClass(*p.anyClass()); }, 2},
    {"destroy a constraint class",
     [](Planner& p) { p.project.destroyConstraintClass(*p.any(p.project.getConstraintClasses())); }, 2},
    {"destroy a schedule",
     [](Planner& p) {
         if (IQXSolution* solution = p.any(p.project.getSolutions())) p.project.destroySolution(*solution);
     },
     2},
    {"change profiles",
     [](Planner& p) {
         // The new profile comes first, so there is sure to be one to destroy. The draw may hit
         // the one just made active.
         p.project.setActiveProfile(p.project.createProfile());
         p.project.destroyProfile(*p.any(p.project.getProfiles()));
     },
     1},
};

// Twelve runs of 1500 edits, 18,000 in all, with the whole project checked after each one. A fault
// is thus reported with the edit that caused it, and the assertion ends the test there, before
// further edits build on a broken project.
TEST(Edits, LeaveEveryReferenceSound) {
    for (unsigned seed = 1; seed <= 12; ++seed) {
        Planner planner(seed);
        // Nothing here looks at the notifications, and thousands of edits would pile them up.
        planner.session.recording = false;
        for (int i = 0; i < 1500; ++i) {
            const std::string edit = planner.edit();
            const std::string fault = checkProject(planner.project);
            ASSERT_EQ(fault, "") << "seed " << seed << ", edit " << i << ": " << edit;
        }
        // Copies may still be open at this point; they are released when the planner goes at the
        // end of the round, so they must outlast the emptying too.
        planner.project.init();
        ASSERT_EQ(checkProject(planner.project), "") << "emptied, seed " << seed;
        // Counts can't be negative, so a sum of zero means that both lists are empty.
        EXPECT_EQ(planner.project.getJobs().getCount() + planner.project.getMainJob().getJobs().getCount(), 0);
        EXPECT_EQ(planner.project.getStatements().getCount() + planner.project.getResourceUsages().getCount(), 0);
        // The predefined ones remain, while those that the edits created are gone.
        EXPECT_EQ(planner.project.getConstraintClasses().getCount(), 5);
    }
}

} // namespace
