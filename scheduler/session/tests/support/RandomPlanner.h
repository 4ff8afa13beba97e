/*
 * Draws all its choices from one seeded generator, so the same seed and the same calls build the
 * same project again. edit() makes one random change at a time and is meant to be called many
 * times. addHardThings() then goes over what the edits have made, fills it with awkward texts and
 * values and adds solutions, so it finds more to do after the edits than before them. Both pick
 * their objects through any(), which gives null for an empty list.
 */
#pragma once

#include "scheduler/model/TQXUid.h"
#include "scheduler/model/model.h"
#include "scheduler/model/visit.h"

#include <bit>
#include <cstdint>
#include <random>

// Builds a project at random, of everything that a planner can do with it.
class RandomPlanner {
public:
    RandomPlanner(IQXProject& project, unsigned seed) : random(seed), project(project) {}

    void edit();
    // Texts and values that stores find hard, in every place that takes them.
    void addHardThings();

    // Gives 0 to n - 1, so n has to be at least 1; a distribution from 0 to -1 is not allowed.
    int below(int n) { return std::uniform_int_distribution<int>(0, n - 1)(random); }

    template <class I>
    I* any(IQXContainer<I>& list) {
        // For an empty list no number is drawn either. Callers check for null unless the list is
        // known to hold something.
        return list.getCount() ? list.getAt(below(list.getCount())) : nullptr;
    }

private:
    dstring hardText();
    TIValue hardValue(int type);
    double hardReal();
    void addSolution();

    // Each draw moves the generator on, so adding or removing one changes everything that follows
    // for the same seed.
    std::mt19937 random;
    IQXProject& project;
};

inline void RandomPlanner::edit() {
    // The cases below use job without a check and dereference any(project.getJobs()), so an empty
    // list gets a job first.
    IQXJob& job = project.getJobs().getCount() ? *any(project.getJobs()) : project.createJob(nullptr);
    // These three are drawn before the choice is made and may be null, which the cases that use
    // them have to allow for.
    IQXResource* resource = any(project.getResources());
    IQXResourcePool* pool = any(project.getResourcePools());
    // Half of the time a variable of the project, which may not exist, and otherwise a slot of the
    // job.
    IQXVariable* variable = below(2) ? any(project.getVariables()) : any(job.getSlots());
    // Creating a job has two of the 22 numbers and so twice the chance of any other change.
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
        // The value is a whole number from 0 to 8 whatever type was drawn, so the variable also
        // gets values of a type other than its own.
        project.createVariable(vkCommon, TQXVariableType(below(7))).setValue(TIValue(below(9)));
        break;
    case 6:
        project.createClass(*any(below(2) ? project.getJobClasses() : project.getResourceClasses()));
        break;
    case 7:
        any(project.getJobClasses())->addSlot(vkVolume, TQXVariableType(below(7)));
        any(project.getResourceClasses())->addSlot(vkPower, vtInteger);
        break;
    case 8:
        any(project.getJobClasses())->addStatement(idClassPlandefCC)->setModel("Duration >= 0;", true);
        break;
    case 9: {
        IQXStatementClass& rule = project.createConstraintClass();
        // The first parameter takes a job and the second a whole number. Neither gets a name here,
        // and the text below refers to the second as Parameter2.
        rule.addParameter(ptObject).setSubType(otJob);
        rule.addParameter(ptValue).getValue().setType(TIValue::ttInt);
        rule.addStatement(idUserPlandefCC)->setModel("Parameter2 > 3;", true);
        break;
    }
    case 10:
        // Only the classes made by case 9 pass this test, and their first parameter takes a job,
        // so the argument fits.
        if (IQXStatementClass* rule = any(project.getConstraintClasses()); !rule->isPredefined())
            project.addStatement(*rule).getArgs().getAt(0)->setObject(&job);
        break;
    case 11:
        if (auto& args = project.addStatement(idJobOrderCC)->getArgs(); args.getCount() > 0) {
            args.getAt(firstJobArg)->setObject(&job);
            args.getAt(lagArg)->setValue(TIValue(below(5)));
            // Drawn anew, so it can be the same job as the first.
            args.getAt(secondJobArg)->setObject(any(project.getJobs()));
        }
        break;
    case 12:
        project.addStatement(idUnsimultCC)->addArg()->setObject(&job);
        break;
    case 13:
        // The text is put together with the name that the job has now. Case 19 may rename the job
        // later, and then the text has to follow.
        job.addStatement(idStructPlandefCC)->setModel(job.getName() + ".Start >= 5;", true);
        break;
    case 14:
        job.attachJob(*any(project.getJobs()));
        break;
    case 15:
        // A resource without power slots gives null here, and variable can be null as well, so
        // incomplete usages are made too.
        if (resource) job.attachResource(*resource, below(2), any(resource->getPowerSlots()), variable);
        break;
    case 16:
        // The pool gets its resource before the job asks for the pool. Without any resource the
        // job is attached to the pool all the same.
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
        // There are only thirty names, Name0 to Name29, so a long run soon tries one that is
        // already taken.
        job.setName("Name" + dstring(below(30)));
        break;
    case 20:
        // Nothing may touch job after this, nor variable, which can be one of its slots.
        if (below(2)) project.destroyJob(job);
        break;
    case 21: {
        IQXProfile& profile = project.createProfile();
        // Without a variable the profile has no goal but still becomes the active one.
        if (variable) profile.addStatement(idMinimizeGC)->getArgs().getAt(0)->setObject(variable);
        project.setActiveProfile(profile);
        break;
    }
    }
}

inline dstring RandomPlanner::hardText() {
    // Line ends of three kinds, quotes, separators, outer blanks, backslashes before digits and
    // letters beyond ASCII: a file format can take these for its own signs or lose them.
    static constexpr const char* texts[] = {"",
                                            " ",
                                            "plain",
                                            "\\0",
                                            "\\1",
                                            "\\2:x",
                                            "two\nlines",
                                            "old\r\nlines\r",
                                            "\"quoted\", 'too'; -- DROP",
                                            "a,b;c|d\te",
                                            "[JOBS]",
                                            "# no remark",
                                            " blanks around ",
                                            "back\\slash\\",
                                            "100 % {0} $1 ?",
                                            "Größe 3,75 €",
                                            "Iİıi ŞşĞğ",
                                            "план 计划 🗓"};
    dstring text = texts[below(std::size(texts))];
    // One text in four is two entries joined, which brings together signs that no single entry
    // holds.
    if (below(4) == 0) text += texts[below(std::size(texts))];
    return text;
}

// Any number that there is, and more often those that people write.
inline double RandomPlanner::hardReal() {
    // Eighths from -125 to 124.875 plus 0 to 0.9. For instance, 1001 and 3 give 0.125 + 0.3 =
    // 0.425, which has no exact binary form.
    if (below(2)) return (below(2000) - 1000) / 8.0 + 0.1 * below(10);
    // Two draws of 32 bits fill the 64 bits of a double, so very small numbers, infinities and NaN
    // can come out.
    const double value = std::bit_cast<double>(std::uint64_t(random()) << 32 | random());
    // Only NaN differs from itself. NaN, both infinities and whatever reaches 1e307 in size become
    // 1e307, so the result is always finite and can be ordered by min and max.
    return value == value && value < 1e307 && value > -1e307 ? value : 1e307;
}

inline TIValue RandomPlanner::hardValue(int type) {
    // Four times in five a number from -500 to 499, otherwise one of two numbers close to the
    // limits of a 32-bit int.
    const int whole = below(5) ? below(1000) - 500 : below(2) ? 2147483646 : -2147483646;
    // Both are drawn for every type, though only a range of reals needs the second.
    const double real = hardReal(), other = hardReal();
    switch (type) {
    case TIValue::ttBool:
        return TIValue(below(2) == 1);
    case TIValue::ttIBool:
        return TIValue(TIBool(below(4)));
    case TIValue::ttInt:
        return TIValue(whole);
    case TIValue::ttIInt:
        // 7 is always one of the ends, which keeps the range in order: -20 gives [-20, 7] and 300
        // gives [7, 300].
        return TIValue(TIInt{std::min(whole, 7), std::max(whole, 7)});
    case TIValue::ttReal:
        return TIValue(real);
    case TIValue::ttIReal:
        return TIValue(TIReal{std::min(real, other), std::max(real, other)});
    default:
        return TIValue(hardText(), TIValue::ttString);
    }
}

inline void RandomPlanner::addSolution() {
    IQXSolution& solution = project.createSolution(below(2));
    solution.createValues();
    // A usage by a variable has that variable's value.
    const auto isOwn = [](const IQXObject* object) {
        const auto* discrete = dynamic_cast<const IQXDiscreteUsage*>(object);
        const auto* quantity = dynamic_cast<const IQXQuantityUsage*>(object);
        // A cast to another type gives null, so an object that is no such usage counts as having a
        // value of its own.
        return !(discrete && discrete->getType() == dutVariable) && !(quantity && quantity->getType() == qutVariable);
    };
    // About a third of these values are replaced, each by one of the type it already has.
    for (IQXSolutionValue& value : solution.getObjects())
        if (below(3) == 0 && isOwn(value.getObject())) value.getValue().set(hardValue(value.getValue().getType()));
    // A refined solution gets values but no usages.
    if (solution.isRefined()) return;
    solution.createUsages();
    for (IQXSolutionUsage& usage : solution.getUsages()) {
        if (!usage.getJob()) continue;
        for (const IQXResourceUsage& wanted : usage.getJob()->getResources()) {
            // Each usage that the job asks for gets its counterpart in the solution.
            IQXResourceUsage& made = usage.addUsage(wanted);
            IQXResource* chosen = any(project.getResources());
            // Only a pool leaves open which resource is used. The one chosen comes from the whole
            // project and need not belong to the pool.
            if (chosen && wanted.getType() == rutPool) made.attachResource(*chosen);
        }
    }
    // Comes after the loop, when all usages of the solution have been made.
    solution.linkUsages();
}

inline void RandomPlanner::addHardThings() {
    // Half of the items that come here get a property, with any of seven value types.
    const auto addProperty = [this](IQXObject& item) {
        if (below(2)) item.addProperty(hardText(), hardValue(below(7)));
    };
    const auto describe = [&](IQXComponent& item) {
        item.setDescr(hardText());
        addProperty(item);
    };
    const auto describeAll = [&](auto& items) {
        for (auto& item : items)
            if (!item.isPredefined()) describe(item);
    };
    describe(project);
    project.setName("Plan" + dstring(below(9)));
    forEachClass(project, [&](IQXClass& item) {
        // Predefined classes get no description, but their slots can still get another value
        // below.
        if (!item.isPredefined()) describe(item);
        for (IQXClassSlot& slot : item.getSlots()) {
            if (!slot.isPredefined()) slot.setDescr(hardText());
            if (below(4) == 0) slot.setValue(hardValue(slot.getType()));
        }
    });
    forEachStruct(project, [&](IQXStruct& item) {
        describe(item);
        for (IQXSlot& slot : item.getSlots()) {
            // The value is drawn for the slot's own type, unlike in edit().
            if (below(2)) slot.setValue(hardValue(slot.getType()));
            if (below(4) == 0) addProperty(slot);
        }
    });
    for (IQXQuantity& quantity : project.getQuantities())
        for (IQXBreak& item : quantity.getBreaks()) {
            // Both are ranges, the time of whole numbers and the addition of reals.
            item.setTime(hardValue(TIValue::ttIInt));
            item.setAddition(hardValue(TIValue::ttIReal));
        }
    for (IQXVariable& variable : project.getVariables()) variable.setValue(hardValue(variable.getType()));
    for (IQXStatement& statement : project.getStatements())
        for (IQXArg& arg : statement.getArgs()) addProperty(arg);
    for (IQXStatementClass& rule : project.getConstraintClasses())
        if (!rule.isPredefined()) describeAll(rule.getParameters());
    for (IQXProfile& profile : project.getProfiles()) {
        profile.setAccuracyDigits(below(9));
        profile.setMaxSolutions(below(99));
        profile.setHeuristic(htJobShop, below(2));
    }
    // With false the text is stored without being parsed, so words that are no constraint at all
    // are kept too.
    project.addStatement(idFreeHandCC)->setModel(hardText(), false);
    // None to two solutions. They come after the variables have got their values and before the
    // calls below, which describe the solutions as well.
    for (int i = below(3); i-- > 0;) addSolution();
    describeAll(project.getVariables());
    describeAll(project.getStatements());
    describeAll(project.getConstraintClasses());
    describeAll(project.getResourcePools());
    describeAll(project.getDiscreteUsages());
    describeAll(project.getQuantityUsages());
    describeAll(project.getResourceUsages());
    describeAll(project.getSolutions());
    describeAll(project.getProfiles());
}
