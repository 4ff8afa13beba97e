#pragma once

#include "scheduler/engine/engine.h"
#include "scheduler/model/TQXOutcome.h"
#include "scheduler/model/model.h"
#include "scheduler/session/EngineTexts.h"

#include <optional>
#include <unordered_map>
#include <unordered_set>

class TQXSession;

// A project as the scheduling engine sees it, for one calculation. Each object of the project gets its counterpart in
// the engine; values go there before the calculation and come back after it.
//
// What is incomplete, an order without one of its jobs or a usage without its resource, is left out. So are texts that
// can't be read any more; the outcome names them.
class EngineModel {
public:
    using Objects = std::unordered_set<const IQXObject*>;
    // What to calculate with. Suspects that aren't kept don't hold: constraints are left out, other objects have their
    // class's values, are used by no jobs, and use no people or machines themselves.
    struct Part {
        const Objects* suspects = nullptr; // none
        Objects kept;
        std::optional<Objects> jobs; // all
    };

    explicit EngineModel(TQXSession& session);
    EngineModel(TQXSession& session, Part part);
    ~EngineModel();
    EngineModel(const EngineModel&) = delete;
    EngineModel& operator=(const EngineModel&) = delete;

    // Hands the whole project over and narrows it.
    TQXOutcome calculate(bool exact);
    void setAbortProc(TQXAbortProc* proc) { scheduler.SetAbortProc(proc); }
    SolutionState skipToNextSolution() { return scheduler.SkipToNextSolution(); }
    void takeCurrent() { scheduler.GetCurrentSolution(); }
    bool hasBestSoFar() const { return scheduler.HasBestSoFarSolution(); }
    bool takeBestSoFar() { return scheduler.GetBestSoFarSolution(); }
    // Takes the engine's current solution over.
    void read(IQXSolution& solution);

    // Whether the solver accepts a text in its own notation, as one of the project or of a class or object.
    bool check(const dstring& text, const IQXCompound* compound, const dstring& name);

    // The counterpart of an object; null when there is none of that kind.
    template <class Interface>
    Interface* find(const IQXObject* object) const {
        const auto found = counterparts.find(object);
        return found == counterparts.end() ? nullptr : dynamic_cast<Interface*>(found->second);
    }

    bool goesWithout(const IQXObject& object) const {
        return part.suspects && part.suspects->contains(&object) && !part.kept.contains(&object);
    }

private:
    // The same of what a job uses; null when the model goes without that.
    template <class Interface>
    Interface* findUsed(const IQXObject* object) const {
        return object && !goesWithout(*object) ? find<Interface>(object) : nullptr;
    }

    void build();
    void addClasses();
    template <class EngineClass>
    void addClasses(const IQXObjectContainer<IQXClass>& classes, EngineClass* standard);
    void addVariable(const IQXVariable& variable);
    template <class Engine, class EngineClass, class Item>
    void addStructs(const IQXObjectContainer<Item>& items);
    void addSlots(const IQXStruct& item);
    void addQuantities();
    void addPools();

    template <class Consumer>
    void attachQuantities(const IQXStruct& item);
    void attachUsages(const IQXJob& job);
    void attachResource(const IQXResourceUsage& usage, IQXEJob& user);
    void addConstraints();
    void addConstraint(const IQXStatement& statement);
    void addGoals(const IQXProfile& profile);
    void setValue(const IQXVariable& variable);

    void getValue(const IQXVariable& variable, TIValue& value) const;
    void readUsages(IQXSolution& solution) const;
    int toEngine(int bound) const;
    double toEngine(double bound) const;
    int fromEngine(int bound) const;
    int timeFromEngine(int bound) const;
    double fromEngine(double bound) const;

    TQXSession& session;
    const IQXProject& project;
    IQXEScheduler& scheduler;
    const Part part;
    std::unordered_map<const IQXObject*, IQXEObject*> counterparts;
    std::unordered_map<const IQXEResource*, IQXResource*> resources;
    EngineTexts texts;
};
