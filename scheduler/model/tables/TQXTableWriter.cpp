/*
 * Walks through a project and lays it out as rows, one table for each kind of object and common
 * tables for properties and values. Rows pass through addCells, which puts the cells in their
 * columns; addComponent adds the columns and properties that named objects share, and writeValue
 * files a value under solution, object, type and sub-object. The methods share the row sets and
 * append to them, so the order of the calls is the order of the rows. The reader depends on this
 * where it makes classes one after the other, and on the same keys for finding values again.
 */
#include "scheduler/model/tables/TQXTableWriter.h"

#include "scheduler/base/text.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/tables/values.h"
#include "scheduler/model/visit.h"

#include <algorithm>
#include <array>

static const TUid nil;

// Takes null, so that callers can pass on a reference that may not be set.
static TUid idOf(const IQXObject* object) { return object ? object->getID() : nil; }

// A variable is named by its owner and itself: the struct of a slot, the class of a class slot, none for the others.
static TUid ownerOf(const IQXVariable* variable) {
    // The cast gives null for a null variable too, which then ends in the nil below.
    if (const auto* slot = dynamic_cast<const IQXClassSlot*>(variable)) return slot->getClass().getID();
    return variable ? variable->getStructID() : nil;
}

// For tables whose rows have no name and description, or that only join two objects.
void TQXTableWriter::add(const TQXTable& table, std::initializer_list<Cell> cells) { addCells(table, {}, cells); }

void TQXTableWriter::addComponent(const TQXComponentTable& table, const IQXComponent& component,
                                  std::initializer_list<Cell> cells) {
    // Escaped here because readComponent unescapes it.
    const dstring descr = escapeCPP(component.getDescr());
    addCells(table, {{table.id, component.getID()}, {table.name, component.getName()}, {table.descr, descr}}, cells);
    writeProperties(component);
}

// A row ends with its last cell.
void TQXTableWriter::addCells(const TQXTable& table, std::initializer_list<Cell> first,
                              std::initializer_list<Cell> second) {
    // One place for each column, empty at first. Cells may come in any order, and a column that is
    // left out between others stays empty: cells for columns 0, 1 and 4 make a row of five with 2
    // and 3 empty.
    std::array<std::string_view, TQXTable::mostColumns> texts;
    int count = 0;
    for (const auto& cells : {first, second})
        for (const Cell& cell : cells) {
            // A cell without a column stands for one that doesn't apply; callers use it for
            // optional cells.
            if (cell.column < 0) continue;
            // Only a view of the text, so the cells must live until the row is appended. They do,
            // as the caller's lists last for the whole call.
            texts[cell.column] = cell.text.view();
            count = std::max(count, cell.column + 1);
        }
    rows[table].append(std::span<const std::string_view>(texts).first(count));
}

// With a null for the last parameter all solutions are written, otherwise just that one. What the
// rows held before is dropped.
void TQXTableWriter::write(const IQXProject& project, TQXRowSets& rows, const IQXSolution* only) {
    // The current version tells the reader which layout to expect, such as where the value of a
    // variable stands.
    rows.common = {TQXCommonData::currentVersion, project.getID(), project.getMainJob().getID(),
                   idOf(project.getActiveProfile())};
    for (TQXRows& table : rows.tables) table.clear();
    // Goes with the table of values, entry for row, so both must be emptied together.
    rows.valueTypes.clear();
    TQXTableWriter(rows).writeProject(project, only);
}

void TQXTableWriter::writeProject(const IQXProject& project, const IQXSolution* only) {
    for (const IQXVariable& variable : project.getVariables()) {
        addComponent(tVariables, variable,
                     {{tVariables.kind, variable.getKind()}, {tVariables.type, variable.getType()}});
        writeVariableValue(variable);
    }
    // The rows keep the order of this walk, and the reader makes the classes in the order of the
    // rows.
    forEachClass(project, [this](const IQXClass& item) {
        // Predefined classes exist in every project and get no row. What was added to them follows
        // in writeLate.
        if (!item.isPredefined()) writeClass(item);
    });
    for (const IQXQuantity& quantity : project.getQuantities()) writeQuantity(quantity);
    for (const IQXDiscrete& discrete : project.getDiscretes()) {
        addComponent(tDiscretes, discrete, {{tDiscretes.classID, discrete.getBaseClass().getID()}});
        writeStruct(discrete);
    }
    for (const IQXResource& resource : project.getResources()) {
        addComponent(tResources, resource, {{tResources.classID, resource.getBaseClass().getID()}});
        writeStruct(resource);
    }
    for (const IQXResourcePool& pool : project.getResourcePools()) {
        addComponent(tResourcePools, pool, {});
        // Membership has a table of its own, with one row for each pair, so a resource can be in
        // several pools.
        for (const IQXResource& resource : pool.getResources())
            add(tPools2Resources,
                {{tPools2Resources.poolID, pool.getID()}, {tPools2Resources.resourceID, resource.getID()}});
    }
    // Has a row like other jobs; the reader knows it by the identifier in the common data.
    writeJob(project.getMainJob());
    for (const IQXJob& job : project.getJobs()) writeJob(job);
    // Only jobs inside ordinary jobs get a row. The reader passes over rows that have the main job
    // outside.
    for (const IQXJob& job : project.getJobs())
        for (const IQXJob& inner : job.getJobs())
            add(tJobsHierarchy, {{tJobsHierarchy.outerID, job.getID()}, {tJobsHierarchy.innerID, inner.getID()}});
    // The predefined ones get no row, and their parameters and statements aren't written either.
    for (const IQXStatementClass& item : project.getConstraintClasses())
        if (!item.isPredefined()) writeStatementClass(item);
    writeStatements(project);
    for (const IQXSolution& solution : project.getSolutions())
        if (!only || only == &solution) writeSolution(solution);
    for (const IQXProfile& profile : project.getProfiles()) writeProfile(profile);
    writeLate(project);
}

// What older programs don't know. They read rows in the order of their objects and stop at one that they don't expect,
// so these come last.
void TQXTableWriter::writeLate(const IQXProject& project) {
    // Without an owner, which keeps them apart from the name and the description below.
    writeProperties(project);
    // The project has no table. These two stand beside its properties, apart by the owner.
    for (const auto& [name, text] : {std::pair(projectName, project.getName()), {projectDescr, project.getDescr()}})
        if (!text.isEmpty())
            add(tProperties, {{tProperties.objectID, project.getID()},
                              {tProperties.subID, project.getID()},
                              {tProperties.name, dstring(name)},
                              {tProperties.type, TIValue::ttString},
                              {tProperties.value, textToCell(text)}});
    // The struct goes along as the owner, since readStruct looks for the properties of a slot
    // under both identifiers.
    forEachStruct(project, [this](const IQXStruct& item) {
        for (const IQXSlot& slot : item.getSlots()) writeProperties(slot, item.getID());
    });
    // Predefined slots have no row in the table of slots, but a class can give them another value,
    // so only the value is written. This is done for all classes, the rest below just for
    // predefined ones, as writeClass has done it for the others.
    forEachClass(project, [this](const IQXClass& item) {
        for (const IQXClassSlot& slot : item.getSlots())
            if (slot.isPredefined()) writeVariableValue(slot);
        if (!item.isPredefined()) return;
        writeStatements(item);
        writeOwnSlots(item);
    });
}

void TQXTableWriter::writeValue(const TUid& solution, const TUid& object, int objectType, const TUid& sub,
                                const TIValue& value) {
    // The key must match what the reader asks for: a nil solution for the project's own value, and
    // a nil sub-object where the object has just one value.
    add(tValues, {{tValues.solutionID, solution},
                  {tValues.objectID, object},
                  {tValues.objectType, objectType},
                  {tValues.subID, sub},
                  {tValues.value, valueToCell(value)}});
    // The row holds only text, so the type is noted beside it, in the same order. A row added to
    // this table in another way would shift all types behind it.
    rows.valueTypes.push_back(value.getType());
}

// A project variable or a slot of a class.
void TQXTableWriter::writeVariableValue(const IQXVariable& variable) {
    // The value of a class slot is filed under its class, that of another variable under its
    // owner, or under nil if it has none.
    const auto* slot = dynamic_cast<const IQXClassSlot*>(&variable);
    writeValue(nil, slot ? slot->getClass().getID() : idOf(variable.getOwner()), variable.getObjectType(),
               variable.getID(), variable.getValue());
}

// The owner is given only for a slot of a struct, where it is the struct.
void TQXTableWriter::writeProperties(const IQXObject& object, const TUid& owner) {
    for (const IQXProperty& property : object.getProperties())
        add(tProperties, {{tProperties.objectID, object.getID()},
                          {tProperties.subID, owner},
                          {tProperties.name, textToCell(property.getName())},
                          {tProperties.type, property.getValue().getType()},
                          {tProperties.value, valueToCell(property.getValue())}});
}

// Called for classes that aren't predefined; the values of their predefined slots are written
// later by writeLate.
void TQXTableWriter::writeClass(const IQXClass& item) {
    addComponent(tClasses, item, {{tClasses.baseClassID, item.getBaseClass()}});
    writeStatements(item);
    writeOwnSlots(item);
}

void TQXTableWriter::writeOwnSlots(const IQXClass& item) {
    // Counts the predefined slots too, so the numbers are positions in the whole list: behind 3
    // predefined slots the added ones get 3 and 4.
    int order = -1;
    for (const IQXClassSlot& slot : item.getSlots()) {
        ++order;
        if (slot.isPredefined()) continue;
        addComponent(tSlots, slot,
                     {{tSlots.classID, item.getID()},
                      {tSlots.order, order},
                      {tSlots.kind, slot.getKind()},
                      {tSlots.type, slot.getType()}});
        // Follows the row of the slot, with the class as the object and the slot as the
        // sub-object.
        writeVariableValue(slot);
    }
}

void TQXTableWriter::writeStatements(const IQXCompound& compound) {
    for (const IQXStatement& statement : compound.getStatements()) {
        // Predefined statements aren't stored, so reading doesn't double them.
        if (statement.isPredefined()) continue;
        addComponent(
            tStatements, statement,
            {{tStatements.objectID, compound.getID()}, {tStatements.classID, statement.getBaseClass().getID()}});
        writeArgs(statement);
        // The other types are described fully by their class and arguments; only a free-hand
        // statement has a text of its own.
        if (statement.getBaseClass().getType() != stFreeHand) continue;
        // A buffer for getModel to work with; the text is escaped afterwards, and readStatements
        // undoes that.
        dstring text;
        add(tModels, {{tModels.objectID, statement.getID()},
                      {tModels.objectType, otStatement},
                      {tModels.parsed, statement.isParsed()},
                      {tModels.text, escapeCPP(statement.getModel(text, false))}});
    }
}

void TQXTableWriter::writeArgs(const IQXStatement& statement) {
    int order = 0;
    for (const IQXArg& arg : statement.getArgs()) {
        const int type = arg.getType();
        const IQXObject* object = type == artObject ? arg.getObject() : nullptr;
        // Stays null for an object that isn't a variable, and also when there is no object.
        const auto* variable = dynamic_cast<const IQXVariable*>(object);
        // A variable takes two columns, itself and its owner. Another object leaves the first one
        // nil and puts its own identifier in the second, by which readArgs tells the two cases
        // apart. Without an object there is no cell for its type.
        add(tArgs, {{tArgs.id, arg.getID()},
                    {tArgs.objectID, statement.getID()},
                    {tArgs.objectType, otStatement},
                    {tArgs.order, order++},
                    {tArgs.type, type},
                    {tArgs.valueID, idOf(variable)},
                    {tArgs.valueOID, variable ? ownerOf(variable) : idOf(object)},
                    object ? Cell(tArgs.valueType, object->getObjectType()) : Cell()});
        writeProperties(arg);
        // Filed under the statement, with the argument as the sub-object.
        if (type == artValue) writeValue(nil, statement.getID(), otStatement, arg.getID(), arg.getValue());
    }
}

void TQXTableWriter::writeStruct(const IQXStruct& item) {
    writeStatements(item);
    // Only the values: the slots themselves come from the class when the struct is made again.
    for (const IQXSlot& slot : item.getSlots()) writeValue(nil, item.getID(), otSlot, slot.getID(), slot.getValue());
    for (const IQXQuantityUsage& usage : item.getQuantities()) {
        // The amount is either fixed or held by a variable. For a fixed one both variable columns
        // get nil and the amount goes to the table of values.
        const bool isValue = usage.getType() == qutValue;
        const IQXVariable* variable = isValue ? nullptr : usage.getConsumptionVariable();
        addComponent(tQuantityUsages, usage,
                     {{tQuantityUsages.structID, item.getID()},
                      {tQuantityUsages.quantityID, idOf(usage.getQuantity())},
                      {tQuantityUsages.consumptionType, usage.getConsumptionType()},
                      {tQuantityUsages.type, usage.getType()},
                      {tQuantityUsages.variableOID, ownerOf(variable)},
                      {tQuantityUsages.variableID, idOf(variable)}});
        // The usage has only this one value, so the sub-object is nil, as setConsumption expects.
        if (isValue) writeValue(nil, usage.getID(), otQuantityUsage, nil, usage.getConsumptionValue());
    }
}

void TQXTableWriter::writeQuantity(const IQXQuantity& quantity) {
    addComponent(tQuantities, quantity, {{tQuantities.classID, quantity.getBaseClass().getID()}});
    writeStruct(quantity);
    // Keeps the sequence of the breaks, by which the reader sorts them.
    int order = 0;
    for (const IQXBreak& item : quantity.getBreaks()) {
        add(tBreaks, {{tBreaks.id, item.getID()}, {tBreaks.objectID, quantity.getID()}, {tBreaks.order, order++}});
        writeProperties(item);
        // Both values have the break as object; the fixed identifiers tell the time from the
        // addition.
        writeValue(nil, item.getID(), otBreak, idBreakTime, item.getTime());
        writeValue(nil, item.getID(), otBreak, idBreakAddition, item.getAddition());
    }
}

void TQXTableWriter::writeJob(const IQXJob& job) {
    addComponent(tJobs, job, {{tJobs.classID, job.getBaseClass().getID()}, {tJobs.tight, job.isTightSubjobs()}});
    // Writes the quantity usages as well; the discretes and resources below are what a job has
    // beyond other structs.
    writeStruct(job);
    for (const IQXDiscreteUsage& usage : job.getDiscretes()) {
        const bool isValue = usage.getType() == dutValue;
        const IQXVariable* variable = isValue ? nullptr : usage.getConsumptionVariable();
        addComponent(tDiscreteUsages, usage,
                     {{tDiscreteUsages.jobID, job.getID()},
                      {tDiscreteUsages.discreteID, idOf(usage.getDiscrete())},
                      {tDiscreteUsages.type, usage.getType()},
                      {tDiscreteUsages.variableOID, ownerOf(variable)},
                      {tDiscreteUsages.variableID, idOf(variable)}});
        if (isValue) writeValue(nil, usage.getID(), otDiscreteUsage, nil, usage.getConsumptionValue());
    }
    // Nil marks these as the job's own usages and not those of a solution.
    writeResourceUsages(job.getResources(), nil, job.getID());
}

// Used for a job and for a solution, which differ only in the identifier of the solution. Both
// store the job, since the reader looks for the two together.
void TQXTableWriter::writeResourceUsages(const IQXObjectContainer<IQXResourceUsage>& usages, const TUid& solution,
                                         const TUid& job) {
    for (const IQXResourceUsage& usage : usages) {
        const IQXClassSlot* power = usage.getPower();
        const IQXVariable* volume = usage.getVolume();
        // The target may be a resource or a pool; the type column tells the reader where to look
        // for it.
        addComponent(tResourceUsages, usage,
                     {{tResourceUsages.solutionID, solution},
                      {tResourceUsages.jobID, job},
                      {tResourceUsages.resourceID, idOf(usage.getResource())},
                      {tResourceUsages.type, usage.getType()},
                      {tResourceUsages.quantity, usage.getQuantity()},
                      {tResourceUsages.exclusive, usage.isExclusive()},
                      {tResourceUsages.arbitrary, usage.isArbitrary()},
                      {tResourceUsages.powerOID, ownerOf(power)},
                      {tResourceUsages.powerID, idOf(power)},
                      {tResourceUsages.volumeOID, ownerOf(volume)},
                      {tResourceUsages.volumeID, idOf(volume)}});
        // The resources chosen for the usage. The solution is stored again, so that the choice in
        // a schedule stays apart from the one in the plan.
        for (const IQXResource& resource : usage.getResources())
            add(tRUsages2Resources, {{tRUsages2Resources.solutionID, solution},
                                     {tRUsages2Resources.usageID, usage.getID()},
                                     {tRUsages2Resources.resourceID, resource.getID()}});
    }
}

void TQXTableWriter::writeStatementClass(const IQXStatementClass& item) {
    addComponent(tStatementClasses, item, {{tStatementClasses.type, item.getType()}});
    writeStatements(item);
    int order = 0;
    for (const IQXParameter& parameter : item.getParameters()) {
        const TQXParameterType type = parameter.getType();
        // The object type that an argument must have, or the type of the value.
        Cell subType;
        // For a parameter of another type the cell has no column and is left out.
        if (type == ptObject) subType = {tParameters.subType, parameter.getSubType()};
        if (type == ptValue) subType = {tParameters.subType, parameter.getValue().getType()};
        addComponent(
            tParameters, parameter,
            {{tParameters.classID, item.getID()}, {tParameters.order, order++}, {tParameters.type, type}, subType});
        // The default of the parameter, under its class as object. Its type is in the row just
        // written, so the reader can set it first.
        if (type == ptValue) writeValue(nil, item.getID(), otParameter, parameter.getID(), parameter.getValue());
    }
}

// Gives null if the object isn't such a usage or takes its amount from a variable. The code for a
// fixed amount is a parameter because the two kinds of usage name it differently.
template <class Usage>
static const TIValue* fixedConsumption(const IQXObject& object, int valueType) {
    const auto* usage = dynamic_cast<const Usage*>(&object);
    return usage && usage->getType() == valueType ? &usage->getConsumptionValue() : nullptr;
}

// Stores only what differs from the project: if a variable has 8 there and 8 in the solution, no
// row is written, but with 10 in the solution there is one. The reader starts with the project's
// values and puts these rows over them.
void TQXTableWriter::writeSolution(const IQXSolution& solution) {
    const TUid id = solution.getID();
    addComponent(tSolutions, solution, {{tSolutions.refined, solution.isRefined()}});
    for (const IQXSolutionValue& value : solution.getObjects()) {
        // An entry may have lost its object; there would be nothing to file the value under.
        if (!value.getObject()) continue;
        const IQXObject& object = *value.getObject();
        if (const auto* variable = dynamic_cast<const IQXVariable*>(&object)) {
            if (!value.getValue().isSame(variable->getValue()))
                writeValue(id, variable->getStructID(), object.getObjectType(), object.getID(), value.getValue());
            // Variables are done, whether a row was written or not; what follows is about usages.
            continue;
        }
        // Tries a discrete usage first, then a quantity usage. For other objects, and for usages
        // with a variable, this stays null and no row is written.
        const TIValue* own = fixedConsumption<IQXDiscreteUsage>(object, dutValue);
        if (!own) own = fixedConsumption<IQXQuantityUsage>(object, qutValue);
        if (own && !value.getValue().isSame(*own))
            writeValue(id, object.getID(), object.getObjectType(), nil, value.getValue());
    }
    // The same table as for the jobs' own usages, now with the identifier of the solution.
    for (const IQXSolutionUsage& usage : solution.getUsages())
        writeResourceUsages(usage.getUsages(), id, idOf(usage.getJob()));
}

void TQXTableWriter::writeProfile(const IQXProfile& profile) {
    addComponent(tProfiles, profile,
                 {{tProfiles.accuracy, profile.getAccuracyDigits()}, {tProfiles.solutions, profile.getMaxSolutions()}});
    writeStatements(profile);
    // One row for each heuristic with its index and state, so those that are switched off are
    // stored too.
    for (const IQXEnumValue& heuristic : profile.getHeuristics().getValues())
        add(tHeuristics, {{tHeuristics.profileID, profile.getID()},
                          {tHeuristics.type, heuristic.getIndex()},
                          {tHeuristics.state, heuristic.getState()}});
}
