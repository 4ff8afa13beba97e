/*
 * Builds statement classes, either from a table of predefined ones or empty for the user, and
 * manages their parameters. The constructor with an identifier looks up its row and fills the
 * class directly, without notifications. Later changes go through addParameter and
 * destroyParameter, which also tell the project. A new parameter is complete before the project
 * learns of it, and a doomed one is reported to the project while it still exists.
 */
#include "scheduler/model/TQXStatementClass.h"

#include "scheduler/model/TQXProject.h"
#include "scheduler/model/TQXUid.h"

namespace {

struct FixedParameter {
    TUid id;
    const char* name;
    const char* descr;
    TQXParameterType type;
    TQXObjectType subType = otClass;
    // Optional so that a given 0 differs from no value at all: Lag passes 0, the object parameters
    // pass nothing.
    std::optional<int> value = {};
    std::optional<TQXEnumType> choices = {};
    // Read only when choices is set.
    int choice = 0;
};

struct FixedClass {
    TUid id;
    const char* name;
    const char* descr;
    TQXStatementType type;
    // The order in the table becomes the order of the parameters, and of the arguments in a
    // statement of a fixed class.
    std::vector<FixedParameter> parameters = {};
};

// The table is built on the first call and then shared, so the reference stays valid until the
// program ends.
const std::vector<FixedClass>& fixedClasses() {
    static const char* const anything = "Arbitrary relations between project's objects";
    static const char* const classValues = "Arbitrary relations between class' values";
    // Fields are filled by position. The empty braces in sixth place leave value unset, so that
    // the choices and the chosen index can follow. FirstJob stands at position 0 and SecondJob at
    // 4; checkArgs fetches both by fixed positions, so a new order here must be matched there.
    // Each list class has exactly one parameter, the one addArg uses.
    static const std::vector<FixedClass> classes = {
        {idJobOrderCC,
         "JobsOrder",
         "Various relations between two jobs",
         stFixed,
         {{idJobOrderCC_FirstJob, "FirstJob", "First Job", ptObject, otJob},
          {idJobOrderCC_FirstJobSlot, "FirstJobSlot", "First Job's Slot", ptEnum, otClass, {}, etJobSlot, 1},
          {idJobOrderCC_Lag, "Lag", "+ Lag", ptValue, otClass, 0},
          {idJobOrderCC_RelationType, "RelationType", "Relation Type", ptEnum, otClass, {}, etComparison, 0},
          {idJobOrderCC_SecondJob, "SecondJob", "Second Job", ptObject, otJob},
          {idJobOrderCC_SecondJobSlot, "SecondJobSlot", "Second Job's Slot", ptEnum, otClass, {}, etJobSlot, 0}}},
        {idUnsimultCC,
         "UnsimultaneousJobs",
         "All jobs should not run simultaneously",
         stList,
         {{idUnsimultCC_Job, "", "", ptObject, otJob}}},
        {idConveyorCC,
         "ConveyerJobs",
         "All jobs should run in order",
         stList,
         {{idConveyorCC_Job, "", "", ptObject, otJob}}},
        {idFreeHandCC, "FreeHand", anything, stFreeHand},
        {idPlandefCC, "PDFreeHand", anything, stFreeHand},
        {idMinimizeGC,
         "Minimize",
         "Minimize selected value",
         stFixed,
         {{idMinimizeGC_Variable, "Variable", "Variable", ptObject, otVariable}}},
        {idMaximizeGC,
         "Maximize",
         "Maximize selected value",
         stFixed,
         {{idMaximizeGC_Variable, "Variable", "Variable", ptObject, otVariable}}},
        {idMinimizeJobDurationGC,
         "MinimizeJobDuration",
         "Minimize selected job",
         stFixed,
         {{idMinimizeJobDurationGC_Job, "Job", "Job", ptObject, otJob}}},
        {idClassFreeHandCC, "ClassFreeHand", classValues, stFreeHand},
        {idClassPlandefCC, "ClassPDFreeHand", classValues, stFreeHand},
        {idStructFreeHandCC, "StructFreeHand", anything, stFreeHand},
        {idStructPlandefCC, "StructPDFreeHand", anything, stFreeHand},
        {idUserPlandefCC, "UserPlandef", "Arbitrary relations between statement class's parameters", stFreeHand},
    };
    return classes;
}

} // namespace

TQXParameter::TQXParameter(TQXProject* project, TQXParameterType type, TQXStatementClass& owner)
    : TQXComponent(project), type(type) {
    setOwner(&owner);
    setObjectType(otParameter);
}

const IQXStatementClass& TQXParameter::getClass() const { return static_cast<const TQXStatementClass&>(*owner); }
IQXStatementClass& TQXParameter::getClass() { return static_cast<TQXStatementClass&>(*owner); }

// The project is told last, when getType already gives the new type. The subtype and the value
// stay as they were.
void TQXParameter::setType(TQXParameterType newType) {
    type = newType;
    sendNotification(atChange);
    project->changeParameterType(*this, newType);
}

void TQXParameter::setSubType(TQXObjectType newType) {
    subType = newType;
    sendNotification(atChange);
}

// TQXArg::setType reads this value as a default when it runs; nothing here changes arguments that
// already took the old one.
bool TQXParameter::setValue(const TIValue& newValue) {
    value.set(newValue);
    sendNotification(atChange);
    return true;
}

TQXStatementClass::TQXStatementClass(TQXProject* project) : TQXCompound(project), parameters(this, parameters.owning) {
    setObjectType(otConstraintClass);
}

// An identifier that is not in the table leaves a fixed class without texts or parameters.
TQXStatementClass::TQXStatementClass(TQXProject* project, const TUid& id) : TQXStatementClass(project) {
    setPredefined(id);
    // Replaces the constraint type set by the other constructor with the one in the identifier,
    // the same part by which TQXStatement tells goals from constraints.
    setObjectType(TQXObjectType(id.getType2()));
    for (const FixedClass& item : fixedClasses()) {
        if (item.id != id) continue;
        storeTexts(item.name, item.descr);
        type = item.type;
        for (const FixedParameter& fixed : item.parameters) {
            auto* parameter = new TQXParameter(project, fixed.type, *this);
            parameter->setPredefined(fixed.id);
            parameter->storeTexts(fixed.name, fixed.descr);
            // Written to the fields rather than through the setters, which would send
            // notifications and make setType call the project for a class still being built.
            parameter->subType = fixed.subType;
            // Tests for presence, not for a nonzero number, so the 0 of Lag is stored too.
            if (fixed.value) parameter->value = TIValue(*fixed.value);
            if (fixed.choices) parameter->choices.emplace(*fixed.choices, fixed.choice);
            parameters.append(*parameter);
        }
    }
}

TQXStatementClass::TQXStatementClass(const TQXStatementClass& other)
    : TQXCompound(other), parameters(this, parameters.owning), type(other.type) {
    // The copy gets parameters of its own, as its container owns what it holds.
    parameters.copy(other.parameters);
}

TQXStatementClass::~TQXStatementClass() = default;

IQXParameter& TQXStatementClass::addParameter(TQXParameterType parameterType) {
    auto* parameter = new TQXParameter(project, parameterType, *this);
    parameters.append(*parameter);
    parameter->setNextName();
    sendNotification(parameter, atCreate, nullptr);
    sendNotification(atAttach, parameter);
    // Comes last, so the project sees a parameter that is named and already in the list.
    project->addParameter(*this, *parameter);
    return *parameter;
}

bool TQXStatementClass::delParameter(const IQXParameter& parameter) {
    auto& own = const_cast<TQXParameter&>(implementation<const TQXParameter>(parameter));
    // Stops a parameter of another class from being deleted through this one.
    if (parameters.indexOf(own) < 0) return false;
    destroyParameter(own);
    return true;
}

void TQXStatementClass::initParameters() {
    // The list from all() must not be affected by the removals in destroyParameter.
    for (TQXParameter* parameter : parameters.all()) destroyParameter(*parameter);
}

void TQXStatementClass::destroyParameter(TQXParameter& parameter) {
    // The project goes first because arguments link to the parameter and have to be dealt with
    // before it is deleted.
    project->delParameter(*this, parameter);
    sendNotification(&parameter, atDestroy, nullptr);
    sendNotification(atDetach, &parameter);
    parameters.remove(parameter);
    delete &parameter;
}
