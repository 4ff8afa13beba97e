#include "scheduler/model/tables/TQXTableReader.h"

#include "scheduler/base/text.h"
#include "scheduler/model/TQXAutoUpdate.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/tables/values.h"

// Versions that changed what a column means.
static constexpr int versionWithArbitrary = 13;
static constexpr int versionWithOwnedVariables = 14;

static const TUid nil;

using Key = TQXRowIndex::Key;

TQXTableReader::TQXTableReader(const TQXRowSets& rows, IQXProject& project, bool appending)
    : rows(rows),
      version(rows.common.version),
      project(project),
      appending(appending),
      args(rows, tArgs, {1}),
      breaks(rows, tBreaks, {1}),
      discreteUsages(rows, tDiscreteUsages, {3}),
      heuristics(rows, tHeuristics, {0}),
      models(rows, tModels, {0}),
      parameters(rows, tParameters, {3}),
      pools(rows, tPools2Resources, {0}),
      properties(rows, tProperties, {0, 1}),
      quantityUsages(rows, tQuantityUsages, {3}),
      resourceUsages(rows, tResourceUsages, {3, 4}),
      chosenResources(rows, tRUsages2Resources, {0, 1}),
      slots(rows, tSlots, {3}),
      statements(rows, tStatements, {3}),
      values(rows, tValues, {0, 1, 2, 3}),
      solutionValues(rows, tValues, {0}) {}

void TQXTableReader::read(const TQXRowSets& rows, IQXProject& project) {
    const TQXAutoUpdate update(project);
    project.setID(rows.common.project);
    project.getMainJob().setID(rows.common.mainJob);
    // First of all it gives up the name that it has in a new project: another object may be called so.
    for (const TQXRow& job : rows[tJobs]) {
        if (job.getUid(0) != rows.common.mainJob) continue;
        if (job.has(1)) project.getMainJob().setName(job.getString(1));
        break;
    }
    TQXTableReader(rows, project, false).readProject();
}

void TQXTableReader::append(const TQXRowSets& rows, IQXProject& project) {
    const TQXAutoUpdate update(project);
    TQXTableReader(rows, project, true).readProject();
}

void TQXTableReader::readProject() {
    readVariables();
    readClasses();
    readQuantities();
    for (const TQXRow& row : rows[tDiscretes])
        readStruct(row, project.createDiscrete(project.findDiscreteClass(row.getUid(3))));
    for (const TQXRow& row : rows[tResources])
        readStruct(row, project.createResource(project.findResourceClass(row.getUid(3))));
    readPools();
    readJobs();
    readHierarchy();
    readStatementClasses();
    readProfiles();

    compounds.push_back(&project);
    for (IQXCompound* compound : compounds) readStatements(*compound);
    for (const auto& link : links) link();
    readSolutions();
}

// The column groups that tables share ---------------------------------------------------------------------------------

void TQXTableReader::readObject(const TQXRow& row, IQXObject& object) {
    object.setID(row.getUid(0));
    for (const TQXRow& property : properties.takeDistinct({object.getID(), nil}, 2)) {
        if (!property.has(2)) continue;
        TIValue& value = object.addProperty(property.getString(2));
        if (property.has(4)) cellToValue(value, property.getString(4), TIValue::TType(property.getInt(3, 0)));
    }
}

void TQXTableReader::readComponent(const TQXRow& row, IQXComponent& component) {
    readObject(row, component);
    if (row.has(1)) component.setName(row.getString(1));
    if (!row.has(2)) return;
    dstring descr = row.getString(2);
    component.setDescr(unescapeCPP(descr));
}

void TQXTableReader::readCompound(const TQXRow& row, IQXCompound& compound) {
    readComponent(row, compound);
    compounds.push_back(&compound);
}

// Without a row the value stays as the model made it.
bool TQXTableReader::readValue(const TUid& object, int objectType, const TUid& sub, TIValue& value) {
    const TQXRow row = values.takeOne({nil, object, TQXRowIndex::keyOf(objectType), sub});
    if (row.has(4)) cellToValue(value, row.getString(4), value.getType());
    return row.getCount() > 0;
}

void TQXTableReader::readStruct(const TQXRow& row, IQXStruct& item) {
    readCompound(row, item);
    for (IQXSlot& slot : item.getSlots()) readValue(item.getID(), otSlot, slot.getID(), slot.getValue());
    readQuantityUsages(item);
}

// Objects -------------------------------------------------------------------------------------------------------------

void TQXTableReader::readVariables() {
    for (const TQXRow& row : rows[tVariables]) {
        IQXVariable& variable =
            project.createVariable(TQXVariableKind(row.getInt(3, 0)), TQXVariableType(row.getInt(4, 0)));
        readComponent(row, variable);
        const TUid id = variable.getID();
        TIValue& value = variable.getValue();
        if (version < versionWithOwnedVariables)
            readValue(id, otVariable, nil, value);
        else if (!readValue(project.getID(), otVariable, id, value))
            readValue(nil, otVariable, id, value);
    }
}

void TQXTableReader::readClasses() {
    for (const TQXRow& row : rows[tClasses]) {
        IQXClass* item = project.createClass(row.getUid(3));
        if (!item) continue;
        readCompound(row, *item);
        for (const TQXRow& slotRow : slots.takeOrdered({item->getID()}, 4)) {
            IQXClassSlot& slot =
                item->addSlot(TQXVariableKind(slotRow.getInt(5, 0)), TQXVariableType(slotRow.getInt(6, 0)));
            readComponent(slotRow, slot);
            readValue(item->getID(), otClassSlot, slot.getID(), slot.getValue());
        }
    }
}

void TQXTableReader::readStatementClasses() {
    for (const TQXRow& row : rows[tStatementClasses]) {
        IQXStatementClass& item = project.createConstraintClass();
        readCompound(row, item);
        for (const TQXRow& parameterRow : parameters.takeOrdered({item.getID()}, 4)) {
            IQXParameter& parameter = item.addParameter(TQXParameterType(parameterRow.getInt(5, 0)));
            readComponent(parameterRow, parameter);
            const int subType = parameterRow.getInt(6, 0);
            if (parameter.getType() == ptObject) parameter.setSubType(TQXObjectType(subType));
            if (parameter.getType() != ptValue) continue;
            parameter.getValue().setType(TIValue::TType(subType));
            readValue(item.getID(), otParameter, parameter.getID(), parameter.getValue());
        }
    }
}

void TQXTableReader::readQuantities() {
    for (const TQXRow& row : rows[tQuantities]) {
        IQXQuantity& quantity = project.createQuantity(project.findQuantityClass(row.getUid(3)));
        readStruct(row, quantity);
        for (const TQXRow& breakRow : breaks.takeOrdered({quantity.getID()}, 2)) {
            IQXBreak& item = quantity.addBreak();
            readObject(breakRow, item);
            readValue(item.getID(), otBreak, idBreakTime, item.getTime());
            readValue(item.getID(), otBreak, idBreakAddition, item.getAddition());
        }
    }
}

void TQXTableReader::readPools() {
    for (const TQXRow& row : rows[tResourcePools]) {
        IQXResourcePool& pool = project.createResourcePool();
        readComponent(row, pool);
        for (const TQXRow& member : pools.takeAll({pool.getID()}))
            if (IQXResource* resource = project.findResource(member.getUid(1))) pool.attachResource(*resource);
    }
}

void TQXTableReader::readJobs() {
    const TUid mainJob = project.getMainJob().getID();
    bool mainJobIsOpen = true;
    for (const TQXRow& row : rows[tJobs]) {
        const bool isMain = mainJobIsOpen && row.getUid(0) == mainJob;
        if (isMain) mainJobIsOpen = false;
        if (isMain && appending) continue;
        IQXJob& job = isMain ? project.getMainJob() : project.createJob(project.findJobClass(row.getUid(3)));
        readStruct(row, job);
        readDiscreteUsages(job);
        readResourceUsages(nil, job.getID(), [&]() -> IQXResourceUsage& {
            IQXResourceUsage& usage = project.createResourceUsage();
            job.attachResource(usage);
            return usage;
        });
        job.setTightSubjobs(row.getInt(4, 0) == 1);
    }
}

// The model itself refuses a job that would come to hold itself.
void TQXTableReader::readHierarchy() {
    for (const TQXRow& row : rows[tJobsHierarchy]) {
        IQXJob* outer = project.findJob(row.getUid(0));
        IQXJob* inner = project.findJob(row.getUid(1));
        if (outer && inner && !outer->isMainJob()) outer->attachJob(*inner);
    }
}

// A store without profiles keeps the project's own; the active one is always one of the list.
void TQXTableReader::readProfiles() {
    if (rows[tProfiles].getCount() == 0) return;
    if (!appending) project.getProfiles().clear(true);
    for (const TQXRow& row : rows[tProfiles]) {
        IQXProfile& profile = project.createProfile();
        readCompound(row, profile);
        profile.setAccuracyDigits(row.getInt(3, 0));
        profile.setMaxSolutions(row.getInt(4, 0));
        for (const TQXRow& heuristic : heuristics.takeAll({profile.getID()}))
            profile.setHeuristic(TQXHeuristicType(heuristic.getInt(1, 0)), heuristic.getInt(2, 0) != 0);
    }
    if (appending) return;
    IQXProfile* active = project.getProfiles().find(rows.common.activeProfile);
    project.setActiveProfile(active ? *active : *project.getProfiles().getAt(0));
}

// Usages --------------------------------------------------------------------------------------------------------------

template <class Usage>
void TQXTableReader::setConsumption(const TQXRow& row, Usage& usage, int typeColumn) {
    if (row.getInt(typeColumn, 0) != 0) {
        TIValue value = usage.getConsumptionValue();
        readValue(usage.getID(), usage.getObjectType(), nil, value);
        usage.setConsumptionValue(value);
        return;
    }
    links.push_back([this, &usage, owner = row.getUid(typeColumn + 1), id = row.getUid(typeColumn + 2)] {
        if (const IQXVariable* variable = project.findVariable(owner, id)) usage.setConsumptionVariable(*variable);
    });
}

void TQXTableReader::readQuantityUsages(IQXStruct& item) {
    for (const TQXRow& row : quantityUsages.takeAll({item.getID()})) {
        IQXQuantityUsage& usage = project.createQuantityUsage(TQXConsumptionType(row.getInt(5, 0)));
        readComponent(row, usage);
        setConsumption(row, usage, 6);
        item.attachQuantity(usage);
        links.push_back([this, &usage, id = row.getUid(4)] {
            if (IQXQuantity* quantity = project.findQuantity(id)) usage.setQuantity(quantity);
        });
    }
}

void TQXTableReader::readDiscreteUsages(IQXJob& job) {
    for (const TQXRow& row : discreteUsages.takeAll({job.getID()})) {
        IQXDiscreteUsage& usage = project.createDiscreteUsage();
        readComponent(row, usage);
        if (IQXDiscrete* discrete = project.findDiscrete(row.getUid(4))) usage.setDiscrete(discrete);
        setConsumption(row, usage, 5);
        job.attachDiscrete(usage);
    }
}

template <class AddUsage>
void TQXTableReader::readResourceUsages(const TUid& solution, const TUid& job, AddUsage addUsage) {
    const bool hasArbitrary = version >= versionWithArbitrary;
    const int power = hasArbitrary ? 10 : 9;
    for (const TQXRow& row : resourceUsages.takeAll({solution, job})) {
        IQXResourceUsage& usage = addUsage();
        readComponent(row, usage);
        usage.setQuantity(row.getInt(7, 0));
        usage.setExclusive(row.getInt(8, 0) != 0);
        if (hasArbitrary) usage.setArbitrary(row.getInt(9, 0) != 0);
        const TUid target = row.getUid(5);
        if (row.getInt(6, 0) == rutPool) {
            if (IQXResourcePool* pool = project.findResourcePool(target)) usage.setResource(pool);
        } else if (IQXResource* resource = project.findResource(target)) {
            usage.setResource(resource);
        }
        if (IQXClassSlot* slot = project.findClassSlot(row.getUid(power), row.getUid(power + 1))) usage.setPower(slot);
        links.push_back([this, &usage, owner = row.getUid(power + 2), id = row.getUid(power + 3)] {
            if (IQXVariable* volume = id.isEmpty() ? nullptr : project.findVariable(owner, id)) usage.setVolume(volume);
        });
        for (const TQXRow& chosen : chosenResources.takeAll({solution, usage.getID()}))
            if (IQXResource* resource = project.findResource(chosen.getUid(2))) usage.attachResource(*resource);
    }
}

// Statements ----------------------------------------------------------------------------------------------------------

void TQXTableReader::readStatements(IQXCompound& compound) {
    for (const TQXRow& row : statements.takeAll({compound.getID()})) {
        IQXStatement* statement = compound.addStatement(row.getUid(4));
        if (!statement) continue;
        readComponent(row, *statement);
        readArgs(*statement);
        if (statement->getBaseClass().getType() != stFreeHand) continue;
        const TQXRow model = models.takeOne({statement->getID()});
        if (model.getCount() == 0) continue;
        statement->setParsed(model.getInt(2, 0) == 1);
        if (!model.has(3)) continue;
        dstring text = model.getString(3);
        statement->setModel(unescapeCPP(text), false);
    }
}

void TQXTableReader::readArgs(IQXStatement& statement) {
    int position = 0;
    for (const TQXRow& row : args.takeOrdered({statement.getID()}, 3)) {
        if (statement.getBaseClass().getType() != stFixed) statement.addArg();
        IQXArg* arg = statement.getArgs().getAt(position++);
        if (!arg) break;
        readObject(row, *arg);
        const int type = row.getInt(4, -1);
        if (type == artValue) readValue(statement.getID(), otStatement, arg->getID(), arg->getValue());
        if (type != artObject) continue;
        links.push_back([this, arg, row] {
            const TUid id = row.getUid(5), owner = row.getUid(6);
            const auto objectType = TQXObjectType(row.getInt(7, otNone));
            arg->setObject(id.isEmpty() ? project.findObject(objectType, owner) : project.findVariable(owner, id));
        });
    }
}

// Solutions -----------------------------------------------------------------------------------------------------------

void TQXTableReader::readSolutions() {
    for (const TQXRow& row : rows[tSolutions]) {
        IQXSolution& solution = project.createSolution(row.getInt(3, 0) == 1);
        readComponent(row, solution);
        solution.createValues();
        readSolutionValues(solution);
        if (solution.isRefined()) continue;
        solution.createUsages();
        links.clear();
        for (IQXSolutionUsage& usage : solution.getUsages())
            if (usage.getJob())
                readResourceUsages(solution.getID(), usage.getJob()->getID(),
                                   [&]() -> IQXResourceUsage& { return usage.addUsage(); });
        for (const auto& link : links) link();
        solution.linkUsages();
    }
}

void TQXTableReader::readSolutionValues(IQXSolution& solution) {
    for (const TQXRow& row : solutionValues.takeAll({solution.getID()})) {
        const TUid id = row.getUid(1), sub = row.getUid(3);
        const int type = row.getInt(2, 0);
        const IQXObject* object = nullptr;
        if (type == otVariable && version < versionWithOwnedVariables)
            object = project.findVariable(nil, id);
        else if (type == otVariable || type == otSlot)
            object = project.findVariable(id, sub);
        else
            object = project.findObject(TQXObjectType(type), id);
        TIValue* value = object ? solution.findObject(*object) : nullptr;
        if (value && row.has(4)) cellToValue(*value, row.getString(4), value->getType());
    }
}
