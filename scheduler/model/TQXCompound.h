#pragma once

#include "scheduler/model/IQXCompound.h"
#include "scheduler/model/TQXComponent.h"
#include "scheduler/model/TQXObjectContainer.h"

class TQXStatement;

class TQXCompound : public TQXComponent, public virtual IQXCompound {
public:
    explicit TQXCompound(TQXProject* project);

    // The copy owns copies of the statements. Assignment leaves the statements as they are.
    TQXCompound(const TQXCompound& other);
    TQXCompound& operator=(const TQXCompound& other);
    ~TQXCompound() override;

    const IQXObjectContainer<IQXStatement>& getStatements() const override { return statements; }
    IQXObjectContainer<IQXStatement>& getStatements() override { return statements; }
    IQXStatement& addStatement(const IQXStatementClass& statementClass) override;
    IQXStatement* addStatement(const TUid& statementClass) override;
    bool delStatement(const IQXStatement& statement) override;
    void initStatements() override;

    // False for a predefined statement, which stays.
    bool destroyStatement(TQXStatement& statement);

    TQXObjectContainer<IQXStatement, TQXStatement> statements;
};
