#pragma once
// One function for each dialog on model objects. Each works on exactly the object that it is given (the caller decides
// about copies, update brackets and what Cancel undoes) and answers whether the user pressed OK.

#include "scheduler/model/model.h"
#include "scheduler/ui/session/QXUISession.h"

#include <QString>
#include <QStringList>

// Choices; null or -1 for Cancel. The image stands before each name.
IQXClass* runClassChoice(const QString& title, int image, IQXObjectContainer<IQXClass>& classes);
int runStringChoice(const QString& title, const QStringList& names);

// Classes and what they consist of.
bool runClassProperties(IQXClass& edited, QXUISession& session, bool readOnly);
bool runStatementClassProperties(IQXStatementClass& edited, QXUISession& session, bool readOnly);
bool runParameterProperties(IQXParameter& edited, IQXProject& project, bool readOnly);
bool runParameterValue(IQXParameter& edited, QXUISession& session, bool readOnly);
// isNew: it was made for this dialog, so its kind and type are still open.
bool runVariableProperties(const QString& title, IQXVariable& edited, IQXProject& project, bool readOnly, bool isNew);
bool runVariableValue(IQXVariable& edited, QXUISession& session, const IQXSolution* solution, bool readOnly);

// Structs: jobs, resources, quantities, discretes.
bool runStructProperties(IQXStruct& edited, QXUISession& session, const IQXSolution* solution, int focusSlot,
                         bool readOnly);

// Statements with one argument a parameter (a goal or a constraint), or with a list of objects.
bool runStatementArgs(IQXStatement& edited, QXUISession& session, bool isGoal, bool readOnly);
bool runStatementList(IQXStatement& edited, QXUISession& session, bool readOnly);
// A constraint of either form
bool runConstraint(IQXStatement& edited, QXUISession& session, bool readOnly);

bool runPoolProperties(IQXResourcePool& edited, IQXProject& project, bool readOnly);
bool runProfileProperties(IQXProfile& edited, bool readOnly);
bool runNestedJobs(IQXJob& parent, IQXProject& project, bool readOnly);
bool runPrecision(int& absoluteDigits, int& relativeDigits);
bool runCalendarUsage(CalendarUsage& usage);
// The units of a chart's ruler; none is below the project's own.
bool runTimescale(TimeUnit lowest, TimeUnit& major, TimeUnit& minor);
bool runIntake(IQXQuantity& edited, QXUISession& session, bool readOnly);
bool runIntakePoint(IQXBreak& edited, QXUISession& session);

// Usages, from the job's side (the job is fixed) or from that of what it uses (that is fixed). An object that isn't
// fixed yet is null and chosen in the dialog. With a solution: its values, read-only.
bool runResourceUsage(IQXResourceUsage& edited, IQXJob* job, IQXComponent* resource, bool jobSide, QXUISession& session,
                      const IQXSolution* solution, bool readOnly);
bool runQuantityUsage(IQXQuantityUsage& edited, IQXStruct* consumer, IQXQuantity* quantity, bool consumerSide,
                      QXUISession& session, const IQXSolution* solution, bool readOnly);
bool runDiscreteUsage(IQXDiscreteUsage& edited, IQXJob* job, IQXDiscrete* discrete, bool jobSide, QXUISession& session,
                      const IQXSolution* solution, bool readOnly);
