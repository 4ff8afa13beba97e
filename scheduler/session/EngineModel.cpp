/*
 * Translates a project into objects of the scheduling engine, has them solved and copies the
 * results back. The map of counterparts ties it together: build fills it, and later steps look
 * objects up there and mostly pass over what has no entry. In calculate, constraints, goals and
 * values follow the build, and texts go in between the engine's preparation steps. Reading a
 * solution needs the same map, so it has to happen on the model that calculated. Infinite bounds
 * differ between project and engine and are exchanged on the way in and out.
 */
#include "scheduler/session/EngineModel.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/visit.h"
#include "scheduler/session/TQXSession.h"

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr int ownKindUnknown = 423; // a message

// With an empty part there are no suspects and no choice of jobs, so goesWithout is false for
// every object and each job is taken.
EngineModel::EngineModel(TQXSession& session) : EngineModel(session, Part()) {}

EngineModel::EngineModel(TQXSession& session, Part part)
    : session(session),
      project(session.getProject()),
      scheduler(IQXEScheduler::create(project.getMainJob().getName().str())),
      part(std::move(part)),
      texts(*this, project, scheduler) {}

// The model owns the scheduler. Both maps hold plain pointers to the engine's objects, so nothing
// may follow them from here on.
EngineModel::~EngineModel() { IQXEScheduler::destroy(scheduler); }

TQXOutcome EngineModel::calculate(bool exact) {
    scheduler.SetAbortProc(session.getAbortProc());
    scheduler.SetSolutionOption(exact ? IQXEScheduler::soExact : IQXEScheduler::soNarrowed);
    build();
    // Constraints and goals refer to engine objects by their counterparts, so they can't come
    // before build.
    addConstraints();
    if (const IQXProfile* profile = project.getActiveProfile()) addGoals(*profile);
    forEachVariable(project, [this](const IQXVariable& variable) { setValue(variable); });
    // The order is fixed: language texts go in before Generate makes the engine's model, solver
    // texts after it and before PostGenerate. The first step that returns something other than
    // zero ends the preparation.
    const auto prepare = [this] {
        if (scheduler.PreGenerate() != 0) return false;
        texts.addLanguageTexts();
        if (scheduler.Generate() != 0) return false;
        texts.addSolverTexts();
        return scheduler.PostGenerate() == 0;
    };
    using End = TQXOutcome::End;
    // Kept apart from the result of Calculate, because a failure before this point means Failed
    // and one after it Contradictory.
    const bool isPrepared = prepare();
    if (isPrepared && scheduler.Calculate() == 0) {
        scheduler.GetCurrentSolution();
        return {End::Done, {}, texts.getLeftOut()};
    }
    // Asked before the other failures: an aborted step also returns something other than zero, and
    // would otherwise pass for a contradiction or a refusal.
    TQXAbortProc* abortProc = session.getAbortProc();
    if (abortProc && abortProc->isAbortRequested()) return {End::Stopped, {}, texts.getLeftOut()};
    if (isPrepared) return {End::Contradictory, {}, texts.getLeftOut()};
    return {End::Failed, scheduler.GetRefusal().c_str(), texts.getLeftOut()};
}

// Builds the objects without constraints, goals or values, and generates no more than the
// variables, which is what a text can name. Like calculate it calls build, which creates the
// engine's objects anew, so a model serves for one of the two, once.
bool EngineModel::check(const dstring& text, const IQXCompound* compound, const dstring& name) {
    build();
    if (scheduler.PreGenerate() != 0 || scheduler.GenerateVariables() != 0) return false;
    if (!compound) return scheduler.CheckFHC(text.str()) == 0;
    auto* owner = find<IQXEStruct>(compound);
    return owner && owner->CheckFHC(name.str(), text.str()) == 0;
}

// ---- objects

void EngineModel::build() {
    // The engine brings its own main job, so that one is looked up instead of created.
    const IQXJob& mainJob = project.getMainJob();
    counterparts[&mainJob] = scheduler.QXIGetMainJob();
    addSlots(mainJob);
    for (const IQXVariable& variable : project.getVariables()) addVariable(variable);
    // Classes come before the objects, because addStructs looks up the class of each; pools come
    // after the resources they gather.
    addClasses();
    addQuantities();
    addStructs<IQXEDiscreteResource, IQXEDiscreteResourceClass>(project.getDiscretes());
    addStructs<IQXEResource, IQXEResourceClass>(project.getResources());
    addPools();
    addStructs<IQXEJob, IQXEJobClass>(project.getJobs());
}

void EngineModel::addClasses() {
    addClasses(project.getJobClasses(), scheduler.QXIGetStandardJobClass());
    addClasses(project.getDiscreteClasses(), scheduler.QXIGetStandardDiscreteResourceClass());
    addClasses(project.getQuantityClasses(), scheduler.QXIGetStandardQuantityResourceClass());
    addClasses(project.getResourceClasses(), scheduler.QXIGetStandardResourceClass());
}

template <class EngineClass>
void EngineModel::addClasses(const IQXObjectContainer<IQXClass>& classes, EngineClass* standard) {
    for (const IQXClass& item : classes) {
        // A predefined class stands for the engine's standard class of that kind, which exists
        // already.
        EngineClass& made = item.isPredefined() ? *standard : EngineClass::create(item.getName().str(), &scheduler);
        counterparts[&item] = &made;
        for (const IQXClassSlot& slot : item.getSlots()) {
            // Predefined slots are there in the engine's class under the same name. Others are
            // first created as variables and then added to it.
            if (slot.isPredefined()) {
                counterparts[&slot] = made.QXIGetSlot(slot.getName().str());
                continue;
            }
            addVariable(slot);
            // A text slot got no counterpart from addVariable, so there is nothing to add.
            if (auto* variable = find<IQXEVariable>(&slot)) made.QXIAddSlot(variable);
        }
    }
}

// Texts mean nothing to the engine.
void EngineModel::addVariable(const IQXVariable& variable) {
    const char* name = variable.getName().str();
    // An interval type shares the engine's variable with its plain type, as the engine takes two
    // bounds for numbers anyway. A text gets no counterpart, which makes setValue and getValue
    // pass it over.
    switch (variable.getType()) {
    case vtBoolean:
    case vtIntervalBoolean:
        counterparts[&variable] = &IQXEBoolVariable::create(name, &scheduler);
        break;
    case vtInteger:
    case vtIntervalInteger:
        counterparts[&variable] = &IQXEIntVariable::create(name, &scheduler);
        break;
    case vtReal:
    case vtIntervalReal:
        counterparts[&variable] = &IQXERealVariable::create(name, &scheduler);
        break;
    case vtString:
        break;
    }
}

template <class Engine, class EngineClass, class Item>
void EngineModel::addStructs(const IQXObjectContainer<Item>& items) {
    for (const Item& item : items) {
        // The choice of jobs concerns jobs alone. One that isn't chosen gets no counterpart, so
        // its usages, order constraints and values drop out later.
        if (std::is_same_v<Engine, IQXEJob> && part.jobs && !part.jobs->contains(&item)) continue;
        Engine& made = Engine::create(item.getName().str(), &scheduler, find<EngineClass>(&item.getBaseClass()));
        counterparts[&item] = &made;
        // The way back from engine to project: readUsages needs it when the engine names the
        // resources it chose from a pool. The cast is there because attachResource is given an
        // object it may change.
        if constexpr (std::is_same_v<Engine, IQXEResource>) resources[&made] = const_cast<Item*>(&item);
        addSlots(item);
    }
}

void EngineModel::addSlots(const IQXStruct& item) {
    // The owner must be in the map before this is called. Its slots exist in the engine already,
    // so they are found by name; one the engine doesn't know stays without a counterpart.
    auto* owner = find<IQXEStruct>(&item);
    for (const IQXSlot& slot : item.getSlots())
        if (IQXEVariable* variable = owner->QXIGetSlot(slot.getName().str())) counterparts[&slot] = variable;
}

void EngineModel::addQuantities() {
    addStructs<IQXEQuantityResource, IQXEQuantityResourceClass>(project.getQuantities());
    for (const IQXQuantity& quantity : project.getQuantities()) {
        auto* made = find<IQXEQuantityResource>(&quantity);
        for (const IQXBreak& item : quantity.getBreaks()) {
            const TIInt time = item.getTime().asIInt();
            const TIReal addition = item.getAddition().asIReal();
            // Each end is translated by itself, so a break from 0 to the session's infinity
            // becomes one from 0 to the engine's bound.
            made->AddBreak(toEngine(time.lo), toEngine(time.hi), toEngine(addition.lo), toEngine(addition.hi));
        }
    }
}

void EngineModel::addPools() {
    for (const IQXResourcePool& pool : project.getResourcePools()) {
        IQXEResourcePool& made = IQXEResourcePool::create(&scheduler);
        counterparts[&pool] = &made;
        // Relies on build having added the resources before the pools.
        for (const IQXResource& resource : pool.getResources()) made.QXIAddResource(*find<IQXEResource>(&resource));
    }
}

// ---- usages

template <class Consumer>
void EngineModel::attachQuantities(const IQXStruct& item) {
    auto* consumer = find<Consumer>(&item);
    for (const IQXQuantityUsage& usage : item.getQuantities()) {
        auto* quantity = findUsed<IQXEQuantityResource>(usage.getQuantity());
        auto* amount = find<IQXEVariable>(usage.getConsumptionVariable());
        const bool isValue = usage.getType() == qutValue;
        // A fixed amount needs just the quantity, any other also the variable that holds the
        // amount. The quantity is null too when the model goes without it.
        if (!quantity || (!isValue && !amount)) continue;
        const char* name = usage.getName().str();
        // The number is taken over as it is, so both enumerations must keep the same values.
        const auto type = ConsumptionType(usage.getConsumptionType());
        const TIReal value = usage.getConsumptionValue().asIReal();
        IQXEQuantityResourceUsage& made =
            isValue ? IQXEQuantityResourceUsage::create(name, quantity, toEngine(value.lo), toEngine(value.hi), type,
                                                        &scheduler)
                    : IQXEQuantityResourceUsage::create(name, quantity, amount, type, &scheduler);
        consumer->QXIAttachQuantityResource(&made);
        // Lets read fetch the consumption of this usage afterwards.
        counterparts[&usage] = &made;
    }
}

void EngineModel::attachUsages(const IQXJob& job) {
    attachQuantities<IQXEJob>(job);
    // Quantities are attached by now, so a job the model goes without still consumes and produces;
    // it just occupies no discretes, resources or pools.
    if (goesWithout(job)) return;
    auto& user = *find<IQXEJob>(&job);
    for (const IQXDiscreteUsage& usage : job.getDiscretes()) {
        auto* discrete = findUsed<IQXEDiscreteResource>(usage.getDiscrete());
        auto* amount = find<IQXEVariable>(usage.getConsumptionVariable());
        const bool isValue = usage.getType() == dutValue;
        if (!discrete || (!isValue && !amount)) continue;
        const char* name = usage.getName().str();
        const TIInt value = usage.getConsumptionValue().asIInt();
        IQXEDiscreteResourceUsage& made =
            isValue
                ? IQXEDiscreteResourceUsage::create(name, discrete, toEngine(value.lo), toEngine(value.hi), &scheduler)
                : IQXEDiscreteResourceUsage::create(name, discrete, amount, &scheduler);
        user.QXIAttachDiscreteResource(&made);
        counterparts[&usage] = &made;
    }
    for (const IQXResourceUsage& usage : job.getResources()) attachResource(usage, user);
}

void EngineModel::attachResource(const IQXResourceUsage& usage, IQXEJob& user) {
    const char* power = usage.getPower() ? usage.getPower()->getName().str() : nullptr;
    auto* volume = find<IQXEVariable>(usage.getVolume());
    if (usage.getType() == rutResource) {
        // No counterpart is stored here: with a single resource the engine has nothing to choose,
        // so nothing is read back.
        if (auto* resource = findUsed<IQXEResource>(usage.getResource()))
            user.QXIAttachResource(resource, usage.getName().str(), usage.isExclusive(), power, volume);
        return;
    }
    auto* pool = findUsed<IQXEResourcePool>(usage.getResource());
    if (!pool) return;
    // One unit may stay empty where the appointment is arbitrary; with two more than there are members, nothing holds,
    // however many they are.
    const int most = dynamic_cast<const IQXResourcePool&>(*usage.getResource()).getResources().getCount() + 2;
    // In a pool of 3 members the limit is 5: a quantity of 1000 is handed over as 5, one of 2
    // stays 2.
    IQXEPoolUsage& made = IQXEPoolUsage::create(pool, std::min(usage.getQuantity(), most), usage.isExclusive(),
                                                !usage.isArbitrary(), power, volume, &scheduler);
    user.QXIAttachPool(&made);
    // readUsages asks this counterpart which members were chosen.
    counterparts[&usage] = &made;
}

// ---- statements

void EngineModel::addConstraints() {
    for (const IQXDiscrete& discrete : project.getDiscretes()) attachQuantities<IQXEDiscreteResource>(discrete);
    for (const IQXResource& resource : project.getResources()) attachQuantities<IQXEResource>(resource);
    for (const IQXJob& job : project.getJobs())
        if (find<IQXEJob>(&job)) attachUsages(job);
    for (const IQXJob& job : project.getJobs())
        for (const IQXJob& inner : job.getJobs())
            if (auto* nested = find<IQXEJob>(&inner)) find<IQXEJob>(&job)->QXIAddSubjob(nested, job.isTightSubjobs());
    for (const IQXStatement& statement : project.getStatements()) addConstraint(statement);
}

void EngineModel::addConstraint(const IQXStatement& statement) {
    if (goesWithout(statement)) return;
    const TUid type = statement.getBaseClass().getID();
    const auto& args = statement.getArgs();
    // An argument without an object looks up null, which is never a key of the map, so the result
    // is null as for a job left out.
    const auto jobAt = [&](int i) { return find<IQXEJob>(args.getAt(i)->getObject()); };
    const auto numberAt = [&](int i) { return args.getAt(i)->getValue().asInt(); };
    if (type == idJobOrderCC) {
        IQXEJob *first = jobAt(firstJobArg), *second = jobAt(secondJobArg);
        // The order needs both jobs. The two slot numbers are packed into one: with numbers 0 and
        // 1 the pairs become 0 to 3, and first 1 with second 0 gives 2.
        if (first && second)
            IQXEConstraintJobOrder::create(first, second,
                                           JobSlotsPair(2 * numberAt(firstSlotArg) + numberAt(secondSlotArg)),
                                           RelationType(numberAt(relationArg)), numberAt(lagArg), &scheduler);
    } else if (type == idUnsimultCC || type == idConveyorCC) {
        IQXEJobPool& jobs = IQXEJobPool::create(&scheduler);
        // Jobs without a counterpart are passed over and the constraint holds for the others, in
        // the order of the arguments.
        for (int i = 0; i < args.getCount(); ++i)
            if (const IQXEJob* job = jobAt(i)) jobs.QXIAddJob(*job);
        if (type == idUnsimultCC)
            IQXEConstraintUnsimultJobs::create(&jobs, &scheduler);
        else
            IQXEConstraintConveyorJobs::create(&jobs, &scheduler);
    } else if (!statement.getBaseClass().isPredefined()) {
        // Just classes that aren't predefined are reported here; texts of predefined classes reach
        // the engine through EngineTexts.
        texts.leaveOut(statement, loadMessage("QXVM", ownKindUnknown));
    }
}

void EngineModel::addGoals(const IQXProfile& profile) {
    constexpr int mostDigits = 15; // what numbers hold; damaged plans ask for anything
    // 3 digits give 0.001; 20 are cut to 15, and -2 is raised to 0, which gives 1.
    scheduler.SetRealEps(std::pow(10.0, -std::clamp(profile.getAccuracyDigits(), 0, mostDigits)));
    for (const IQXStatement& statement : profile.getStatements()) {
        const TUid type = statement.getBaseClass().getID();
        const IQXObject* object =
            statement.getArgs().getCount() > 0 ? statement.getArgs().getAt(0)->getObject() : nullptr;
        // A goal without an argument, or with an object of the wrong kind, finds null here and is
        // passed over.
        auto* variable = find<IQXEVariable>(object);
        auto* job = find<IQXEJob>(object);
        if (type == idMinimizeGC && variable) IQXEMinimize::create(variable, &scheduler);
        if (type == idMaximizeGC && variable) IQXEMaximize::create(variable, &scheduler);
        if (type == idMinimizeJobDurationGC && job) IQXEMinimizeJobDuration::create(job, &scheduler);
    }
    for (const IQXEnumValue& heuristic : profile.getHeuristics().getValues()) {
        unsigned bit = 0;
        if (heuristic.getIndex() == htPoolsFirst) bit = hPoolsFirst;
        if (heuristic.getIndex() == htJobShop) bit = hJobShop;
        // Off is told as well as on, so the result doesn't depend on what the engine starts with.
        heuristic.getState() ? scheduler.HeuristicsOn(bit) : scheduler.HeuristicsOff(bit);
    }
}

// ---- values

int EngineModel::toEngine(int bound) const {
    // If the session's infinity were 1000 and the engine's bound 5000, then 1000 would become
    // 5000, -1200 would become -5000, and 999 would stay.
    if (bound <= -session.getIntInf()) return -scheduler.GetIntBound();
    return bound >= session.getIntInf() ? scheduler.GetIntBound() : bound;
}

double EngineModel::toEngine(double bound) const {
    if (bound <= -session.getRealInf()) return -scheduler.GetRealBound();
    return bound >= session.getRealInf() ? scheduler.GetRealBound() : bound;
}

int EngineModel::fromEngine(int bound) const {
    if (bound <= -scheduler.GetIntBound()) return -session.getIntInf();
    return bound >= scheduler.GetIntBound() ? session.getIntInf() : bound;
}

// An open time stays open when durations were taken off it on the way. No sum of times that are known gets that far.
int EngineModel::timeFromEngine(int bound) const {
    // With a bound of 1000, an open end less a duration of 30 arrives as 970. fromEngine would
    // show that as a time; here it is beyond 500 and counts as open.
    const int farthest = scheduler.GetIntBound() / 2;
    if (bound < -farthest) return -session.getIntInf();
    return bound > farthest ? session.getIntInf() : bound;
}

double EngineModel::fromEngine(double bound) const {
    if (bound <= -scheduler.GetRealBound()) return -session.getRealInf();
    return bound >= scheduler.GetRealBound() ? session.getRealInf() : bound;
}

void EngineModel::setValue(const IQXVariable& variable) {
    auto* target = find<IQXEVariable>(&variable);
    if (!target) return;
    const auto* slot = dynamic_cast<const IQXSlot*>(&variable);
    // A slot of an object the model goes without takes the value of its class's slot. Variables
    // that are no slots keep their own value.
    const bool isUsual = slot && goesWithout(slot->getStruct());
    const TIValue& value = isUsual ? slot->getBaseSlot().getValue() : variable.getValue();
    // The engine's kind of variable decides, because plain and interval types share one. What is
    // neither truth value nor integer is real.
    if (dynamic_cast<IQXEBoolVariable*>(target)) {
        target->SetValue(unsigned(value.asIBool()));
    } else if (dynamic_cast<IQXEIntVariable*>(target)) {
        const TIInt bounds = value.asIInt();
        target->SetValue(toEngine(bounds.lo), toEngine(bounds.hi));
    } else {
        const TIReal bounds = value.asIReal();
        target->SetValue(toEngine(bounds.lo), toEngine(bounds.hi));
    }
}

void EngineModel::getValue(const IQXVariable& variable, TIValue& value) const {
    auto* source = find<IQXEVariable>(&variable);
    // The value in the solution stays as it was.
    if (!source) return;
    if (dynamic_cast<IQXEBoolVariable*>(source)) {
        unsigned truth = ibUndefined;
        source->GetValue(truth);
        value.set(TIValue(TIBool(truth)));
    } else if (dynamic_cast<IQXEIntVariable*>(source)) {
        TIInt bounds{};
        source->GetValue(bounds.lo, bounds.hi);
        // Half the bound is a limit for times and durations alone; other integers may rightly be
        // larger, so they count as infinite just at the bound itself.
        const bool isTime = variable.getKind() == vkTime || variable.getKind() == vkDuration;
        const auto read = [&](int bound) { return isTime ? timeFromEngine(bound) : fromEngine(bound); };
        value.set(TIValue(TIInt{read(bounds.lo), read(bounds.hi)}));
    } else {
        TIReal bounds{};
        source->GetValue(bounds.lo, bounds.hi);
        value.set(TIValue(TIReal{fromEngine(bounds.lo), fromEngine(bounds.hi)}));
    }
}

void EngineModel::read(IQXSolution& solution) {
    // Must come first: findObject below looks for the values made here.
    solution.createValues();
    forEachVariable(project, [&](const IQXVariable& variable) {
        if (TIValue* value = solution.findObject(variable)) getValue(variable, *value);
    });
    if (!solution.isRefined()) {
        // The order matters: readUsages fills the records made by createUsages, and linkUsages
        // works on the filled ones.
        solution.createUsages();
        readUsages(solution);
        solution.linkUsages();
    }
    const auto store = [&](const IQXObject& usage, TIReal amount) {
        if (TIValue* value = solution.findObject(usage))
            value->set(TIValue(TIReal{fromEngine(amount.lo), fromEngine(amount.hi)}));
    };
    for (const IQXDiscreteUsage& usage : project.getDiscreteUsages()) {
        // An amount held by a variable was already read with the variables above, so just fixed
        // amounts are fetched.
        auto* made = usage.getType() == dutValue ? find<IQXEDiscreteResourceUsage>(&usage) : nullptr;
        if (!made) continue;
        TIReal amount{};
        made->GetConsumptionValue(amount.lo, amount.hi);
        store(usage, amount);
    }
    for (const IQXQuantityUsage& usage : project.getQuantityUsages()) {
        auto* made = usage.getType() == qutValue ? find<IQXEQuantityResourceUsage>(&usage) : nullptr;
        if (!made) continue;
        TIReal amount{};
        // A consumption per time has its own getter in the engine.
        if (usage.getConsumptionType() == ctPerTime)
            made->GetConsumptionPerTimeValue(amount.lo, amount.hi);
        else
            made->GetConsumptionValue(amount.lo, amount.hi);
        store(usage, amount);
    }
}

// A usage of a pool keeps what the engine chose.
void EngineModel::readUsages(IQXSolution& solution) const {
    for (IQXSolutionUsage& record : solution.getUsages()) {
        if (!record.getJob()) continue;
        for (const IQXResourceUsage& usage : record.getJob()->getResources()) {
            if (!usage.getResource()) continue; // nobody to show
            IQXResourceUsage& copy = record.addUsage(usage);
            // For a single resource the copy is complete as it is; for a pool the chosen members
            // are added to it.
            auto* made = usage.getType() == rutPool ? find<IQXEPoolUsage>(&usage) : nullptr;
            if (!made) continue;
            struct Chosen {
                const EngineModel& model;
                IQXResourceUsage& copy;
            } chosen{*this, copy};
            // The engine takes a plain function and a pointer, so the lambda can't capture
            // anything and gets model and copy through the struct. That lives on the stack and is
            // good for this call alone.
            made->ForEachResource(
                [](IQXEResource& resource, void* data) {
                    // Inside the lambda, usage means the copy in the solution, not the project's
                    // usage from the loop.
                    auto& [model, usage] = *static_cast<Chosen*>(data);
                    const auto found = model.resources.find(&resource);
                    if (found != model.resources.end()) usage.attachResource(*found->second);
                },
                &chosen);
        }
    }
}
