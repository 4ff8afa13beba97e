/*
 * Builds statements from a statement class and keeps their arguments in step with the parameters
 * of that class. A fixed class gives one argument for each parameter, in the same order, while a
 * list class lets callers add arguments that share its first parameter. Arguments are made in
 * appendArg and taken away in destroyArg; the methods around them decide whether the change is
 * allowed and tell the listeners. The checks post an error before they return false. Model text is
 * either stored as it is or handed to the session for parsing.
 */
#include "scheduler/model/TQXStatement.h"

#include "scheduler/base/TError.h"
#include "scheduler/model/IQXSession.h"
#include "scheduler/model/TQXProject.h"
#include "scheduler/model/TQXUid.h"

namespace {

// Messages of the module that the checks post.
enum Message : int { objectMissing = 10000, jobsNotDistinct = 10002, tooFewJobs = 10003 };

// The result is false in every case, so a check can post its error and fail in one return
// expression.
bool refuse(Message message, const char* caption) {
    setLastError("QXMEMORY", message, errError, btnOk, caption);
    return false;
}

} // namespace

TQXArg::TQXArg(TQXProject* project, TQXStatement& owner, TQXParameter* parameter)
    : TQXObject(project), parameter(*this, parameter), object(*this) {
    setOwner(&owner);
    setObjectType(otArg);
    // setType reads the parameter link, which the initializer list has already set. Without a
    // parameter the argument stays an object argument with no object.
    if (parameter) setType(parameter->getType());
}

// The new links belong to this copy but lead to the same parameter and object as those of the
// other argument; neither is duplicated.
TQXArg::TQXArg(const TQXArg& other)
    : TQXObject(other),
      parameter(*this, other.parameter.get()),
      object(*this, other.object.get()),
      type(other.type),
      value(other.value) {}

const IQXStatement& TQXArg::getStatement() const { return static_cast<const TQXStatement&>(*owner); }
IQXStatement& TQXArg::getStatement() { return static_cast<TQXStatement&>(*owner); }
const IQXParameter* TQXArg::getParameter() const { return parameter.get(); }

// Resets the argument to the default of its new type. A value parameter hands over its own value,
// so the Lag of JobsOrder starts at 0; an enumeration gives its default index, or 0 when it has no
// choices. No notification is sent from here.
void TQXArg::setType(TQXParameterType parameterType) {
    if (parameterType == ptObject) {
        type = artObject;
        object = nullptr;
        return;
    }
    type = artValue;
    if (parameterType == ptValue) {
        if (parameter) value = parameter->getValue();
    } else {
        const IQXEnum* choices = parameter ? parameter->getEnum() : nullptr;
        value = TIValue(choices ? choices->getDefaultIndex() : 0);
    }
    // This comes after the assignment so that the format is applied to the new value, whichever
    // branch made it.
    value.setFormat(getFormat());
}

bool TQXArg::setObject(IQXObject* newObject) {
    object = implementation<TQXObject>(newObject);
    sendNotification(atChange);
    return true;
}

bool TQXArg::setValue(const TIValue& newValue) {
    value.set(newValue);
    sendNotification(atChange);
    return true;
}

// Only an object argument with no object fails; the chain then reaches refuse, which posts the
// error and yields false.
bool TQXArg::checkArg() const { return type != artObject || object || refuse(objectMissing, "Check Arg"); }

TQXStatement::TQXStatement(TQXProject* project, const TQXStatementClass& statementClass, TQXCompound& owner)
    : TQXComponent(project),
      baseClass(*this, const_cast<TQXStatementClass*>(&statementClass)),
      args(this, args.owning) {
    setObjectType(statementClass.getID().getType2() == otGoalClass ? otGoal : otConstraint);
    setOwner(&owner);
    // List and free-hand statements start without arguments. The order of the parameters matters
    // here, because checkArgs finds the two jobs of an order constraint by position.
    if (statementClass.getType() == stFixed)
        for (TQXParameter* parameter : statementClass.parameters.all()) appendArg(*parameter);
}

TQXStatement::TQXStatement(const TQXStatement& other)
    : TQXComponent(other),
      baseClass(*this, other.baseClass.get()),
      args(this, args.owning),
      model(other.model),
      parsed(other.parsed) {
    args.copy(other.args);
}

TQXStatement::~TQXStatement() = default;

// Gives null when the owner is missing or is not a compound.
const IQXCompound* TQXStatement::getCompound() const { return dynamic_cast<const TQXCompound*>(owner.get()); }
IQXCompound* TQXStatement::getCompound() { return dynamic_cast<TQXCompound*>(owner.get()); }

IQXStatement& TQXStatement::copy(const IQXStatement& other) {
    const auto& source = implementation<const TQXStatement>(other);
    // Copying from itself would make args its own source, so it ends here, without a notification.
    if (this == &source) return *this;
    TQXComponent::operator=(source);
    args.copy(source.args);
    sendNotification(atCopy);
    return *this;
}

const IQXStatementClass& TQXStatement::getBaseClass() const { return *baseClass; }

// Gives null unless the class is a list with a parameter to copy from. Three calls on an
// UnsimultaneousJobs statement make three arguments that all link to parameter 0.
IQXArg* TQXStatement::addArg() {
    if (baseClass->getType() != stList || baseClass->parameters.size() == 0) return nullptr;
    TQXArg& arg = appendArg(*baseClass->parameters.at(0));
    sendNotification(&arg, atCreate, nullptr);
    sendNotification(atAttach, &arg);
    return &arg;
}

bool TQXStatement::delArg(const IQXArg& arg) {
    auto& own = const_cast<TQXArg&>(implementation<const TQXArg>(arg));
    // An argument of another statement is refused, and so is one of a fixed class, whose arguments
    // follow the parameters.
    if (baseClass->getType() != stList || args.indexOf(own) < 0) return false;
    destroyArg(own);
    return true;
}

void TQXStatement::initArgs() {
    if (baseClass->getType() != stList) return;
    // destroyArg takes an element out of args on each pass, so the loop depends on all() giving a
    // list that this does not disturb.
    for (TQXArg* arg : args.all()) destroyArg(*arg);
}

bool TQXStatement::checkArgs() const {
    const TUid id = baseClass->getID();
    if (id == idJobOrderCC) {
        const TQXArg* first = args.at(firstJobArg);
        const TQXArg* second = args.at(secondJobArg);
        // Two empty arguments both give null and so count as equal, which refuses them as well.
        if (!first || !second || first->getObject() == second->getObject())
            return refuse(jobsNotDistinct, "Check Args");
    }
    if (id == idUnsimultCC || id == idConveyorCC) {
        int jobs = 0;
        // Counts the arguments that have an object, not the different jobs: three arguments of
        // which one is empty give 2, which is enough.
        for (int i = 0; i < args.size(); ++i) jobs += args.at(i)->getObject() != nullptr;
        if (jobs < 2) return refuse(tooFewJobs, "Check Args");
    }
    return true;
}

bool TQXStatement::setModel(const dstring& text, bool parse) {
    // When the session parses, its result is passed on and the stored text is not touched here.
    if (parse && project) return project->getSession().parseModel(*this, text);
    model = text;
    return true;
}

dstring& TQXStatement::getModel(dstring& text, bool unparse) const {
    // Text is generated only for a statement marked as parsed that has a project; otherwise the
    // caller gets the stored text.
    if (unparse && parsed && project)
        project->getSession().unparseModel(*this, text);
    else
        text = model;
    return text;
}

void TQXStatement::addParameter(TQXParameter& parameter) {
    if (baseClass->getType() != stFixed) return;
    TQXArg& arg = appendArg(parameter);
    sendNotification(&arg, atCreate, nullptr);
    sendNotification(atAttach, &arg);
}

void TQXStatement::delParameter(const TQXParameter& parameter) {
    TQXArg* arg = findArg(parameter);
    if (arg && baseClass->getType() == stFixed) destroyArg(*arg);
}

// Compares addresses of parameters, not names or identifiers. In a list statement the arguments
// share a parameter, so this gives the first of them.
TQXArg* TQXStatement::findArg(const TQXParameter& parameter) const {
    for (int i = 0; i < args.size(); ++i)
        if (args.at(i)->parameter.get() == &parameter) return args.at(i);
    return nullptr;
}

// Listeners hear of the loss while the argument is still whole and in the list. The reference is
// dead on return.
void TQXStatement::destroyArg(TQXArg& arg) {
    sendNotification(&arg, atDestroy, nullptr);
    sendNotification(atDetach, &arg);
    args.remove(arg);
    delete &arg;
}

// Needs a project. The statement joins the project's list last, when its identifiers and its name
// are final.
void TQXStatement::makeDistinct() {
    registerID();
    for (TQXArg* arg : args.all()) arg->registerID();
    dstring name;
    project->getSession().findNextName(name, getObjectType(), getName(), getOwner());
    storeName(name);
    project->allStatements.append(*this);
}

// Sends nothing itself: addArg and addParameter notify afterwards, while the constructor stays
// silent.
TQXArg& TQXStatement::appendArg(TQXParameter& parameter) {
    auto* arg = new TQXArg(project, *this, &parameter);
    args.append(*arg);
    return *arg;
}
