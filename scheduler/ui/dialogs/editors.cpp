// Dialogs that are still being written answer Cancel.

#include "scheduler/ui/dialogs/editors.h"

IQXClass* runClassChoice(const QString&, int, IQXObjectContainer<IQXClass>&) { return nullptr; }
int runStringChoice(const QString&, const QStringList&) { return -1; }
bool runClassProperties(IQXClass&, QXUISession&, bool) { return false; }
bool runStatementClassProperties(IQXStatementClass&, QXUISession&, bool) { return false; }
bool runParameterProperties(IQXParameter&, IQXProject&, bool) { return false; }
bool runParameterValue(IQXParameter&, QXUISession&, bool) { return false; }
bool runVariableProperties(const QString&, IQXVariable&, bool, IQXProject&, bool, bool) { return false; }
bool runVariableValue(IQXVariable&, QXUISession&, const IQXSolution*, bool) { return false; }
bool runStatementArgs(IQXStatement&, QXUISession&, bool, bool, bool) { return false; }
bool runStatementList(IQXStatement&, QXUISession&, bool) { return false; }
bool runPoolProperties(IQXResourcePool&, IQXProject&, bool) { return false; }
bool runProfileProperties(IQXProfile&, bool) { return false; }
bool runNestedJobs(IQXJob&, IQXProject&, bool) { return false; }
bool runPrecision(int&, int&) { return false; }
bool runCalendarUsage(CalendarUsage&) { return false; }
bool runIntake(IQXQuantity&, QXUISession&, bool) { return false; }
bool runResourceUsage(IQXResourceUsage&, IQXJob*, IQXComponent*, bool, QXUISession&, const IQXSolution*, bool) {
    return false;
}
bool runQuantityUsage(IQXQuantityUsage&, IQXStruct*, IQXQuantity*, bool, QXUISession&, const IQXSolution*, bool) {
    return false;
}
bool runDiscreteUsage(IQXDiscreteUsage&, IQXJob*, IQXDiscrete*, bool, QXUISession&, const IQXSolution*, bool) {
    return false;
}
bool runTimescale(TimeUnit, TimeUnit&, TimeUnit&) { return false; }
