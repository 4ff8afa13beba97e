/*
 * Makes model objects out of table rows and ties them together. The constructor indexes the child
 * tables by their owner's key, then readProject goes through the main tables in a fixed order,
 * creates an object for a row and fetches its slots, usages, breaks and values through those
 * indices. Two lists carry work from one step to a later one: compounds, whose statements wait for
 * the statement classes, and links, small closures that look up references once the objects exist.
 * Solutions come last, because they look up objects in the finished project and use the list of
 * links again for themselves.
 */
#include "scheduler/model/tables/TQXTableReader.h"

#include "scheduler/base/text.h"
#include "scheduler/model/TQXAutoUpdate.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/tables/values.h"
#include "scheduler/model/visit.h"

#include <algorithm>
#include <map>
#include <new>

// Versions that changed what a column means.
static constexpr int versionWithArbitrary = 13;
// From this version the value row of a project variable bears its owner as the object and the
// variable as the sub-object. Before, the variable itself was the object and there was no
// sub-object.
static constexpr int versionWithOwnedVariables = 14;

// In a key it means no solution, that is the project's own data, or no sub-object.
static const TUid nil;

using Key = TQXRowIndex::Key;

// Each object has all the slots of its class, and each class those of its base: a small file can ask for a thousand
// times its size. Projects that somebody saved have a value for each slot.
static void checkSize(const TQXRowSets& rows) {
    constexpr std::size_t mostSlots = 2'000'000;
    std::map<TUid, std::size_t> slotsOf; // by class
    // After this loop the map holds what a class adds itself; the next one turns that into totals
    // with the inherited slots.
    for (const TQXRow& row : rows[tSlots]) ++slotsOf[row.getUid(tSlots.classID)];
    std::size_t count = 0;
    // Relies on a base class having its row before the classes made from it. With 3 slots in the
    // base and 2 rows of its own, a class comes to 5.
    for (const TQXRow& row : rows[tClasses]) {
        // The reference stays valid although the next line may insert another key: a std::map
        // doesn't move its elements.
        std::size_t& own = slotsOf[row.getUid(tClasses.id)];
        // The cap keeps long chains of classes from overflowing the sum. One above the limit is
        // enough to make the check at the end fail, unless there are that many value rows.
        own = std::min(own + slotsOf[row.getUid(tClasses.baseClassID)], mostSlots + 1);
        count += own;
    }
    const auto add = [&](const auto& table) {
        // An object counts with all the slots of its class; a class that has no rows counts as 0.
        for (const TQXRow& row : rows[table]) count += slotsOf[row.getUid(table.classID)];
    };
    add(tJobs);
    add(tResources);
    add(tDiscretes);
    add(tQuantities);
    // The limit grows with the value rows: 3,000,000 slots pass if there are as many values, but
    // not with a thousand of them.
    if (count > std::max(mostSlots, std::size_t(rows[tValues].getCount()))) throw std::bad_alloc();
}

// The columns given to an index are its key, and the callers must pass their keys in the same
// order. The values have two indices: one finds a single value by its full key, the other all rows
// of a solution.
TQXTableReader::TQXTableReader(const TQXRowSets& rows, IQXProject& project, IQXJob* place)
    : rows(rows),
      version(rows.common.version),
      project(project),
      place(place),
      args(rows, tArgs, {tArgs.objectID}),
      breaks(rows, tBreaks, {tBreaks.objectID}),
      discreteUsages(rows, tDiscreteUsages, {tDiscreteUsages.jobID}),
      heuristics(rows, tHeuristics, {tHeuristics.profileID}),
      models(rows, tModels, {tModels.objectID}),
      parameters(rows, tParameters, {tParameters.classID}),
      pools(rows, tPools2Resources, {tPools2Resources.poolID}),
      properties(rows, tProperties, {tProperties.objectID, tProperties.subID}),
      quantityUsages(rows, tQuantityUsages, {tQuantityUsages.structID}),
      resourceUsages(rows, tResourceUsages, {tResourceUsages.solutionID, tResourceUsages.jobID}),
      chosenResources(rows, tRUsages2Resources, {tRUsages2Resources.solutionID, tRUsages2Resources.usageID}),
      slots(rows, tSlots, {tSlots.classID}),
      statements(rows, tStatements, {tStatements.objectID}),
      values(rows, tValues, {tValues.solutionID, tValues.objectID, tValues.objectType, tValues.subID}),
      solutionValues(rows, tValues, {tValues.solutionID}) {}

// The size is checked before the project is touched, so a refusal leaves it as it was.
void TQXTableReader::read(const TQXRowSets& rows, IQXProject& project) {
    checkSize(rows);
    // Lives until the method returns and so spans the whole reading.
    const TQXAutoUpdate update(project);
    // The identifiers must be set before readProject, which finds the project's properties and
    // values and the row of its main job by them.
    project.setID(rows.common.project);
    if (!rows.common.mainJob.isEmpty()) project.getMainJob().setID(rows.common.mainJob);
    // First of all it gives up the name that it has in a new project: another object may be called so.
    for (const TQXRow& job : rows[tJobs]) {
        // The first row with the identifier counts, as it does in readJobs.
        if (job.getUid(tJobs.id) != rows.common.mainJob) continue;
        if (job.has(tJobs.name)) project.getMainJob().setName(job.getString(tJobs.name));
        break;
    }
    TQXTableReader(rows, project).readProject();
}

// A place that isn't null tells the later steps to leave alone the project's own texts and
// properties, its predefined classes, its main job and its choice of profile.
void TQXTableReader::append(const TQXRowSets& rows, IQXProject& project, IQXJob& place) {
    const TQXAutoUpdate update(project);
    TQXTableReader(rows, project, &place).readProject();
}

// The order matters: whatever is looked up at once must have been made by an earlier step. Classes
// come before the objects made from them, and discretes, resources and pools before the jobs that
// use them.
void TQXTableReader::readProject() {
    if (!place) {
        readProperties(project);
        readProjectTexts();
    }
    readVariables();
    readClasses();
    readQuantities();
    for (const TQXRow& row : rows[tDiscretes])
        readStruct(row, project.createDiscrete(project.findDiscreteClass(row.getUid(tDiscretes.classID))));
    // Before the pools and the jobs, which look up resources directly and not by a link.
    for (const TQXRow& row : rows[tResources])
        readStruct(row, project.createResource(project.findResourceClass(row.getUid(tResources.classID))));
    readPools();
    readJobs();
    readHierarchy();
    readStatementClasses();
    readProfiles();

    // The project isn't read from a row of its own, so it joins the list here.
    compounds.push_back(&project);
    // The row of the main job is skipped when there is a place, so readCompound hasn't put the
    // place on the list.
    if (place && place->isDefault()) compounds.push_back(place);
    for (IQXCompound* compound : compounds) readStatements(*compound);
    // Reading statements adds links for their arguments, so the links can't run before that loop
    // is through.
    for (const auto& link : links) link();
    // This must stay behind the loop over the links, because readSolutions empties that list.
    readSolutions();
}

// The column groups that tables share ---------------------------------------------------------------------------------

// Without an identifier of its own, an object of a damaged store would be found wherever none is meant.
void TQXTableReader::readObject(const TUid& id, IQXObject& object) {
    if (!id.isEmpty()) object.setID(id);
    // Properties are found by the object's identifier, so it has to be set first.
    readProperties(object);
}

// The project and its main job may have those of another project.
void TQXTableReader::readProperties(IQXObject& object, const TUid& owner) {
    object.initProperties();
    // The owner is empty for most objects. For a slot of a struct it is the struct, so that the
    // same slot can have other properties in another struct.
    for (const TQXRow& property : properties.takeDistinct({object.getID(), owner}, tProperties.name)) {
        if (!property.has(tProperties.name)) continue;
        // A property without a value cell is still added and keeps the value that it starts with.
        TIValue& value = object.addProperty(cellToText(property.getString(tProperties.name)));
        if (property.has(tProperties.value))
            cellToValue(value, property.getString(tProperties.value),
                        property.getCode(tProperties.type, TIValue::ttUid));
    }
}

void TQXTableReader::readComponent(const TQXRow& row, IQXComponent& component) {
    // The tables of components have these columns in the same positions, so one object serves for
    // the rows of them all.
    static constexpr TQXComponentTable columns;
    readObject(row.getUid(columns.id), component);
    component.setName(row.getString(columns.name));
    // Without the cell the description stays as the object was made with it.
    if (!row.has(columns.descr)) return;
    dstring descr = row.getString(columns.descr);
    // Undoes the escapeCPP of the writer.
    component.setDescr(unescapeCPP(descr));
}

// The list keeps plain pointers, so the object must stay where it is until readProject has gone
// through them.
void TQXTableReader::readCompound(const TQXRow& row, IQXCompound& compound) {
    readComponent(row, compound);
    compounds.push_back(&compound);
}

// Without a row the value stays as the model made it.
bool TQXTableReader::readValue(const TUid& object, int objectType, const TUid& sub, TIValue& value) {
    // The nil at the front picks the project's own value; the rows of a solution bear its
    // identifier there.
    const TQXRow row = values.takeOne({nil, object, TQXRowIndex::keyOf(objectType), sub});
    // The text is read as the type that the value has already, so callers must set the type
    // beforehand.
    if (row.has(tValues.value)) cellToValue(value, row.getString(tValues.value), value.getType());
    // True even for a row with an empty cell: readVariables needs to know whether the row exists,
    // not whether it says something.
    return row.getCount() > 0;
}

void TQXTableReader::readStruct(const TQXRow& row, IQXStruct& item) {
    readCompound(row, item);
    // The slots are there since the struct was made from its class. Rows fill them but don't add
    // any.
    for (IQXSlot& slot : item.getSlots()) {
        readValue(item.getID(), otSlot, slot.getID(), slot.getValue());
        readProperties(slot, item.getID());
    }
    readQuantityUsages(item);
}

// Objects -------------------------------------------------------------------------------------------------------------

void TQXTableReader::readProjectTexts() {
    // Both texts are kept among the properties, with the project as object and as owner, which
    // sets them apart from its real properties.
    dstring name, descr;
    // A row that isn't called projectName is taken for the description.
    for (const TQXRow& row : properties.takeAll({project.getID(), project.getID()}))
        (row.getText(tProperties.name) == projectName ? name : descr) = cellToText(row.getString(tProperties.value));
    if (!(name == project.getName())) project.setName(name);
    // The writer leaves out an empty text, so without a row the description becomes empty.
    project.setDescr(descr);
}

void TQXTableReader::readVariables() {
    for (const TQXRow& row : rows[tVariables]) {
        IQXVariable& variable = project.createVariable(row.getCode(tVariables.kind, vkVolume),
                                                       row.getCode(tVariables.type, vtIntervalReal));
        readComponent(row, variable);
        // The identifier comes from the row through readComponent; the value can't be found
        // before.
        const TUid id = variable.getID();
        TIValue& value = variable.getValue();
        // Three places for a value: under the variable alone in old stores, under the project and
        // the variable in newer ones, and under no owner and the variable when the project has no
        // such row. In version 13 the first is asked, from 14 on the second and then the third.
        if (version < versionWithOwnedVariables)
            readValue(id, otVariable, nil, value);
        else if (!readValue(project.getID(), otVariable, id, value))
            readValue(nil, otVariable, id, value);
    }
}

// The standard classes exist. What was added to them comes last: classes made from them don't have it. A project that
// takes in another one keeps its own, which new classes give up.
void TQXTableReader::readClasses() {
    // Classes are made in the order of their rows, so that a later row can name an earlier class
    // as its base.
    for (const TQXRow& row : rows[tClasses]) {
        IQXClass* item = project.createClass(row.getUid(tClasses.baseClassID));
        // Its slots and statements are passed over with it, as they are read only through the
        // class.
        if (!item) continue;
        item->initStatements();
        // Must come before readOwnSlots, which first sets the values of the slots already there
        // and then adds the others.
        item->initSlots();
        readCompound(row, *item);
        readOwnSlots(*item);
    }
    if (place) return;
    forEachClass(project, [this](IQXClass& item) {
        // The classes made from rows have had their slots read in the loop above.
        if (!item.isPredefined()) return;
        readOwnSlots(item);
        compounds.push_back(&item);
    });
}

void TQXTableReader::readOwnSlots(IQXClass& item) {
    // The values of slots that the class didn't add itself are kept under this class, so it can
    // differ from its base.
    for (IQXClassSlot& slot : item.getSlots()) readValue(item.getID(), otClassSlot, slot.getID(), slot.getValue());
    // Only the sequence of the order numbers matters. The writer counts predefined slots too, so
    // the first row may well have the number 3.
    for (const TQXRow& row : slots.takeOrdered({item.getID()}, tSlots.order)) {
        IQXClassSlot& slot = item.addSlot(row.getCode(tSlots.kind, vkVolume), row.getCode(tSlots.type, vtIntervalReal));
        readComponent(row, slot);
        readValue(item.getID(), otClassSlot, slot.getID(), slot.getValue());
    }
}

void TQXTableReader::readStatementClasses() {
    for (const TQXRow& row : rows[tStatementClasses]) {
        // The statements inside these classes wait in the list of compounds, since they may be of
        // a statement class that comes later.
        IQXStatementClass& item = project.createConstraintClass();
        readCompound(row, item);
        for (const TQXRow& parameterRow : parameters.takeOrdered({item.getID()}, tParameters.order)) {
            IQXParameter& parameter = item.addParameter(parameterRow.getCode(tParameters.type, ptEnum));
            readComponent(parameterRow, parameter);
            // One column with two meanings: the type of object for ptObject, the type of the value
            // for ptValue.
            if (parameter.getType() == ptObject)
                parameter.setSubType(parameterRow.getCode(tParameters.subType, otNone));
            if (parameter.getType() != ptValue) continue;
            // Has to come before readValue, which reads the text as the type that it finds.
            parameter.getValue().setType(parameterRow.getCode(tParameters.subType, TIValue::ttUid));
            readValue(item.getID(), otParameter, parameter.getID(), parameter.getValue());
        }
    }
}

void TQXTableReader::readQuantities() {
    for (const TQXRow& row : rows[tQuantities]) {
        IQXQuantity& quantity = project.createQuantity(project.findQuantityClass(row.getUid(tQuantities.classID)));
        readStruct(row, quantity);
        for (const TQXRow& breakRow : breaks.takeOrdered({quantity.getID()}, tBreaks.order)) {
            IQXBreak& item = quantity.addBreak();
            readObject(breakRow.getUid(tBreaks.id), item);
            // A break has two values, told apart by fixed identifiers in the place of the
            // sub-object.
            readValue(item.getID(), otBreak, idBreakTime, item.getTime());
            readValue(item.getID(), otBreak, idBreakAddition, item.getAddition());
        }
    }
}

void TQXTableReader::readPools() {
    for (const TQXRow& row : rows[tResourcePools]) {
        IQXResourcePool& pool = project.createResourcePool();
        readComponent(row, pool);
        // A member that isn't found is left out, and the pool stays with the others.
        for (const TQXRow& member : pools.takeAll({pool.getID()}))
            if (IQXResource* resource = project.findResource(member.getUid(tPools2Resources.resourceID)))
                pool.attachResource(*resource);
    }
}

void TQXTableReader::readJobs() {
    // When adding to a project, the place stands for the main job of the rows.
    const TUid mainJob = (place ? *place : project.getMainJob()).getID();
    // Only the first row with this identifier is the main job. A second one becomes an ordinary
    // job and doesn't overwrite it.
    bool mainJobIsOpen = true;
    for (const TQXRow& row : rows[tJobs]) {
        const bool isMain = mainJobIsOpen && row.getUid(tJobs.id) == mainJob;
        if (isMain) mainJobIsOpen = false;
        // The place keeps its own name, slots and usages.
        if (isMain && place) continue;
        IQXJob& job =
            isMain ? project.getMainJob() : project.createJob(project.findJobClass(row.getUid(tJobs.classID)));
        readStruct(row, job);
        readDiscreteUsages(job);
        // Under nil are the usages that belong to the job itself and not to a solution. The
        // callback attaches the usage before the row is read into it.
        readResourceUsages(nil, job.getID(), [&]() -> IQXResourceUsage& {
            IQXResourceUsage& usage = project.createResourceUsage();
            job.attachResource(usage);
            return usage;
        });
        job.setTightSubjobs(row.getInt(tJobs.tight, 0) == 1);
    }
}

// The model itself refuses a job that would come to hold itself.
void TQXTableReader::readHierarchy() {
    for (const TQXRow& row : rows[tJobsHierarchy]) {
        IQXJob* outer = project.findJob(row.getUid(tJobsHierarchy.outerID));
        IQXJob* inner = project.findJob(row.getUid(tJobsHierarchy.innerID));
        // A row with an unknown job, or with the main job outside, has no effect.
        if (outer && inner && !outer->isMainJob()) outer->attachJob(*inner);
    }
}

// A store without profiles keeps the project's own; the active one is always one of the list.
void TQXTableReader::readProfiles() {
    // Returning here also keeps the list from being emptied and the last line from asking an empty
    // list for its first profile.
    if (rows[tProfiles].getCount() == 0) return;
    if (!place) project.getProfiles().clear(true);
    for (const TQXRow& row : rows[tProfiles]) {
        IQXProfile& profile = project.createProfile();
        readCompound(row, profile);
        profile.setAccuracyDigits(row.getInt(tProfiles.accuracy, 0));
        profile.setMaxSolutions(row.getInt(tProfiles.solutions, 0));
        for (const TQXRow& heuristic : heuristics.takeOrdered({profile.getID()}, tHeuristics.type))
            profile.setHeuristic(TQXHeuristicType(heuristic.getInt(tHeuristics.type, 0)),
                                 heuristic.getInt(tHeuristics.state, 0) != 0);
    }
    if (place) return;
    // If the stored one isn't found, the first of the list takes its place; there is one, because
    // at least one row was read.
    IQXProfile* active = project.getProfiles().find(rows.common.activeProfile);
    project.setActiveProfile(active ? *active : *project.getProfiles().getAt(0));
}

// Usages --------------------------------------------------------------------------------------------------------------

// Columns: a usage's table, which names the type and the variable that holds the amount.
template <class Table, class Usage>
void TQXTableReader::setConsumption(const Table& columns, const TQXRow& row, Usage& usage) {
    // Any type but 0 means a fixed amount, kept in the table of values under the usage. With 0 a
    // variable holds it.
    if (row.getInt(columns.type, 0) != 0) {
        // Works on a copy that already has the right type; without a row the same amount is set
        // again.
        TIValue value = usage.getConsumptionValue();
        readValue(usage.getID(), usage.getObjectType(), nil, value);
        usage.setConsumptionValue(value);
        return;
    }
    // The variable may be a slot of an object that is still to be read. The identifiers are copied
    // into the link, as the row is only at hand now.
    links.push_back([this, &usage, owner = row.getUid(columns.variableOID), id = row.getUid(columns.variableID)] {
        if (const IQXVariable* variable = project.findVariable(owner, id)) usage.setConsumptionVariable(*variable);
    });
}

void TQXTableReader::readQuantityUsages(IQXStruct& item) {
    for (const TQXRow& row : quantityUsages.takeAll({item.getID()})) {
        IQXQuantityUsage& usage =
            project.createQuantityUsage(row.getCode(tQuantityUsages.consumptionType, ctAllAtFinish));
        readComponent(row, usage);
        setConsumption(tQuantityUsages, row, usage);
        item.attachQuantity(usage);
        // Quantities are structs and may have usages themselves, so one can refer to a quantity
        // further down the table.
        links.push_back([this, &usage, id = row.getUid(tQuantityUsages.quantityID)] {
            if (IQXQuantity* quantity = project.findQuantity(id)) usage.setQuantity(quantity);
        });
    }
}

void TQXTableReader::readDiscreteUsages(IQXJob& job) {
    for (const TQXRow& row : discreteUsages.takeAll({job.getID()})) {
        IQXDiscreteUsage& usage = project.createDiscreteUsage();
        readComponent(row, usage);
        // The discretes have all been read by now, so no link is needed. If it isn't found, the
        // usage stays without one.
        if (IQXDiscrete* discrete = project.findDiscrete(row.getUid(tDiscreteUsages.discreteID)))
            usage.setDiscrete(discrete);
        setConsumption(tDiscreteUsages, row, usage);
        job.attachDiscrete(usage);
    }
}

// Serves jobs and solutions alike; the callback decides where a new usage goes. It is called only
// after a row has passed the check of its target, so a skipped row leaves no empty usage.
template <class AddUsage>
void TQXTableReader::readResourceUsages(const TUid& solution, const TUid& job, AddUsage addUsage) {
    static constexpr const TQXResourceUsagesTable& columns = tResourceUsages;
    const bool hasArbitrary = version >= versionWithArbitrary;
    // Rows before version 13 lack the arbitrary column, so power and volume stand one position
    // further to the front.
    const int shift = hasArbitrary ? 0 : 1; // of the columns behind it
    for (const TQXRow& row : resourceUsages.takeAll({solution, job})) {
        const TUid target = row.getUid(columns.resourceID);
        IQXResource* resource = nullptr;
        IQXResourcePool* pool = nullptr;
        if (row.getInt(columns.type, 0) == rutPool)
            pool = project.findResourcePool(target);
        else
            resource = project.findResource(target);
        // A usage of the job itself is kept without its resource, but one of a solution is
        // dropped.
        if (!solution.isEmpty() && !resource && !pool) continue; // a schedule chose somebody
        IQXResourceUsage& usage = addUsage();
        readComponent(row, usage);
        usage.setExclusive(row.getInt(columns.exclusive, 0) != 0);
        if (hasArbitrary) usage.setArbitrary(row.getInt(columns.arbitrary, 0) != 0);
        if (pool) usage.setResource(pool);
        if (resource) usage.setResource(resource);
        usage.setQuantity(row.getInt(columns.quantity, 0)); // a new resource sets it back
        // Power is a slot of a class, and the classes exist, so it is looked up at once.
        const auto power =
            project.findClassSlot(row.getUid(columns.powerOID - shift), row.getUid(columns.powerID - shift));
        if (power) usage.setPower(power);
        // The volume may be a slot of a job that hasn't been read yet.
        links.push_back(
            [this, &usage, owner = row.getUid(columns.volumeOID - shift), id = row.getUid(columns.volumeID - shift)] {
                if (IQXVariable* volume = id.isEmpty() ? nullptr : project.findVariable(owner, id))
                    usage.setVolume(volume);
            });
        // Needs the identifier that readComponent gave the usage. The solution is part of the key,
        // so the choices of a schedule don't mix with those of the plan.
        for (const TQXRow& chosen : chosenResources.takeAll({solution, usage.getID()}))
            if (IQXResource* resource = project.findResource(chosen.getUid(tRUsages2Resources.resourceID)))
                usage.attachResource(*resource);
    }
}

// Statements ----------------------------------------------------------------------------------------------------------

void TQXTableReader::readStatements(IQXCompound& compound) {
    for (const TQXRow& row : statements.takeAll({compound.getID()})) {
        IQXStatement* statement = compound.addStatement(row.getUid(tStatements.classID));
        // Without the statement its arguments and its model are passed over as well.
        if (!statement) continue;
        readComponent(row, *statement);
        readArgs(*statement);
        // Only a free-hand statement has a text in the table of models.
        if (statement->getBaseClass().getType() != stFreeHand) continue;
        const TQXRow model = models.takeOne({statement->getID()});
        if (model.getCount() == 0) continue;
        statement->setParsed(model.getInt(tModels.parsed, 0) == 1);
        if (!model.has(tModels.text)) continue;
        dstring text = model.getString(tModels.text);
        statement->setModel(unescapeCPP(text), false);
    }
}

void TQXTableReader::readArgs(IQXStatement& statement) {
    // Counts the rows read and not their stored order, so gaps in the numbers do no harm.
    int position = 0;
    for (const TQXRow& row : args.takeOrdered({statement.getID()}, tArgs.order)) {
        // A fixed statement has its arguments from its class; the others get one for each row.
        if (statement.getBaseClass().getType() != stFixed) statement.addArg();
        IQXArg* arg = statement.getArgs().getAt(position++);
        // Ends a fixed statement that has more rows than arguments: with 2 arguments, the third
        // row stops the loop.
        if (!arg) break;
        readObject(row.getUid(tArgs.id), *arg);
        const int type = row.getInt(tArgs.type, -1);
        if (type == artValue) readValue(statement.getID(), otStatement, arg->getID(), arg->getValue());
        if (type != artObject) continue;
        // Captures the row by copy, since the loop's reference is gone when the link runs.
        links.push_back([this, arg, row] {
            // With a value identifier the argument is a variable and the other column names its
            // owner. Without one, that other column names the object itself.
            const TUid id = row.getUid(tArgs.valueID), owner = row.getUid(tArgs.valueOID);
            const auto objectType = TQXObjectType(row.getInt(tArgs.valueType, otNone));
            arg->setObject(id.isEmpty() ? project.findObject(objectType, owner) : project.findVariable(owner, id));
        });
    }
}

// Solutions -----------------------------------------------------------------------------------------------------------

void TQXTableReader::readSolutions() {
    for (const TQXRow& row : rows[tSolutions]) {
        IQXSolution& solution = project.createSolution(row.getInt(tSolutions.refined, 0) == 1);
        readComponent(row, solution);
        // Makes the entries that readSolutionValues fills; that method looks them up and adds
        // none.
        solution.createValues();
        readSolutionValues(solution);
        if (solution.isRefined()) continue;
        solution.createUsages();
        // The links of the project have run already. From here the list holds only those of the
        // solution at hand.
        links.clear();
        for (IQXSolutionUsage& usage : solution.getUsages())
            if (usage.getJob())
                readResourceUsages(solution.getID(), usage.getJob()->getID(),
                                   [&]() -> IQXResourceUsage& { return usage.addUsage(); });
        // Sets the volumes of the usages just read, before linkUsages works with them.
        for (const auto& link : links) link();
        solution.linkUsages();
    }
}

void TQXTableReader::readSolutionValues(IQXSolution& solution) {
    for (const TQXRow& row : solutionValues.takeAll({solution.getID()})) {
        const TUid id = row.getUid(tValues.objectID), sub = row.getUid(tValues.subID);
        const int type = row.getInt(tValues.objectType, 0);
        const IQXObject* object = nullptr;
        // Old stores have the variable in the column of the object, so it is looked up without an
        // owner.
        if (type == otVariable && version < versionWithOwnedVariables)
            object = project.findVariable(nil, id);
        else if (type == otVariable || type == otSlot)
            object = project.findVariable(id, sub);
        else
            object = project.findObject(TQXObjectType(type), id);
        // The writer stores only values that differ from the project's, so an entry without a row
        // keeps what createValues gave it. A row whose object or entry isn't found is skipped.
        TIValue* value = object ? solution.findObject(*object) : nullptr;
        if (value && row.has(tValues.value)) cellToValue(*value, row.getString(tValues.value), value->getType());
    }
}
