#pragma once
// Texts and images of model objects, and who uses what: shared by tree, tables, charts and dialogs.

#include "scheduler/model/model.h"
#include "scheduler/ui/common/itemKinds.h"

#include <QString>

#include <functional>

// ikWorkspace when the type has none of its own.
ItemKind getObjectImage(const IQXObject* object);

// "Possibly drill in Job 3", "drill: 2 from Drills": seen from the job, or from what it uses. A resource that a
// schedule chose from a pool may be given.
QString formatResourceUsage(const IQXResourceUsage& usage, const IQXObject* chosen, bool jobSide);
QString formatDiscreteUsage(const IQXDiscreteUsage& usage, bool jobSide);
QString formatQuantityUsage(const IQXQuantityUsage& usage, bool consumerSide);

// A slot is named with its owner.
QString variableName(const IQXVariable& variable);
// "JobsOrder: Saw, Polish": a constraint or goal with what it is about, or the beginning of its text.
QString formatStatement(const IQXStatement& statement);

// The usages as the project or, unless it is the refined one, as the solution has them. Null: the solution has none.
IQXObjectContainer<IQXResourceUsage>* getJobUsages(IQXJob& job, IQXSolution* solution);
IQXObjectContainer<IQXResourceUsage>* getResourceUsages(IQXResource& resource, IQXSolution* solution);

// The usage that is being edited doesn't count.
bool isResourceUsedByJob(const IQXResource& resource, const IQXJob& job, const IQXResourceUsage* edited);
bool isDiscreteUsedByJob(const IQXDiscrete& discrete, const IQXJob& job, const IQXDiscreteUsage* edited);

// Every consumption of the quantity in the project, with the image for its consumer's kind.
void forEachQuantityUsage(const IQXQuantity& quantity, IQXProject& project,
                          const std::function<void(IQXQuantityUsage&, ItemKind image)>& action);
