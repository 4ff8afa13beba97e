// The commands that add something to a project.

#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/session/editing.h"

#include <type_traits>

namespace editing {

namespace {

constexpr int nameField = -1; // gets the focus

// Edits a new object inside its update bracket. Cancel takes it back, and with it the mark that the project changed.
// Null: there is none.
template <class Create, class Edit, class Destroy>
auto addEdited(QXUISession& session, Create create, Edit edit, Destroy destroy)
    -> std::remove_reference_t<decltype(create(*session.getProject()))>* {
    if (!session.mayChange()) return nullptr;
    const bool wasModified = session.IsModified();
    IQXProject& project = *session.getProject();
    auto& made = create(project);
    made.beginUpdate();
    const bool accepted = edit(made);
    made.endUpdate();
    if (accepted) return &made;
    destroy(project, made);
    session.SetModified(wasModified);
    return nullptr;
}

IQXClass* chooseClass(int title, int image, IQXObjectContainer<IQXClass>& classes) {
    return classes.getCount() < 2 ? classes.getAt(0) : runClassChoice(desktop::GetText(title), image, classes);
}

// Asks for the class, makes the object and shows its properties. Then it is selected: who adds a job says next who does
// it.
template <class T>
void addStruct(QXUISession& session, int title, int image, IQXObjectContainer<IQXClass>& (IQXProject::*classes)(),
               T& (IQXProject::*create)(IQXClass*), bool (IQXProject::*destroy)(const T&)) {
    if (!session.mayChange()) return;
    IQXClass* base = chooseClass(title, image, (session.getProject()->*classes)());
    if (!base) return;
    T* added = addEdited(
        session, [&](IQXProject& project) -> T& { return (project.*create)(base); },
        [&](T& made) { return runStructProperties(made, session, nullptr, nameField, false); },
        [&](IQXProject& project, T& made) { (project.*destroy)(made); });
    if (added) session.tell({News::Added, *added});
}

// Without a choice the project takes the standard class.
void addClass(QXUISession& session, int title, int image, IQXObjectContainer<IQXClass>& (IQXProject::*bases)()) {
    if (!session.mayChange()) return;
    IQXClass* base = chooseClass(title, image, (session.getProject()->*bases)());
    if (!base) return;
    addEdited(
        session, [&](IQXProject& project) -> IQXClass& { return project.createClass(*base); },
        [&](IQXClass& made) { return runClassProperties(made, session, false); },
        [](IQXProject& project, IQXClass& made) { project.destroyClass(made); });
}

} // namespace

void addJob(QXUISession& session) {
    addStruct(session, txJobClassChoice, ikJobClass, &IQXProject::getJobClasses, &IQXProject::createJob,
              &IQXProject::destroyJob);
}
void addResource(QXUISession& session) {
    addStruct(session, txResourceClassChoice, ikResourceClass, &IQXProject::getResourceClasses,
              &IQXProject::createResource, &IQXProject::destroyResource);
}
void addQuantity(QXUISession& session) {
    addStruct(session, txQuantityClassChoice, ikQuantityClass, &IQXProject::getQuantityClasses,
              &IQXProject::createQuantity, &IQXProject::destroyQuantity);
}
void addDiscrete(QXUISession& session) {
    addStruct(session, txDiscreteClassChoice, ikDiscreteClass, &IQXProject::getDiscreteClasses,
              &IQXProject::createDiscrete, &IQXProject::destroyDiscrete);
}

void addResourcePool(QXUISession& session) {
    addEdited(
        session, [](IQXProject& project) -> IQXResourcePool& { return project.createResourcePool(); },
        [&](IQXResourcePool& made) { return runPoolProperties(made, *session.getProject(), false); },
        [](IQXProject& project, IQXResourcePool& made) { project.destroyResourcePool(made); });
}

void addProfile(QXUISession& session) {
    addEdited(
        session, [](IQXProject& project) -> IQXProfile& { return project.createProfile(); },
        [](IQXProfile& made) { return runProfileProperties(made, false); },
        [](IQXProject& project, IQXProfile& made) { project.destroyProfile(made); });
}

void addConstraintClass(QXUISession& session) {
    addEdited(
        session, [](IQXProject& project) -> IQXStatementClass& { return project.createConstraintClass(); },
        [&](IQXStatementClass& made) { return runStatementClassProperties(made, session, false); },
        [](IQXProject& project, IQXStatementClass& made) { project.destroyConstraintClass(made); });
}

void addJobClass(QXUISession& session) { addClass(session, txJobClassChoice, ikJobClass, &IQXProject::getJobClasses); }
void addResourceClass(QXUISession& session) {
    addClass(session, txResourceClassChoice, ikResourceClass, &IQXProject::getResourceClasses);
}
void addQuantityClass(QXUISession& session) {
    addClass(session, txQuantityClassChoice, ikQuantityClass, &IQXProject::getQuantityClasses);
}
void addDiscreteClass(QXUISession& session) {
    addClass(session, txDiscreteClassChoice, ikDiscreteClass, &IQXProject::getDiscreteClasses);
}

void addParameter(QXUISession& session, IQXStatementClass& owner) {
    if (!session.mayChange()) return;
    const TQXAutoUpdate update(owner);
    addEdited(
        session, [&](IQXProject&) -> IQXParameter& { return owner.addParameter(ptValue); },
        [&](IQXParameter& made) { return runParameterProperties(made, *session.getProject(), false); },
        [&](IQXProject&, IQXParameter& made) { owner.delParameter(made); });
}

void addSlot(QXUISession& session, IQXClass& owner) {
    if (!session.mayChange()) return;
    const TQXAutoUpdate update(owner);
    addEdited(
        session, [&](IQXProject&) -> IQXClassSlot& { return owner.addSlot(vkCommon, vtString); },
        [&](IQXClassSlot& made) {
            return runVariableProperties(desktop::GetText(txNewSlot), made, *session.getProject(), false, true);
        },
        [&](IQXProject&, IQXClassSlot& made) { owner.delSlot(made); });
}

void addVariable(QXUISession& session) {
    addEdited(
        session, [](IQXProject& project) -> IQXVariable& { return project.createVariable(vkCommon, vtString); },
        [&](IQXVariable& made) {
            return runVariableProperties(desktop::GetText(txNewVariable), made, *session.getProject(), false, true);
        },
        [](IQXProject& project, IQXVariable& made) { project.destroyVariable(made); });
}

void addConstraint(QXUISession& session, IQXCompound& owner) {
    if (!session.mayChange()) return;
    const auto& classes = session.getProject()->getConstraintClasses(owner);
    int chosen = 0;
    if (classes.getCount() > 1) {
        QStringList names;
        for (const IQXStatementClass& each : classes) names << nameOf(&each);
        chosen = runStringChoice(desktop::GetText(txConstraintTypeChoice), names);
    }
    const IQXStatementClass* kind = classes.getAt(chosen);
    if (!kind) return;
    if (kind->getType() == stFreeHand) return session.openConstraintText(owner.addStatement(*kind), false);
    addEdited(
        session, [&](IQXProject&) -> IQXStatement& { return owner.addStatement(*kind); },
        [&](IQXStatement& made) { return runConstraint(made, session, false); },
        [&](IQXProject&, IQXStatement& made) { owner.delStatement(made); });
}

void addGoal(QXUISession& session, IQXProfile& profile) {
    if (!session.mayChange()) return;
    const auto& classes = session.getProject()->getGoalClasses();
    QStringList names;
    for (const IQXStatementClass& each : classes) names << nameOf(&each);
    const IQXStatementClass* kind = classes.getAt(runStringChoice(desktop::GetText(txGoalTypeChoice), names));
    if (!kind) return;
    addEdited(
        session, [&](IQXProject&) -> IQXStatement& { return profile.addStatement(*kind); },
        [&](IQXStatement& made) { return runStatementArgs(made, session, true, false); },
        [&](IQXProject&, IQXStatement& made) { profile.delStatement(made); });
}

void addResourceUsage(QXUISession& session, IQXJob* job, IQXResource* resource) {
    addEdited(
        session, [](IQXProject& project) -> IQXResourceUsage& { return project.createResourceUsage(); },
        [&](IQXResourceUsage& made) {
            made.setName({});
            return runResourceUsage(made, job, resource, job != nullptr, session, nullptr, false);
        },
        [](IQXProject& project, IQXResourceUsage& made) { project.destroyResourceUsage(made); });
}

void addQuantityUsage(QXUISession& session, IQXStruct* consumer, IQXQuantity* quantity) {
    addEdited(
        session, [](IQXProject& project) -> IQXQuantityUsage& { return project.createQuantityUsage(ctPerTime); },
        [&](IQXQuantityUsage& made) {
            made.setName({});
            return runQuantityUsage(made, consumer, quantity, consumer != nullptr, session, nullptr, false);
        },
        [](IQXProject& project, IQXQuantityUsage& made) { project.destroyQuantityUsage(made); });
}

void addDiscreteUsage(QXUISession& session, IQXJob* job, IQXDiscrete* discrete) {
    addEdited(
        session, [](IQXProject& project) -> IQXDiscreteUsage& { return project.createDiscreteUsage(); },
        [&](IQXDiscreteUsage& made) {
            made.setName({});
            made.setConsumptionValue(TIValue(1)); // nobody assigns nothing
            return runDiscreteUsage(made, job, discrete, job != nullptr, session, nullptr, false);
        },
        [](IQXProject& project, IQXDiscreteUsage& made) { project.destroyDiscreteUsage(made); });
}

} // namespace editing
