// The editing commands of a project. A new object is made first and edited then, so Cancel destroys it again; an
// existing one is edited as a copy, so Cancel changes nothing.

#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/dialogs/usages.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/text.h"

namespace {

constexpr int nameField = -1; // gets the focus

// A working copy that ends with its scope.
template <class T>
class Copy {
public:
    explicit Copy(const T& original) : copy_(original.clone()) {}
    ~Copy() { copy_.destroy(); }
    Copy(const Copy&) = delete;
    Copy& operator=(const Copy&) = delete;
    T& operator*() const { return copy_; }

private:
    T& copy_;
};

} // namespace

bool QXUISession::mayChange() {
    if (!session_) return false;
    wasModified_ = IsModified();
    if (!searching_) return true;
    desktop::ShowBox(
        QStringLiteral("A calculation of %1 is running. Stop it first, or wait until it has ended.").arg(GetTitle()));
    return false;
}

// Adding ------------------------------------------------------------------------------------------------------------

// Edits a new object inside its update bracket; Cancel takes it back.
template <class T, class Edit, class Destroy>
void QXUISession::addEdited(T& made, Edit edit, Destroy destroy) {
    made.beginUpdate();
    const bool accepted = edit(made);
    made.endUpdate();
    if (accepted) return;
    destroy(made);
    SetModified(wasModified_);
}

IQXClass* QXUISession::chooseClass(int title, int image, IQXObjectContainer<IQXClass>& classes) {
    return classes.getCount() < 2 ? classes.getAt(0) : runClassChoice(desktop::GetText(title), image, classes);
}

// Asks for the class, makes the object and shows its properties.
template <class T>
void QXUISession::addStruct(int title, int image, IQXObjectContainer<IQXClass>& classes,
                            T& (IQXProject::*create)(IQXClass*), bool (IQXProject::*destroy)(const T&)) {
    if (!mayChange()) return;
    IQXClass* base = chooseClass(title, image, classes);
    if (!base) return;
    IQXProject& project = *getProject();
    addEdited((project.*create)(base),
              [this](T& made) { return runStructProperties(made, *this, nullptr, nameField, false); },
              [&](T& made) { (project.*destroy)(made); });
}

void QXUISession::addJob() {
    if (session_)
        addStruct(txJobClassChoice, ikJobClass, getProject()->getJobClasses(), &IQXProject::createJob,
                  &IQXProject::destroyJob);
}
void QXUISession::addResource() {
    if (session_)
        addStruct(txResourceClassChoice, ikResourceClass, getProject()->getResourceClasses(),
                  &IQXProject::createResource, &IQXProject::destroyResource);
}
void QXUISession::addQuantity() {
    if (session_)
        addStruct(txQuantityClassChoice, ikQuantityClass, getProject()->getQuantityClasses(),
                  &IQXProject::createQuantity, &IQXProject::destroyQuantity);
}
void QXUISession::addDiscrete() {
    if (session_)
        addStruct(txDiscreteClassChoice, ikDiscreteClass, getProject()->getDiscreteClasses(),
                  &IQXProject::createDiscrete, &IQXProject::destroyDiscrete);
}

void QXUISession::addResourcePool() {
    if (!mayChange()) return;
    IQXProject& project = *getProject();
    addEdited(
        project.createResourcePool(), [&](IQXResourcePool& made) { return runPoolProperties(made, project, false); },
        [&](IQXResourcePool& made) { project.destroyResourcePool(made); });
}

void QXUISession::addProfile() {
    if (!mayChange()) return;
    IQXProject& project = *getProject();
    addEdited(
        project.createProfile(), [](IQXProfile& made) { return runProfileProperties(made, false); },
        [&](IQXProfile& made) { project.destroyProfile(made); });
}

void QXUISession::addConstraintClass() {
    if (!mayChange()) return;
    IQXProject& project = *getProject();
    addEdited(
        project.createConstraintClass(),
        [this](IQXStatementClass& made) { return runStatementClassProperties(made, *this, false); },
        [&](IQXStatementClass& made) { project.destroyConstraintClass(made); });
}

void QXUISession::addParameter(IQXStatementClass& owner) {
    if (!mayChange()) return;
    const TQXAutoUpdate update(owner);
    addEdited(
        owner.addParameter(ptValue),
        [this](IQXParameter& made) { return runParameterProperties(made, *getProject(), false); },
        [&](IQXParameter& made) { owner.delParameter(made); });
}

// Without a choice the project takes the standard class.
void QXUISession::addClass(int title, int image, IQXObjectContainer<IQXClass>& bases) {
    if (!mayChange()) return;
    IQXClass* base = chooseClass(title, image, bases);
    if (!base) return;
    IQXProject& project = *getProject();
    addEdited(
        project.createClass(*base), [this](IQXClass& made) { return runClassProperties(made, *this, false); },
        [&](IQXClass& made) { project.destroyClass(made); });
}

void QXUISession::addJobClass() {
    if (session_) addClass(txJobClassChoice, ikJobClass, getProject()->getJobClasses());
}
void QXUISession::addResourceClass() {
    if (session_) addClass(txResourceClassChoice, ikResourceClass, getProject()->getResourceClasses());
}
void QXUISession::addQuantityClass() {
    if (session_) addClass(txQuantityClassChoice, ikQuantityClass, getProject()->getQuantityClasses());
}
void QXUISession::addDiscreteClass() {
    if (session_) addClass(txDiscreteClassChoice, ikDiscreteClass, getProject()->getDiscreteClasses());
}

void QXUISession::addSlot(IQXClass& owner) {
    if (!mayChange()) return;
    const TQXAutoUpdate update(owner);
    addEdited(
        owner.addSlot(vkCommon, vtString),
        [this](IQXClassSlot& made) {
            return runVariableProperties(desktop::GetText(txNewSlot), made, *getProject(), false, true);
        },
        [&](IQXClassSlot& made) { owner.delSlot(made); });
}

void QXUISession::addVariable() {
    if (!mayChange()) return;
    IQXProject& project = *getProject();
    addEdited(
        project.createVariable(vkCommon, vtString),
        [&](IQXVariable& made) {
            return runVariableProperties(desktop::GetText(txNewVariable), made, project, false, true);
        },
        [&](IQXVariable& made) { project.destroyVariable(made); });
}

void QXUISession::addConstraint(IQXCompound& owner) {
    if (!mayChange()) return;
    const auto& classes = getProject()->getConstraintClasses(owner);
    int chosen = 0;
    if (classes.getCount() > 1) {
        QStringList names;
        for (const IQXStatementClass& each : classes) names << nameOf(&each);
        chosen = runStringChoice(desktop::GetText(txConstraintTypeChoice), names);
    }
    const IQXStatementClass* kind = classes.getAt(chosen);
    if (!kind) return;
    IQXStatement& made = owner.addStatement(*kind);
    if (editStatementArgs(made, false, false)) return;
    owner.delStatement(made);
    SetModified(wasModified_);
}

void QXUISession::addGoal(IQXProfile& profile) {
    if (!mayChange()) return;
    const auto& classes = getProject()->getGoalClasses();
    QStringList names;
    for (const IQXStatementClass& each : classes) names << nameOf(&each);
    const IQXStatementClass* kind = classes.getAt(runStringChoice(desktop::GetText(txGoalTypeChoice), names));
    if (!kind) return;
    addEdited(
        profile.addStatement(*kind), [this](IQXStatement& made) { return runStatementArgs(made, *this, true, false); },
        [&](IQXStatement& made) { profile.delStatement(made); });
}

void QXUISession::addResourceUsage(IQXJob* job, IQXResource* resource) {
    if (!mayChange()) return;
    IQXProject& project = *getProject();
    addEdited(
        project.createResourceUsage(),
        [&](IQXResourceUsage& made) {
            made.setName({});
            return runResourceUsage(made, job, resource, job != nullptr, *this, nullptr, false);
        },
        [&](IQXResourceUsage& made) { project.destroyResourceUsage(made); });
}

void QXUISession::addQuantityUsage(IQXStruct* consumer, IQXQuantity* quantity) {
    if (!mayChange()) return;
    IQXProject& project = *getProject();
    addEdited(
        project.createQuantityUsage(ctPerTime),
        [&](IQXQuantityUsage& made) {
            made.setName({});
            return runQuantityUsage(made, consumer, quantity, consumer != nullptr, *this, nullptr, false);
        },
        [&](IQXQuantityUsage& made) { project.destroyQuantityUsage(made); });
}

void QXUISession::addDiscreteUsage(IQXJob* job, IQXDiscrete* discrete) {
    if (!mayChange()) return;
    IQXProject& project = *getProject();
    addEdited(
        project.createDiscreteUsage(),
        [&](IQXDiscreteUsage& made) {
            made.setName({});
            return runDiscreteUsage(made, job, discrete, job != nullptr, *this, nullptr, false);
        },
        [&](IQXDiscreteUsage& made) { project.destroyDiscreteUsage(made); });
}

// Editing -----------------------------------------------------------------------------------------------------------

// Shows a copy, which the object takes over on OK. Read-only dialogs need none.
template <class T, class Edit>
static bool editCopy(T& object, bool readOnly, Edit edit) {
    if (readOnly) return edit(object);
    const TQXAutoUpdate update(object);
    const Copy copy(object);
    if (!edit(*copy)) return false;
    object.copy(*copy);
    return true;
}

template <class T>
void QXUISession::editStruct(T& object, IQXSolution* solution, int focusSlot) {
    const bool readOnly = searching_ || solution;
    editCopy(object, readOnly,
             [&](T& edited) { return runStructProperties(edited, *this, solution, focusSlot, readOnly); });
}

void QXUISession::editProperties(IQXObject* object, IQXSolution* solution, bool fromResourceSide, int focusSlot) {
    if (!object || !session_) return;
    IQXProject& project = *getProject();
    const bool readOnly = searching_ || solution;
    const auto bracketed = [&](auto edit) {
        if (readOnly) return void(edit());
        const TQXAutoUpdate update(*object);
        edit();
    };
    if (auto* job = dynamic_cast<IQXJob*>(object)) return editStruct(*job, solution, focusSlot);
    if (auto* resource = dynamic_cast<IQXResource*>(object)) return editStruct(*resource, solution, focusSlot);
    if (auto* quantity = dynamic_cast<IQXQuantity*>(object)) return editStruct(*quantity, solution, focusSlot);
    if (auto* discrete = dynamic_cast<IQXDiscrete*>(object)) return editStruct(*discrete, solution, focusSlot);
    if (auto* item = dynamic_cast<IQXClass*>(object)) {
        const bool fixed = readOnly || item->isPredefined();
        editCopy(*item, fixed, [&](IQXClass& edited) { return runClassProperties(edited, *this, fixed); });
    } else if (auto* pool = dynamic_cast<IQXResourcePool*>(object)) {
        bracketed([&] { runPoolProperties(*pool, project, readOnly); });
    } else if (auto* usage = dynamic_cast<IQXResourceUsage*>(object)) {
        bracketed([&] {
            runResourceUsage(*usage, usage->getJob(), usage->getResource(), !fromResourceSide, *this, solution,
                             readOnly);
        });
    } else if (auto* usage = dynamic_cast<IQXQuantityUsage*>(object)) {
        bracketed([&] {
            runQuantityUsage(*usage, usage->getStruct(), usage->getQuantity(), !fromResourceSide, *this, solution,
                             readOnly);
        });
    } else if (auto* usage = dynamic_cast<IQXDiscreteUsage*>(object)) {
        bracketed([&] {
            runDiscreteUsage(*usage, usage->getJob(), usage->getDiscrete(), !fromResourceSide, *this, solution,
                             readOnly);
        });
    } else if (auto* variable = dynamic_cast<IQXVariable*>(object)) {
        const bool isSlot = object->getObjectType() == otClassSlot;
        const bool fixed = readOnly || variable->isPredefined();
        bracketed([&] {
            runVariableProperties(desktop::GetText(isSlot ? txSlotProperties : txVariableProperties), *variable,
                                  project, fixed, false);
        });
    } else if (auto* statement = dynamic_cast<IQXStatement*>(object)) {
        if (object->getObjectType() == otGoal)
            editCopy(*statement, readOnly,
                     [&](IQXStatement& edited) { return runStatementArgs(edited, *this, true, readOnly); });
        else
            editStatement(*statement, readOnly);
    } else if (auto* profile = dynamic_cast<IQXProfile*>(object)) {
        bracketed([&] { runProfileProperties(*profile, readOnly); });
    } else if (auto* item = dynamic_cast<IQXStatementClass*>(object)) {
        if (!item->isPredefined()) bracketed([&] { runStatementClassProperties(*item, *this, readOnly); });
    } else if (auto* parameter = dynamic_cast<IQXParameter*>(object)) {
        bracketed([&] { runParameterProperties(*parameter, project, readOnly || parameter->isPredefined()); });
    }
}

void QXUISession::editParameterValue(IQXParameter& parameter) {
    const bool readOnly = searching_; // the search may end before the dialog does
    if (runParameterValue(parameter, *this, readOnly) && !readOnly) SetModified();
}

void QXUISession::editVariableValue(IQXVariable& variable, IQXSolution* solution) {
    if (solution || searching_) {
        runVariableValue(variable, *this, solution, true);
        return;
    }
    const TQXAutoUpdate update(variable);
    if (runVariableValue(variable, *this, nullptr, false)) SetModified();
}

void QXUISession::editIntake(IQXQuantity& quantity) {
    editCopy(quantity, searching_, [&](IQXQuantity& edited) { return runIntake(edited, *this, searching_); });
}

void QXUISession::editStatement(IQXStatement& statement, bool readOnly) {
    editStatementArgs(statement, true, readOnly);
}

bool QXUISession::editStatementArgs(IQXStatement& statement, bool copy, bool readOnly) {
    readOnly = readOnly || searching_;
    const auto edit = [&](IQXStatement& edited) {
        return statement.getBaseClass().getType() == stList ? runStatementList(edited, *this, readOnly)
                                                            : runStatementArgs(edited, *this, false, readOnly);
    };
    if (statement.getBaseClass().getType() == stFreeHand) {
        // A text has a window of its own; one that shows the statement already comes to the front.
        statementOpened_ = false;
        tell({News::EditStatement, statement});
        if (!statementOpened_) openWindow(QXUIApp::get().getConstraintTextTemplate(), {nullptr, &statement, readOnly});
        return true;
    }
    if (copy) return editCopy(statement, readOnly, edit);
    const TQXAutoUpdate update(statement);
    return edit(statement);
}

void QXUISession::manageNestedJobs(IQXJob& job) {
    if (searching_) {
        runNestedJobs(job, *getProject(), true);
        return;
    }
    const TQXAutoUpdate update(job);
    runNestedJobs(job, *getProject(), false);
}

void QXUISession::editUsageJobProperties(IQXObject& usage, IQXSolution* solution) {
    if (auto* resource = dynamic_cast<IQXResourceUsage*>(&usage)) editProperties(resource->getJob(), solution);
    if (auto* discrete = dynamic_cast<IQXDiscreteUsage*>(&usage)) editProperties(discrete->getJob(), solution);
}

void QXUISession::editUsageResourceProperties(IQXObject& usage, IQXObject* chosenResource, IQXSolution* solution) {
    if (auto* resource = dynamic_cast<IQXResourceUsage*>(&usage))
        editProperties(resource->getType() == rutPool && chosenResource ? chosenResource : resource->getResource(),
                       solution);
    if (auto* quantity = dynamic_cast<IQXQuantityUsage*>(&usage)) editProperties(quantity->getQuantity(), solution);
    if (auto* discrete = dynamic_cast<IQXDiscreteUsage*>(&usage)) editProperties(discrete->getDiscrete(), solution);
}

void QXUISession::editConsumerProperties(IQXObject& usage, IQXSolution* solution) {
    if (auto* quantity = dynamic_cast<IQXQuantityUsage*>(&usage)) editProperties(quantity->getStruct(), solution);
}

// Deleting ----------------------------------------------------------------------------------------------------------

bool QXUISession::destroyObject(IQXObject& object) {
    if (!mayChange()) return false;
    IQXProject& project = *getProject();
    const TQXAutoUpdate update(project);
    if (auto* job = dynamic_cast<IQXJob*>(&object)) return project.destroyJob(*job);
    if (auto* resource = dynamic_cast<IQXResource*>(&object)) return project.destroyResource(*resource);
    if (auto* quantity = dynamic_cast<IQXQuantity*>(&object)) return project.destroyQuantity(*quantity);
    if (auto* discrete = dynamic_cast<IQXDiscrete*>(&object)) return project.destroyDiscrete(*discrete);
    if (auto* pool = dynamic_cast<IQXResourcePool*>(&object)) return project.destroyResourcePool(*pool);
    if (auto* usage = dynamic_cast<IQXResourceUsage*>(&object)) return project.destroyResourceUsage(*usage);
    if (auto* usage = dynamic_cast<IQXQuantityUsage*>(&object)) return project.destroyQuantityUsage(*usage);
    if (auto* usage = dynamic_cast<IQXDiscreteUsage*>(&object)) return project.destroyDiscreteUsage(*usage);
    if (auto* slot = dynamic_cast<IQXClassSlot*>(&object)) return slot->getClass().delSlot(*slot);
    if (auto* variable = dynamic_cast<IQXVariable*>(&object)) return project.destroyVariable(*variable);
    if (auto* item = dynamic_cast<IQXClass*>(&object)) return project.destroyClass(*item);
    if (auto* item = dynamic_cast<IQXStatementClass*>(&object)) return project.destroyConstraintClass(*item);
    if (auto* parameter = dynamic_cast<IQXParameter*>(&object)) return parameter->getClass().delParameter(*parameter);
    if (auto* solution = dynamic_cast<IQXSolution*>(&object)) return project.destroySolution(*solution);
    if (auto* profile = dynamic_cast<IQXProfile*>(&object)) return project.destroyProfile(*profile);
    if (auto* statement = dynamic_cast<IQXStatement*>(&object))
        return statement->getCompound() && statement->getCompound()->delStatement(*statement);
    return false;
}

void QXUISession::detachJob(IQXJob& parent, IQXJob& child) {
    if (mayChange()) parent.detachJob(child);
}

void QXUISession::detachResource(IQXResourcePool& pool, IQXResource& resource) {
    if (mayChange()) pool.detachResource(resource);
}

void QXUISession::setActiveProfile(IQXProfile& profile) {
    if (!mayChange()) return;
    getProject()->setActiveProfile(profile);
    SetModified();
    if (workspace_) workspace_->refreshTree();
}

// What commands ask before they offer themselves ----------------------------------------------------------------------

bool QXUISession::hasResources() const {
    return session_ && getProject()->getResources().getCount() + getProject()->getResourcePools().getCount() > 0;
}
bool QXUISession::hasDiscretes() const { return session_ && getProject()->getDiscretes().getCount() > 0; }
bool QXUISession::hasConsumers() const {
    return session_ && (getJobCount() > 0 || getProject()->getResources().getCount() > 0 || hasDiscretes());
}
int QXUISession::getJobCount() const { return session_ ? getProject()->getJobs().getCount() : 0; }

// A job that uses it has one of its usages, so there are seldom many jobs to look at.
bool QXUISession::canAssignResource(const IQXResource& resource) const {
    for (const IQXJob& job : getProject()->getJobs())
        if (!job.isAttached(resource)) return true;
    return false;
}

bool QXUISession::canAssignDiscrete(const IQXDiscrete& discrete) const {
    for (const IQXJob& job : getProject()->getJobs())
        if (!isDiscreteUsedByJob(discrete, job, nullptr)) return true;
    return false;
}
