#pragma once

#include "scheduler/engine/engine.h"
#include "scheduler/model/TQXOutcome.h"
#include "scheduler/model/model.h"

#include <vector>

class EngineModel;

// Hands the texts of a project's constraints to the engine, which takes them between the steps of its preparation. What
// can't be read any more is left out and named.
class EngineTexts {
public:
    EngineTexts(const EngineModel& model, const IQXProject& project, IQXEScheduler& scheduler)
        : model(model), project(project), scheduler(scheduler) {}

    void addLanguageTexts(); // before the engine makes its model
    void addSolverTexts();   // after that

    void leaveOut(const IQXStatement& statement, const dstring& reason);
    const std::vector<TQXOutcome::LeftOut>& getLeftOut() const { return leftOut; }

private:
    bool takeText(const IQXStatement& statement, dstring& text);
    void addLanguageText(const IQXStatement& statement, const IQXCompound* scope, const IQXStruct* object,
                         IQXEObject* target);

    const EngineModel& model;
    const IQXProject& project;
    IQXEScheduler& scheduler;
    std::vector<TQXOutcome::LeftOut> leftOut;
};
