#pragma once
// The editing commands of a project. Most open a dialog: a new object is made first and edited then, so Cancel destroys
// it again; an existing one is edited as a copy, so Cancel changes nothing. While a search runs dialogs only show.

#include "scheduler/ui/session/QXUISession.h"

namespace editing {

void addJob(QXUISession& session);
void addResource(QXUISession& session);
void addQuantity(QXUISession& session);
void addDiscrete(QXUISession& session);
void addResourcePool(QXUISession& session);
void addProfile(QXUISession& session);
void addConstraintClass(QXUISession& session);
void addParameter(QXUISession& session, IQXStatementClass& owner);
void addJobClass(QXUISession& session);
void addResourceClass(QXUISession& session);
void addQuantityClass(QXUISession& session);
void addDiscreteClass(QXUISession& session);
void addSlot(QXUISession& session, IQXClass& owner);
void addVariable(QXUISession& session);
void addConstraint(QXUISession& session, IQXCompound& owner);
void addGoal(QXUISession& session, IQXProfile& profile);
// From the job's side or from that of what it uses: the other one is null and chosen in the dialog.
void addResourceUsage(QXUISession& session, IQXJob* job, IQXResource* resource = nullptr);
void addQuantityUsage(QXUISession& session, IQXStruct* consumer, IQXQuantity* quantity = nullptr);
void addDiscreteUsage(QXUISession& session, IQXJob* job, IQXDiscrete* discrete = nullptr);

// By the object's type. With a solution: its values, read-only. fromResourceSide: a usage listed below its resource.
void editProperties(QXUISession& session, IQXObject* object, IQXSolution* solution = nullptr,
                    bool fromResourceSide = false, int focusSlot = -1);
void editParameterValue(QXUISession& session, IQXParameter& parameter);
void editVariableValue(QXUISession& session, IQXVariable& variable, IQXSolution* solution = nullptr);
void editIntake(QXUISession& session, IQXQuantity& quantity);
void editStatement(QXUISession& session, IQXStatement& statement, bool readOnly = false);
void manageNestedJobs(QXUISession& session, IQXJob& job);
void editCalendarUsage(QXUISession& session);
// Asks whether the numbers of a project may come to count something else.
bool agreesToUnit(const QString& title, TimeUnit before, TimeUnit after, const QString& question);
void editValuesFormat(QXUISession& session);

// Deletes by the object's type, usages too. False: it may not go, or a search runs.
bool destroyObject(QXUISession& session, IQXObject& object);
void detachJob(QXUISession& session, IQXJob& parent, IQXJob& child);
void detachResource(QXUISession& session, IQXResourcePool& pool, IQXResource& resource);
void setActiveProfile(QXUISession& session, IQXProfile& profile);

} // namespace editing
