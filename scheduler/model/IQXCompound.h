#pragma once

#include "scheduler/model/IQXComponent.h"

// A component that holds statements: constraints, or the goals of a profile.
class IQXCompound : public virtual IQXComponent {
public:
    virtual const IQXObjectContainer<IQXStatement>& getStatements() const = 0;
    virtual IQXObjectContainer<IQXStatement>& getStatements() = 0;

    virtual IQXStatement& addStatement(const IQXStatementClass& statementClass) = 0;

    // Null, and nothing added, when the project has no statement class with that identifier.
    virtual IQXStatement* addStatement(const TUid& statementClass) = 0;

    // False for a predefined statement and for one of another compound.
    virtual bool delStatement(const IQXStatement& statement) = 0;

    // Removes all statements but the predefined ones.
    virtual void initStatements() = 0;
};
