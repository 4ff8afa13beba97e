#pragma once

#include "scheduler/model/model.h"
#include "scheduler/model/tables/TQXRowSets.h"

// Turns a project into rows. Predefined objects have none: every project makes them itself.
class TQXTableWriter {
public:
    static void write(const IQXProject& project, TQXRowSets& rows);

private:
    explicit TQXTableWriter(TQXRowSets& rows) : rows(rows) {}

    template <class... Cells>
    void add(TQXTable table, const Cells&... cells);
    template <class... Cells>
    void addComponent(TQXTable table, const IQXComponent& component, const Cells&... cells);

    void writeProject(const IQXProject& project);
    void writeValue(const TUid& solution, const TUid& object, int objectType, const TUid& sub, const TIValue& value);
    void writeVariableValue(const IQXVariable& variable);
    void writeProperties(const IQXObject& object);
    void writeClasses(const IQXObjectContainer<IQXClass>& classes);
    void writeStatements(const IQXCompound& compound);
    void writeArgs(const IQXStatement& statement);
    void writeStruct(const IQXStruct& item);
    void writeQuantity(const IQXQuantity& quantity);
    void writeJob(const IQXJob& job);
    void writeResourceUsages(const IQXObjectContainer<IQXResourceUsage>& usages, const TUid& solution, const TUid& job);
    void writeStatementClass(const IQXStatementClass& item);
    void writeSolution(const IQXSolution& solution);
    void writeProfile(const IQXProfile& profile);

    TQXRowSets& rows;
};
