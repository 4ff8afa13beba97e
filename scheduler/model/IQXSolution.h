#pragma once

#include "scheduler/base/TIValue.h"
#include "scheduler/model/IQXVariable.h"

// The value that a solution has for one object: a variable, a slot or a usage.
class IQXSolutionValue {
public:
    virtual ~IQXSolutionValue() = default;

    virtual const IQXObject* getObject() const = 0;
    virtual IQXObject* getObject() = 0;
    virtual const TIValue& getValue() const = 0;
    virtual TIValue& getValue() = 0;
};

// What one job uses in a solution, with the resources chosen from pools.
class IQXSolutionUsage {
public:
    virtual ~IQXSolutionUsage() = default;

    virtual const IQXJob* getJob() const = 0;
    virtual IQXJob* getJob() = 0;
    virtual const IQXObjectContainer<IQXResourceUsage>& getUsages() const = 0;
    virtual IQXObjectContainer<IQXResourceUsage>& getUsages() = 0;

    // A copy of the usage without its chosen resources, or an empty usage of the job.
    virtual IQXResourceUsage& addUsage(const IQXResourceUsage& usage) = 0;
    virtual IQXResourceUsage& addUsage() = 0;
};

// A result of a calculation: the narrowed intervals (refined), or one schedule that was found.
class IQXSolution : public virtual IQXComponent {
public:
    virtual bool isRefined() const = 0;

    virtual const IQXContainer<IQXSolutionValue>& getObjects() const = 0;
    virtual IQXContainer<IQXSolutionValue>& getObjects() = 0;
    virtual const IQXContainer<IQXSolutionUsage>& getUsages() const = 0;
    virtual IQXContainer<IQXSolutionUsage>& getUsages() = 0;

    // Takes over the value, which the caller made with new.
    virtual void addObject(IQXObject& object, TIValue& value) = 0;
    virtual IQXSolutionUsage& addUsage(IQXJob& job) = 0;

    // Null when the solution has nothing for the object.
    virtual IQXSolutionUsage* getUsage(const IQXJob& job) = 0;
    virtual const IQXSolutionUsage* getUsage(const IQXJob& job) const = 0;
    virtual TIValue* findObject(const IQXObject& object) = 0;
    virtual const TIValue* findObject(const IQXObject& object) const = 0;
    virtual IQXObjectContainer<IQXResourceUsage>* findUsages(const IQXResource& resource) = 0;
    virtual const IQXObjectContainer<IQXResourceUsage>* findUsages(const IQXResource& resource) const = 0;
    virtual IQXObjectContainer<IQXResourceUsage>* findUsages(const IQXJob& job) = 0;
    virtual const IQXObjectContainer<IQXResourceUsage>* findUsages(const IQXJob& job) const = 0;

    // Takes the project's present values; makes an empty usage for each job; lists the usages by resource.
    virtual void createValues() = 0;
    virtual void createUsages() = 0;
    virtual void linkUsages() = 0;
};

// The variable's value in the solution; its own without a solution, or when that has nothing for it.
inline const TIValue& valueIn(const IQXSolution* solution, const IQXVariable& variable) {
    const TIValue* found = solution ? solution->findObject(variable) : nullptr;
    return found ? *found : variable.getValue();
}
