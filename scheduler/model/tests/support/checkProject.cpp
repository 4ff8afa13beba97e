/*
 * Checks the cross references of a project by first gathering the addresses of its objects and
 * then walking its lists again. Each relation is followed from one end and compared with what the
 * other end answers, and pointers must lead to a gathered object. The first requirement that fails
 * throws, and the exception's text becomes the answer of checkProject. The gathering has to come
 * first, as the later steps rest on its sets.
 */
#include "scheduler/model/tests/support/checkProject.h"

#include <algorithm>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>
#include <vector>

namespace {

// Serves one run over a project that does not change meanwhile, since it keeps plain addresses. A
// second run would append the compounds and structs once more.
class ProjectCheck {
public:
    explicit ProjectCheck(const IQXProject& project) : project(project) {}

    void run() {
        // Without this step alive would turn down every pointer but null. The checks after it only
        // read, so their order just decides which of several faults is told.
        collect();
        for (const IQXCompound* compound : compounds) checkStatements(*compound);
        checkJobs();
        checkStructs();
        checkUsages();
        checkSolutions();
        checkLookups();
    }

private:
    // The object given as the place is asked for its type and perhaps its name, so it must be a
    // living one. Callers therefore pass the holder of a doubtful reference, not its target. A
    // message starts like "lost sub-job (type 3" and goes on with the name if the object is a
    // component.
    void require(bool sound, const char* what, const IQXObject& where) const {
        if (sound) return;
        std::ostringstream text;
        text << what << " (type " << where.getObjectType();
        if (const auto* component = dynamic_cast<const IQXComponent*>(&where)) text << " " << component->getName();
        throw std::runtime_error(text.str() + ")");
    }

    // Null is sound: it says that there is nothing.
    bool alive(const IQXObject* object) const { return !object || objects.contains(object); }

    template <class I>
    void add(const IQXContainer<I>& list) {
        // Takes the elements of the list alone; what they hold in turn, such as slots, has to be
        // added separately.
        for (const I& object : list) objects.insert(&object);
    }

    // Besides the address this notes the compound for checkStatements, and makes its statements
    // known as objects.
    void add(const IQXCompound& compound) {
        objects.insert(&compound);
        compounds.push_back(&compound);
        add(compound.getStatements());
    }

    void add(const IQXStruct& item) {
        // The cast picks the overload for compounds; without it this method would call itself for
        // ever.
        add(static_cast<const IQXCompound&>(item));
        structs.push_back(&item);
        add(item.getSlots());
    }

    void collect() {
        // Here and below the casts name the overload that is meant: a compound brings its
        // statements, a struct its slots as well.
        add(static_cast<const IQXCompound&>(project));
        for (const auto* classes : {&project.getJobClasses(), &project.getDiscreteClasses(),
                                    &project.getQuantityClasses(), &project.getResourceClasses()})
            for (const IQXClass& item : *classes) {
                add(static_cast<const IQXCompound&>(item));
                // Classes go in as compounds, which leaves out their slots. checkStructs needs
                // them, as it looks up the class slot behind each slot.
                add(item.getSlots());
            }
        for (const IQXStatementClass& item : project.getConstraintClasses()) {
            add(static_cast<const IQXCompound&>(item));
            add(item.getParameters());
        }
        for (const IQXProfile& profile : project.getProfiles()) add(static_cast<const IQXCompound&>(profile));
        add(static_cast<const IQXStruct&>(project.getMainJob()));
        for (const IQXJob& job : project.getJobs()) add(static_cast<const IQXStruct&>(job));
        for (const IQXDiscrete& discrete : project.getDiscretes()) add(static_cast<const IQXStruct&>(discrete));
        for (const IQXQuantity& quantity : project.getQuantities()) add(static_cast<const IQXStruct&>(quantity));
        for (const IQXResource& resource : project.getResources()) add(static_cast<const IQXStruct&>(resource));
        // From here on the objects are gathered by address alone; their statements and slots, if
        // they have such, are not walked.
        add(project.getResourcePools());
        add(project.getVariables());
        add(project.getDiscreteUsages());
        add(project.getQuantityUsages());
        add(project.getResourceUsages());
        // The values and usage records inside a solution are not gathered. checkSolutions looks at
        // what they point to instead.
        add(project.getSolutions());
    }

    void checkStatements(const IQXCompound& compound) const {
        for (const IQXStatement& statement : compound.getStatements()) {
            const IQXStatementClass& item = statement.getBaseClass();
            require(statement.getCompound() == &compound, "statement of another compound", statement);
            // The search by identifier must lead back to the very same class, so a class hidden by
            // another with the same identifier fails too.
            require(project.findStatementClass(item.getID()) == &item, "statement of a lost class", statement);
            // Other types may have any number of arguments: a list, for instance, can hold three
            // jobs for a single parameter.
            if (item.getType() == stFixed)
                require(statement.getArgs().getCount() == item.getParameters().getCount(), "arguments", statement);
            for (const IQXArg& arg : statement.getArgs()) {
                require(&arg.getStatement() == &statement, "argument of another statement", statement);
                require(arg.getParameter() && &arg.getParameter()->getClass() == &item, "lost parameter", statement);
                // A null object passes, as it does for an argument that holds a value or has not
                // been filled.
                require(alive(arg.getObject()), "argument with a lost object", statement);
            }
        }
    }

    void checkJobs() const {
        // One map serves all starting points, so a job reached from several of them is walked
        // once.
        std::map<const IQXJob*, int> state; // 1 while its sub-jobs are visited, 2 afterwards
        for (const IQXJob& job : project.getJobs()) visit(job, state);
        visit(project.getMainJob(), state);
    }

    // Goes down into the sub-jobs first. If A holds B and B holds A, both are at 1 when A is met
    // again, and that is the circle. A job met again at 2 was finished on another path and is no
    // fault. The reference into the map stays valid during the recursion, because a std::map does
    // not move its entries.
    void visit(const IQXJob& job, std::map<const IQXJob*, int>& state) const {
        int& at = state[&job];
        require(at != 1, "jobs nested in a circle", job);
        if (at == 2) return;
        at = 1;
        for (const IQXJob& subjob : job.getJobs()) {
            // Asked before the descent, so that a lost job is not entered.
            require(alive(&subjob), "lost sub-job", job);
            visit(subjob, state);
        }
        state[&job] = 2;
        for (const IQXDiscreteUsage& usage : job.getDiscretes()) require(alive(&usage), "lost discrete usage", job);
        for (const IQXResourceUsage& usage : job.getResources()) require(alive(&usage), "lost resource usage", job);
    }

    void checkStructs() const {
        for (const IQXStruct* item : structs) {
            const IQXClass& type = item->getBaseClass();
            require(alive(&type), "struct of a lost class", *item);
            // The main job is excused from having as many slots as its class; the checks on each
            // single slot still hold for it.
            const bool main = item == static_cast<const IQXStruct*>(&project.getMainJob());
            require(main || item->getSlots().getCount() == type.getSlots().getCount(), "slots of the class", *item);
            for (const IQXSlot& slot : item->getSlots()) {
                require(&slot.getStruct() == item, "slot of another struct", *item);
                require(alive(&slot.getBaseSlot()), "slot without class slot", *item);
                require(&slot.getBaseSlot().getClass() == &type, "slot of another class", *item);
                // The two types are separate enums that share their codes, hence the comparison as
                // integers.
                require(int(slot.getValue().getType()) == int(slot.getType()), "slot value of another type", *item);
            }
            for (const IQXQuantityUsage& usage : item->getQuantities()) require(alive(&usage), "lost usage", *item);
        }
    }

    using Usages = std::multiset<const IQXResourceUsage*>;
    // Counts repetitions, so a usage that a list holds twice does not pass for one that it holds
    // once.
    static Usages listed(const IQXContainer<IQXResourceUsage>& usages) {
        Usages all;
        for (const IQXResourceUsage& usage : usages) all.insert(&usage);
        return all;
    }

    // Works out from the project's own lists of usages what each discrete, pool and resource
    // should list, then compares the two. A missing entry shows up as well as one too many.
    void checkUsages() const {
        for (const IQXQuantityUsage& usage : project.getQuantityUsages()) {
            require(alive(usage.getStruct()) && alive(usage.getQuantity()), "quantity usage", usage);
            require(alive(usage.getConsumptionVariable()), "consumption variable", usage);
            // The line before lets a null variable pass; this one allows that just for a
            // consumption given as a value.
            require(usage.getType() == qutValue || usage.getConsumptionVariable(), "consumption by nothing", usage);
        }
        std::map<const IQXObject*, std::set<const IQXDiscreteUsage*>> ofDiscrete;
        for (const IQXDiscreteUsage& usage : project.getDiscreteUsages()) {
            require(alive(usage.getJob()) && alive(usage.getDiscrete()), "discrete usage", usage);
            require(alive(usage.getConsumptionVariable()), "consumption variable", usage);
            require(usage.getType() == dutValue || usage.getConsumptionVariable(), "consumption by nothing", usage);
            ofDiscrete[usage.getDiscrete()].insert(&usage);
        }
        for (const IQXDiscrete& discrete : project.getDiscretes()) {
            std::set<const IQXDiscreteUsage*> usages;
            for (const IQXDiscreteUsage& usage : discrete.getDiscreteUsages())
                require(usages.insert(&usage).second, "usage listed twice", discrete);
            // A discrete without usages gets an empty set from the map here, and so has to list
            // none.
            require(usages == ofDiscrete[&discrete], "usages of a discrete", discrete);
        }

        std::map<const IQXObject*, Usages> expected;
        for (const IQXResourceUsage& usage : project.getResourceUsages()) {
            require(alive(usage.getJob()) && alive(usage.getResource()), "resource usage", usage);
            require(alive(usage.getPower()) && alive(usage.getVolume()), "power or volume", usage);
            for (const IQXResource& resource : usage.getResources())
                require(alive(&resource), "chosen resource", usage);
            // The key is whatever the usage names, a single resource or a pool.
            expected[usage.getResource()].insert(&usage);
        }
        // Pools come before resources, because each hands its usages on to its members. In the
        // sample project the weld job uses "Lathe" directly and the paint job uses the pool of
        // both machines: "Lathe" must list two usages, the other machine one. The resources chosen
        // within a usage add nothing here.
        for (const IQXResourcePool& pool : project.getResourcePools()) {
            require(listed(pool.getResourceUsages()) == expected[&pool], "usages of a pool", pool);
            for (const IQXResource& resource : pool.getResources()) {
                require(alive(&resource), "resource of a pool", pool);
                expected[&resource].insert(expected[&pool].begin(), expected[&pool].end());
            }
        }
        for (const IQXResource& resource : project.getResources())
            require(listed(resource.getResourceUsages()) == expected[&resource], "usages of a resource", resource);
    }

    void checkSolutions() const {
        for (const IQXSolution& solution : project.getSolutions()) {
            // An object may have several values in the list. The search is compared with the first
            // of them, since it can answer just one address.
            std::set<const IQXObject*> met;
            for (const IQXSolutionValue& value : solution.getObjects()) {
                require(value.getObject() && alive(value.getObject()), "value of a lost object", solution);
                if (met.insert(value.getObject()).second)
                    require(solution.findObject(*value.getObject()) == &value.getValue(), "value not found", solution);
            }
            std::map<const IQXResource*, Usages> expected;
            for (const IQXSolutionUsage& usage : solution.getUsages()) {
                // Stricter than alive alone: here null is a fault too, and the job is needed for
                // the search on the next line.
                require(usage.getJob() && alive(usage.getJob()), "usages of a lost job", solution);
                require(solution.getUsage(*usage.getJob()), "usages not found", solution);
                for (const IQXResourceUsage& record : usage.getUsages()) {
                    require(record.getResource() && alive(record.getResource()), "use of a lost resource", solution);
                    require(alive(record.getJob()), "use by a lost job", solution);
                    require(alive(record.getPower()) && alive(record.getVolume()), "power or volume", solution);
                    for (const IQXResource& resource : record.getResources()) {
                        require(alive(&resource), "lost chosen resource", solution);
                        // Unlike in checkUsages, a record for a pool counts at the resources
                        // chosen for it and not at all members of the pool.
                        expected[&resource].insert(&record);
                    }
                    // A record for a single resource counts at that resource, even when no choice
                    // is listed.
                    if (record.getType() == rutResource)
                        expected[dynamic_cast<const IQXResource*>(record.getResource())].insert(&record);
                }
            }
            for (const IQXResource& resource : project.getResources()) {
                const auto* usages = solution.findUsages(resource);
                // Null from findUsages stands for an empty list, which is right if no record
                // refers to the resource.
                require((usages ? listed(*usages) : Usages()) == expected[&resource], "usages by resource", solution);
            }
        }
    }

    // What an index answers must be what a walk over the list finds first.
    template <class I, class Find>
    void checkList(const IQXObjectContainer<I>& list, Find find) const {
        // Compares each object with all others, so the time grows with the square of the list. If
        // two jobs share a name, the index must answer the earlier one for both. Both pointers are
        // set after the inner loop, since the object at least matches itself.
        for (const I& object : list) {
            const I* byID = nullptr;
            const I* byName = nullptr;
            for (const I& other : list) {
                if (!byID && other.getID() == object.getID()) byID = &other;
                if (!byName && other.getName() == object.getName()) byName = &other;
            }
            require(list.find(object.getID()) == byID, "found by identifier", object);
            require(find(object.getName()) == byName, "found by name", object);
        }
    }

    void checkLookups() const {
        checkList(project.getJobs(), [&](const dstring& name) { return project.findJob(name); });
        checkList(project.getResources(), [&](const dstring& name) { return project.findResource(name); });
        checkList(project.getQuantities(), [&](const dstring& name) { return project.findQuantity(name); });
        checkList(project.getDiscretes(), [&](const dstring& name) { return project.findDiscrete(name); });
        checkList(project.getVariables(), [&](const dstring& name) { return project.findVariable(name); });
        checkList(project.getStatements(), [&](const dstring& name) { return project.findStatement(project, name); });
        // Asks for some answer and not for this very statement, unlike the check of the list
        // above.
        for (const IQXStatement& statement : project.getStatements())
            require(project.findConstraint(statement.getName()) != nullptr, "found in the project", statement);
    }

    const IQXProject& project;
    // Filled by collect and constant afterwards. Keeping all addresses as IQXObject pointers lets
    // objects of different kinds share one set.
    std::set<const IQXObject*> objects;
    std::vector<const IQXCompound*> compounds;
    std::vector<const IQXStruct*> structs;
};

} // namespace

// Other kinds of exception than runtime errors pass through to the caller.
std::string checkProject(const IQXProject& project) {
    try {
        ProjectCheck(project).run();
        return {};
    } catch (const std::runtime_error& fault) {
        return fault.what();
    }
}
