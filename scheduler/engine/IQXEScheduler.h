#pragma once

#include "scheduler/engine/IQXEObject.h"

#include <iosfwd>
#include <string>

class IQXEDiscreteResourceClass;
class IQXEJob;
class IQXEJobClass;
class IQXEQuantityResourceClass;
class IQXEResourceClass;
class IQXEStruct;
class TQXAbortProc;

// What SkipToNextSolution answers.
enum SolutionState : int {
    ssNone = 0,       // no further solution, or none as good as those before
    ssFound = 1,      // a solution: GetCurrentSolution makes it the one that variables show
    ssAborted = 2,    // stopped; GetBestSoFarSolution shows the best one found
    ssNotStarted = 3, // there is nothing to decide
    ssNoResult = 4    // branch and bound ended without a solution
};

enum QXEHeuristics : unsigned { hPoolsFirst = 2, hJobShop = 4 };

// A scheduling model and its calculation, for one thread. Make a scheduler, then the objects, then:
//
//     scheduler.PreGenerate();                    // after it, modelling-language texts may add constraints
//     scheduler.Generate();                       // after it, free-hand texts may
//     scheduler.PostGenerate();
//     if (scheduler.Calculate() == 0) {           // 0: no contradiction; the variables know what is still possible
//         scheduler.GetCurrentSolution();
//         while (scheduler.SkipToNextSolution() == ssFound) scheduler.GetCurrentSolution();
//     }
//     IQXEScheduler::destroy(scheduler);          // with all its objects
//
// The three steps and Calculate answer 0, or 1 when stopped or impossible. They may run again after changes. With goals
// (IQXEGoal.h), the first solution is a best one already, and those after it are as good.
//
// Libraries that were built apart call the operations of all these interfaces by their places, so new ones come last.
class IQXEScheduler : public virtual IQXEObject {
public:
    // Narrowed: only what has to be chosen (orders, resources, goals) is decided. Exact: every variable.
    enum SolutionOption : int { soNarrowed = 0, soExact = 1 };

    virtual IQXEJobClass* QXIGetStandardJobClass() = 0;
    virtual IQXEResourceClass* QXIGetStandardResourceClass() = 0;
    virtual IQXEDiscreteResourceClass* QXIGetStandardDiscreteResourceClass() = 0;
    virtual IQXEQuantityResourceClass* QXIGetStandardQuantityResourceClass() = 0;
    virtual void Print(std::ostream& stream) = 0;
    virtual double GetRealInf() const = 0;
    virtual double GetRealEps() const = 0;
    virtual void SetRealEps(double accuracy) = 0;
    virtual int GetIntInf() const = 0;
    virtual int GetIntBound() const = 0;
    virtual double GetRealBound() const = 0;
    virtual void SetSolutionOption(SolutionOption option) = 0;
    virtual void SetOptStrategy(unsigned strategy) = 0;
    virtual void HeuristicsOn(unsigned bits) = 0; // QXEHeuristics
    virtual void HeuristicsOff(unsigned bits) = 0;
    virtual unsigned GetHeuristicsSet() = 0;
    virtual IQXEJob* QXIGetMainJob() = 0;

    // Between PreGenerate and the check of free-hand texts: makes all variables known to the solver.
    virtual int GenerateVariables() = 0;

    // A text in the solver's own notation. CheckFHC answers 0 when the solver accepts it, and else posts the reason as
    // the last error.
    virtual void AddFHC(const char* text) = 0;
    virtual int CheckFHC(const char* text) = 0;

    virtual int PreGenerate() = 0;
    virtual int Generate() = 0;
    virtual int PostGenerate() = 0;
    virtual int Calculate() = 0;
    virtual void GetCurrentSolution() = 0;
    virtual bool GetBestSoFarSolution() = 0; // false when there is none
    virtual SolutionState SkipToNextSolution() = 0;
    virtual int GetChoicePoints() = 0;
    virtual void SetAbortProc(TQXAbortProc* abortProc) = 0; // the caller's; null: none

    virtual bool HasBestSoFarSolution() const = 0; // may be asked by the abort procedure
    virtual std::string GetRefusal() const = 0;    // why the last step answered 1, when the model is at fault
    // Adds a text, of the model or, with its name, of an owner, and answers what the solver has against it; empty when
    // it takes it.
    virtual std::string TryFHC(const char* text, IQXEStruct* owner = nullptr, const char* name = nullptr) = 0;

    // The main job gets the same name.
    static IQXEScheduler& create(const char* name);
};
