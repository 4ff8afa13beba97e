#pragma once

#include "scheduler/model/model.h"
#include "scheduler/model/tables/TQXRowSets.h"

#include <functional>
#include <vector>

// Rebuilds a project from rows. All objects are made first, then their statements, then everything that refers to
// another object; so the order of the tables doesn't matter, and what can't be resolved is passed over alone.
class TQXTableReader {
public:
    // The project has been emptied. Takes the identifiers of the common data, too. Throws std::bad_alloc when the
    // project grows beyond all that anybody plans.
    static void read(const TQXRowSets& rows, IQXProject& project);
    // Adds to what the project has. The job bears the identifier of the rows' main job, whose statements it takes when
    // it is new; the project's main job and its active profile stay as they are.
    static void append(const TQXRowSets& rows, IQXProject& project, IQXJob& place);

private:
    TQXTableReader(const TQXRowSets& rows, IQXProject& project, IQXJob* place = nullptr);

    void readProject();
    void readVariables();
    void readProjectTexts();
    void readClasses();
    void readOwnSlots(IQXClass& item);
    void readStatementClasses();
    void readQuantities();
    void readPools();
    void readJobs();
    void readHierarchy();
    void readSolutions();
    void readSolutionValues(IQXSolution& solution);
    void readProfiles();

    void readProperties(IQXObject& object, const TUid& owner = {});
    void readObject(const TUid& id, IQXObject& object);
    void readComponent(const TQXRow& row, IQXComponent& component);
    void readCompound(const TQXRow& row, IQXCompound& compound);
    void readStruct(const TQXRow& row, IQXStruct& item);
    bool readValue(const TUid& object, int objectType, const TUid& sub, TIValue& value);
    void readQuantityUsages(IQXStruct& item);
    void readDiscreteUsages(IQXJob& job);
    template <class AddUsage>
    void readResourceUsages(const TUid& solution, const TUid& job, AddUsage addUsage);
    void readStatements(IQXCompound& compound);
    void readArgs(IQXStatement& statement);
    template <class Table, class Usage>
    void setConsumption(const Table& columns, const TQXRow& row, Usage& usage);

    const TQXRowSets& rows;
    const int version;
    IQXProject& project;
    IQXJob* const place; // in a project that has others; null for one that is read whole
    TQXRowIndex args, breaks, discreteUsages, heuristics, models, parameters, pools, properties, quantityUsages,
        resourceUsages, chosenResources, slots, statements, values, solutionValues;
    std::vector<IQXCompound*> compounds;      // their statements come when every statement class exists
    std::vector<std::function<void()>> links; // run when every object exists
};
