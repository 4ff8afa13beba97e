/*
 * Flattens a project into the rows of a TQXRowSets, with all its solutions or with one. The static
 * write is the way in, as the constructor is private. Separate write methods take the kinds of
 * model object, and they share add, addComponent and addCells, which accept a row as a braced list
 * of cells. The one thing a writer holds between these calls is its reference to the row sets.
 */
#pragma once

#include "scheduler/model/model.h"
#include "scheduler/model/tables/TQXRowSets.h"

#include <initializer_list>

// Turns a project into rows. Predefined objects have none: every project makes them itself.
class TQXTableWriter {
public:
    // With all its solutions, or with a single one
    static void write(const IQXProject& project, TQXRowSets& rows, const IQXSolution* only = nullptr);

private:
    explicit TQXTableWriter(TQXRowSets& rows) : rows(rows) {}

    // One cell of a new row; without a column it stands for none.
    struct Cell {
        Cell() = default;
        Cell(int column, const dstring& text) : column(column), text(text) {}
        // Ids and numbers become text here, so a row holds texts alone whatever the caller passes.
        Cell(int column, const TUid& id) : column(column), text(id) {}
        Cell(int column, int number) : column(column), text(number) {}

        int column = -1;
        dstring text;
    };

    void add(const TQXTable& table, std::initializer_list<Cell> cells);
    void addComponent(const TQXComponentTable& table, const IQXComponent& component, std::initializer_list<Cell> cells);
    // Two lists, because an initializer_list can't be extended or joined once it is written.
    void addCells(const TQXTable& table, std::initializer_list<Cell> first, std::initializer_list<Cell> second);

    void writeProject(const IQXProject& project, const IQXSolution* only);
    void writeValue(const TUid& solution, const TUid& object, int objectType, const TUid& sub, const TIValue& value);
    void writeVariableValue(const IQXVariable& variable);
    void writeProperties(const IQXObject& object, const TUid& owner = {});
    void writeLate(const IQXProject& project);
    void writeClass(const IQXClass& item);
    void writeOwnSlots(const IQXClass& item);
    void writeStatements(const IQXCompound& compound);
    void writeArgs(const IQXStatement& statement);
    void writeStruct(const IQXStruct& item);
    void writeQuantity(const IQXQuantity& quantity);
    void writeJob(const IQXJob& job);
    void writeResourceUsages(const IQXObjectContainer<IQXResourceUsage>& usages, const TUid& solution, const TUid& job);
    void writeStatementClass(const IQXStatementClass& item);
    void writeSolution(const IQXSolution& solution);
    void writeProfile(const IQXProfile& profile);

    // Not owned: the row sets must outlive the writer.
    TQXRowSets& rows;
};
