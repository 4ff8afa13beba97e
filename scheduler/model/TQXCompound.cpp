/*
 * Creates, lists and deletes the statements that a compound owns. New ones also enter the
 * project's allStatements, unless the compound is a temporary copy. delStatement and
 * initStatements both go through destroyStatement, which refuses predefined statements.
 */
#include "scheduler/model/TQXCompound.h"

#include "scheduler/model/TQXProject.h"

TQXCompound::TQXCompound(TQXProject* project) : TQXComponent(project), statements(this, statements.owning, true) {}

TQXCompound::TQXCompound(const TQXCompound& other) : TQXComponent(other), statements(this, statements.owning, true) {
    statements.copy(other.statements);
}

TQXCompound& TQXCompound::operator=(const TQXCompound& other) {
    TQXComponent::operator=(other);
    return *this;
}

// Defined here because the header only forward-declares TQXStatement, which the owning list has to
// destroy.
TQXCompound::~TQXCompound() = default;

IQXStatement& TQXCompound::addStatement(const IQXStatementClass& statementClass) {
    auto* statement = new TQXStatement(project, implementation<const TQXStatementClass>(statementClass), *this);
    statements.append(*statement);
    if (!isTemporary()) project->allStatements.append(*statement);
    statement->setNextName();
    sendNotification(statement, atCreate, nullptr);
    sendNotification(atAttach, statement);
    return *statement;
}

// Returns null and creates nothing when there is no project or it does not know the identifier.
IQXStatement* TQXCompound::addStatement(const TUid& statementClass) {
    const IQXStatementClass* found = project ? project->findStatementClass(statementClass) : nullptr;
    return found ? &addStatement(*found) : nullptr;
}

bool TQXCompound::delStatement(const IQXStatement& statement) {
    auto& own = const_cast<TQXStatement&>(implementation<const TQXStatement>(statement));
    // False as well for a statement of another compound, which is left alone.
    return statements.indexOf(own) >= 0 && destroyStatement(own);
}

void TQXCompound::initStatements() {
    for (TQXStatement* statement : statements.all()) destroyStatement(*statement);
}

bool TQXCompound::destroyStatement(TQXStatement& statement) {
    if (statement.isPredefined()) return false;
    // The arguments are reset and the listeners told while the statement is still whole and
    // listed; only then is it removed and deleted.
    statement.initArgs();
    sendNotification(&statement, atDestroy, nullptr);
    sendNotification(atDetach, &statement);
    statements.remove(statement);
    delete &statement;
    return true;
}
