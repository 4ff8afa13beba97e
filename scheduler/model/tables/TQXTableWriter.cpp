#include "scheduler/model/tables/TQXTableWriter.h"

#include "scheduler/base/text.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/tables/values.h"

static const TUid nil;

static TUid idOf(const IQXObject* object) { return object ? object->getID() : nil; }

// A variable is named by its owner and itself: the struct of a slot, the class of a class slot, none for the others.
static TUid ownerOf(const IQXVariable* variable) {
    if (const auto* slot = dynamic_cast<const IQXClassSlot*>(variable)) return slot->getClass().getID();
    return variable ? variable->getStructID() : nil;
}

static dstring cell(const dstring& text) { return text; }
static dstring cell(const TUid& id) { return id.asString(); }
static dstring cell(int number) { return dstring(number); }

template <class... Cells>
void TQXTableWriter::add(TQXTable table, const Cells&... cells) {
    rows[table].append({cell(cells).view()...});
}

template <class... Cells>
void TQXTableWriter::addComponent(TQXTable table, const IQXComponent& component, const Cells&... cells) {
    add(table, component.getID(), component.getName(), escapeCPP(component.getDescr()), cells...);
    writeProperties(component);
}

void TQXTableWriter::write(const IQXProject& project, TQXRowSets& rows) {
    rows.common = {TQXCommonData::currentVersion, project.getID(), project.getMainJob().getID(),
                   idOf(project.getActiveProfile())};
    for (TQXRows& table : rows.tables) table.clear();
    rows.valueTypes.clear();
    TQXTableWriter(rows).writeProject(project);
}

void TQXTableWriter::writeProject(const IQXProject& project) {
    for (const IQXVariable& variable : project.getVariables()) {
        addComponent(tVariables, variable, int(variable.getKind()), int(variable.getType()));
        writeVariableValue(variable);
    }
    writeClasses(project.getJobClasses());
    writeClasses(project.getDiscreteClasses());
    writeClasses(project.getQuantityClasses());
    writeClasses(project.getResourceClasses());
    for (const IQXQuantity& quantity : project.getQuantities()) writeQuantity(quantity);
    for (const IQXDiscrete& discrete : project.getDiscretes()) {
        addComponent(tDiscretes, discrete, discrete.getBaseClass().getID());
        writeStruct(discrete);
    }
    for (const IQXResource& resource : project.getResources()) {
        addComponent(tResources, resource, resource.getBaseClass().getID());
        writeStruct(resource);
    }
    for (const IQXResourcePool& pool : project.getResourcePools()) {
        addComponent(tResourcePools, pool);
        for (const IQXResource& resource : pool.getResources()) add(tPools2Resources, pool.getID(), resource.getID());
    }
    writeJob(project.getMainJob());
    for (const IQXJob& job : project.getJobs()) writeJob(job);
    for (const IQXJob& job : project.getJobs())
        for (const IQXJob& inner : job.getJobs()) add(tJobsHierarchy, job.getID(), inner.getID());
    for (const IQXStatementClass& item : project.getConstraintClasses())
        if (!item.isPredefined()) writeStatementClass(item);
    writeStatements(project);
    for (const IQXSolution& solution : project.getSolutions()) writeSolution(solution);
    for (const IQXProfile& profile : project.getProfiles()) writeProfile(profile);
}

void TQXTableWriter::writeValue(const TUid& solution, const TUid& object, int objectType, const TUid& sub,
                                const TIValue& value) {
    add(tValues, solution, object, objectType, sub, valueToCell(value));
    rows.valueTypes.push_back(value.getType());
}

// A project variable or a slot of a class.
void TQXTableWriter::writeVariableValue(const IQXVariable& variable) {
    const auto* slot = dynamic_cast<const IQXClassSlot*>(&variable);
    writeValue(nil, slot ? slot->getClass().getID() : idOf(variable.getOwner()), variable.getObjectType(),
               variable.getID(), variable.getValue());
}

void TQXTableWriter::writeProperties(const IQXObject& object) {
    for (const IQXProperty& property : object.getProperties())
        add(tProperties, object.getID(), nil, property.getName(), int(property.getValue().getType()),
            valueToCell(property.getValue()));
}

void TQXTableWriter::writeClasses(const IQXObjectContainer<IQXClass>& classes) {
    for (const IQXClass& item : classes) {
        if (item.isPredefined()) continue;
        addComponent(tClasses, item, item.getBaseClass());
        writeStatements(item);
        int order = 0;
        for (const IQXClassSlot& slot : item.getSlots()) {
            if (!slot.isPredefined()) {
                addComponent(tSlots, slot, item.getID(), order, int(slot.getKind()), int(slot.getType()));
                writeVariableValue(slot);
            }
            ++order;
        }
    }
}

void TQXTableWriter::writeStatements(const IQXCompound& compound) {
    for (const IQXStatement& statement : compound.getStatements()) {
        if (statement.isPredefined()) continue;
        addComponent(tStatements, statement, compound.getID(), statement.getBaseClass().getID());
        writeArgs(statement);
        if (statement.getBaseClass().getType() != stFreeHand) continue;
        dstring text;
        add(tModels, statement.getID(), int(otStatement), int(statement.isParsed()),
            escapeCPP(statement.getModel(text, false)));
    }
}

void TQXTableWriter::writeArgs(const IQXStatement& statement) {
    int order = 0;
    for (const IQXArg& arg : statement.getArgs()) {
        const int type = arg.getType();
        const IQXObject* object = type == artObject ? arg.getObject() : nullptr;
        const auto* variable = dynamic_cast<const IQXVariable*>(object);
        const TUid valueID = variable ? variable->getID() : nil;
        const TUid valueOID = variable ? ownerOf(variable) : idOf(object);
        if (object)
            add(tArgs, arg.getID(), statement.getID(), int(otStatement), order, type, valueID, valueOID,
                int(object->getObjectType()));
        else
            add(tArgs, arg.getID(), statement.getID(), int(otStatement), order, type, valueID, valueOID);
        writeProperties(arg);
        if (type == artValue) writeValue(nil, statement.getID(), otStatement, arg.getID(), arg.getValue());
        ++order;
    }
}

void TQXTableWriter::writeStruct(const IQXStruct& item) {
    writeStatements(item);
    for (const IQXSlot& slot : item.getSlots()) writeValue(nil, item.getID(), otSlot, slot.getID(), slot.getValue());
    for (const IQXQuantityUsage& usage : item.getQuantities()) {
        const bool isValue = usage.getType() == qutValue;
        const IQXVariable* variable = isValue ? nullptr : usage.getConsumptionVariable();
        addComponent(tQuantityUsages, usage, item.getID(), idOf(usage.getQuantity()), int(usage.getConsumptionType()),
                     int(usage.getType()), ownerOf(variable), idOf(variable));
        if (isValue) writeValue(nil, usage.getID(), otQuantityUsage, nil, usage.getConsumptionValue());
    }
}

void TQXTableWriter::writeQuantity(const IQXQuantity& quantity) {
    addComponent(tQuantities, quantity, quantity.getBaseClass().getID());
    writeStruct(quantity);
    int order = 0;
    for (const IQXBreak& item : quantity.getBreaks()) {
        add(tBreaks, item.getID(), quantity.getID(), order++);
        writeProperties(item);
        writeValue(nil, item.getID(), otBreak, idBreakTime, item.getTime());
        writeValue(nil, item.getID(), otBreak, idBreakAddition, item.getAddition());
    }
}

void TQXTableWriter::writeJob(const IQXJob& job) {
    addComponent(tJobs, job, job.getBaseClass().getID(), int(job.isTightSubjobs()));
    writeStruct(job);
    for (const IQXDiscreteUsage& usage : job.getDiscretes()) {
        const bool isValue = usage.getType() == dutValue;
        const IQXVariable* variable = isValue ? nullptr : usage.getConsumptionVariable();
        addComponent(tDiscreteUsages, usage, job.getID(), idOf(usage.getDiscrete()), int(usage.getType()),
                     ownerOf(variable), idOf(variable));
        if (isValue) writeValue(nil, usage.getID(), otDiscreteUsage, nil, usage.getConsumptionValue());
    }
    writeResourceUsages(job.getResources(), nil, job.getID());
}

void TQXTableWriter::writeResourceUsages(const IQXObjectContainer<IQXResourceUsage>& usages, const TUid& solution,
                                         const TUid& job) {
    for (const IQXResourceUsage& usage : usages) {
        const IQXClassSlot* power = usage.getPower();
        const IQXVariable* volume = usage.getVolume();
        addComponent(tResourceUsages, usage, solution, job, idOf(usage.getResource()), int(usage.getType()),
                     usage.getQuantity(), int(usage.isExclusive()), int(usage.isArbitrary()), ownerOf(power),
                     idOf(power), ownerOf(volume), idOf(volume));
        for (const IQXResource& resource : usage.getResources())
            add(tRUsages2Resources, solution, usage.getID(), resource.getID());
    }
}

void TQXTableWriter::writeStatementClass(const IQXStatementClass& item) {
    addComponent(tStatementClasses, item, int(item.getType()));
    writeStatements(item);
    int order = 0;
    for (const IQXParameter& parameter : item.getParameters()) {
        const TQXParameterType type = parameter.getType();
        if (type == ptEnum) {
            addComponent(tParameters, parameter, item.getID(), order++, int(type));
            continue;
        }
        const int subType = type == ptObject ? int(parameter.getSubType()) : int(parameter.getValue().getType());
        addComponent(tParameters, parameter, item.getID(), order++, int(type), subType);
        if (type == ptValue) writeValue(nil, item.getID(), otParameter, parameter.getID(), parameter.getValue());
    }
}

// Exactly the same, not only as far as the format shows it.
static bool isSame(const TIValue& a, const TIValue& b) {
    return a.getType() == b.getType() && a.asHexString() == b.asHexString();
}

template <class Usage>
static const TIValue* fixedConsumption(const IQXObject& object, int valueType) {
    const auto* usage = dynamic_cast<const Usage*>(&object);
    return usage && usage->getType() == valueType ? &usage->getConsumptionValue() : nullptr;
}

void TQXTableWriter::writeSolution(const IQXSolution& solution) {
    const TUid id = solution.getID();
    addComponent(tSolutions, solution, int(solution.isRefined()));
    for (const IQXSolutionValue& value : solution.getObjects()) {
        if (!value.getObject()) continue;
        const IQXObject& object = *value.getObject();
        if (const auto* variable = dynamic_cast<const IQXVariable*>(&object)) {
            if (!isSame(value.getValue(), variable->getValue()))
                writeValue(id, variable->getStructID(), object.getObjectType(), object.getID(), value.getValue());
            continue;
        }
        const TIValue* own = fixedConsumption<IQXDiscreteUsage>(object, dutValue);
        if (!own) own = fixedConsumption<IQXQuantityUsage>(object, qutValue);
        if (own && !isSame(value.getValue(), *own))
            writeValue(id, object.getID(), object.getObjectType(), nil, value.getValue());
    }
    for (const IQXSolutionUsage& usage : solution.getUsages())
        writeResourceUsages(usage.getUsages(), id, idOf(usage.getJob()));
}

void TQXTableWriter::writeProfile(const IQXProfile& profile) {
    addComponent(tProfiles, profile, profile.getAccuracyDigits(), profile.getMaxSolutions());
    writeStatements(profile);
    for (const IQXEnumValue& heuristic : profile.getHeuristics().getValues())
        add(tHeuristics, profile.getID(), heuristic.getIndex(), int(heuristic.getState()));
}
