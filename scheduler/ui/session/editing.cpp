#include "scheduler/ui/session/editing.h"

#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/session/exchangeCalendar.h"

#include <algorithm>
#include <type_traits>

namespace editing {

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

// An object and its copy, in all that dialogs change on copies.
bool isSame(const IQXStatement& own, const IQXStatement& edited) {
    return std::ranges::equal(own.getArgs(), edited.getArgs(), [](const IQXArg& a, const IQXArg& b) {
        return a.getObject() == b.getObject() && a.getValue().isSame(b.getValue());
    });
}
template <class T> // with slots
bool isSame(const T& own, const T& edited) {
    return own.getName() == edited.getName() &&
           std::ranges::equal(own.getSlots(), edited.getSlots(),
                              [](const auto& a, const auto& b) { return a.getValue().isSame(b.getValue()); });
}
bool isSame(const IQXQuantity& own, const IQXQuantity& edited) {
    return isSame<IQXQuantity>(own, edited) &&
           std::ranges::equal(own.getBreaks(), edited.getBreaks(), [](const IQXBreak& a, const IQXBreak& b) {
               return a.getTime().isSame(b.getTime()) && a.getAddition().isSame(b.getAddition());
           });
}

// Shows a copy, which the object takes over on OK, unless somebody only looked. Read-only dialogs need none.
template <class T, class Edit>
bool editCopy(T& object, bool readOnly, Edit edit) {
    if (readOnly) return edit(object);
    const TQXAutoUpdate update(object);
    const Copy copy(object);
    if (!edit(*copy)) return false;
    if (!isSame(object, *copy)) object.copy(*copy);
    return true;
}

bool editStatementArgs(QXUISession& session, IQXStatement& statement, bool copy, bool readOnly) {
    readOnly = readOnly || session.isSearching();
    const auto edit = [&](IQXStatement& edited) {
        return statement.getBaseClass().getType() == stList ? runStatementList(edited, session, readOnly)
                                                            : runStatementArgs(edited, session, false, readOnly);
    };
    if (statement.getBaseClass().getType() == stFreeHand) {
        session.openConstraintText(statement, readOnly);
        return true;
    }
    if (copy) return editCopy(statement, readOnly, edit);
    const TQXAutoUpdate update(statement);
    return edit(statement);
}

} // namespace

// Adding ------------------------------------------------------------------------------------------------------------

namespace {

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
    const bool wasModified = session.IsModified();
    IQXStatement& made = owner.addStatement(*kind);
    if (editStatementArgs(session, made, false, false)) return;
    owner.delStatement(made);
    session.SetModified(wasModified);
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

// Editing -----------------------------------------------------------------------------------------------------------

template <class T>
static void editStruct(QXUISession& session, T& object, IQXSolution* solution, int focusSlot) {
    const bool readOnly = session.isSearching() || solution;
    editCopy(object, readOnly,
             [&](T& edited) { return runStructProperties(edited, session, solution, focusSlot, readOnly); });
}

void editProperties(QXUISession& session, IQXObject* object, IQXSolution* solution, bool fromResourceSide,
                    int focusSlot) {
    if (!object || !session.getProject()) return;
    IQXProject& project = *session.getProject();
    const bool readOnly = session.isSearching() || solution;
    const auto bracketed = [&](auto edit) {
        if (readOnly) return void(edit());
        const TQXAutoUpdate update(*object);
        edit();
    };
    if (auto* job = dynamic_cast<IQXJob*>(object)) return editStruct(session, *job, solution, focusSlot);
    if (auto* resource = dynamic_cast<IQXResource*>(object)) return editStruct(session, *resource, solution, focusSlot);
    if (auto* quantity = dynamic_cast<IQXQuantity*>(object)) return editStruct(session, *quantity, solution, focusSlot);
    if (auto* discrete = dynamic_cast<IQXDiscrete*>(object)) return editStruct(session, *discrete, solution, focusSlot);
    if (auto* item = dynamic_cast<IQXClass*>(object)) {
        const bool fixed = readOnly || item->isPredefined();
        editCopy(*item, fixed, [&](IQXClass& edited) { return runClassProperties(edited, session, fixed); });
    } else if (auto* pool = dynamic_cast<IQXResourcePool*>(object)) {
        bracketed([&] { runPoolProperties(*pool, project, readOnly); });
    } else if (auto* usage = dynamic_cast<IQXResourceUsage*>(object)) {
        bracketed([&] {
            runResourceUsage(*usage, usage->getJob(), usage->getResource(), !fromResourceSide, session, solution,
                             readOnly);
        });
    } else if (auto* usage = dynamic_cast<IQXQuantityUsage*>(object)) {
        bracketed([&] {
            runQuantityUsage(*usage, usage->getStruct(), usage->getQuantity(), !fromResourceSide, session, solution,
                             readOnly);
        });
    } else if (auto* usage = dynamic_cast<IQXDiscreteUsage*>(object)) {
        bracketed([&] {
            runDiscreteUsage(*usage, usage->getJob(), usage->getDiscrete(), !fromResourceSide, session, solution,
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
                     [&](IQXStatement& edited) { return runStatementArgs(edited, session, true, readOnly); });
        else
            editStatement(session, *statement, readOnly);
    } else if (auto* profile = dynamic_cast<IQXProfile*>(object)) {
        bracketed([&] { runProfileProperties(*profile, readOnly); });
    } else if (auto* item = dynamic_cast<IQXStatementClass*>(object)) {
        if (!item->isPredefined()) bracketed([&] { runStatementClassProperties(*item, session, readOnly); });
    } else if (auto* parameter = dynamic_cast<IQXParameter*>(object)) {
        bracketed([&] { runParameterProperties(*parameter, project, readOnly || parameter->isPredefined()); });
    }
}

void editParameterValue(QXUISession& session, IQXParameter& parameter) {
    runParameterValue(parameter, session, session.isSearching());
}

void editVariableValue(QXUISession& session, IQXVariable& variable, IQXSolution* solution) {
    if (solution || session.isSearching()) {
        runVariableValue(variable, session, solution, true);
        return;
    }
    const TQXAutoUpdate update(variable);
    runVariableValue(variable, session, nullptr, false);
}

void editIntake(QXUISession& session, IQXQuantity& quantity) {
    editCopy(quantity, session.isSearching(),
             [&](IQXQuantity& edited) { return runIntake(edited, session, session.isSearching()); });
}

void editStatement(QXUISession& session, IQXStatement& statement, bool readOnly) {
    editStatementArgs(session, statement, true, readOnly);
}

void manageNestedJobs(QXUISession& session, IQXJob& job) {
    if (session.isSearching()) {
        runNestedJobs(job, *session.getProject(), true);
        return;
    }
    const TQXAutoUpdate update(job);
    runNestedJobs(job, *session.getProject(), false);
}

// How values and times are written -----------------------------------------------------------------------------------

bool agreesToUnit(const QString& title, TimeUnit before, TimeUnit after, const QString& question) {
    const QString text = QStringLiteral("The times of %1 stay the same numbers: 8 %2 become 8 %3.\n\n");
    return desktop::ShowBox(
               text.arg(title, desktop::GetText(txSeconds + int(before)), desktop::GetText(txSeconds + int(after))) +
                   question,
               desktop::BoxIcon::Warning, desktop::BoxButtons::YesNo) == desktop::BoxAnswer::Yes;
}

static bool agreesToUsage(const QXUISession& session, const CalendarUsage& chosen) {
    const CalendarUsage& now = session.getTime().getUsage();
    return !now.used || !chosen.used || now.unit == chosen.unit || session.getProject()->getJobs().getCount() == 0 ||
           agreesToUnit(session.GetTitle(), now.unit, chosen.unit, QStringLiteral("Change the unit all the same?"));
}

void editCalendarUsage(QXUISession& session) {
    CalendarUsage chosen = session.getTime().getUsage();
    if (chosen.file.isEmpty()) { // the first one: another program's plan has its dates
        chosen.unit = getExchangeUnit(*session.getProject()).value_or(chosen.unit);
        chosen.origin = getExchangeStart(*session.getProject()).value_or(chosen.origin);
    }
    do {
        if (!runCalendarUsage(chosen)) return;
    } while (!agreesToUsage(session, chosen) || !session.setCalendarUsage(chosen));
}

void editValuesFormat(QXUISession& session) {
    const TIValueFormat& format = session.getSession()->getFormat();
    int absolute = format.getAbsoluteDigits(), relative = format.getRelativeDigits();
    if (runPrecision(absolute, relative)) session.setDigits(absolute, relative);
}

// Deleting ----------------------------------------------------------------------------------------------------------

// What is made of a class goes with it, and nothing brings it back.
static bool agreesToDestroy(const IQXObject& object, IQXProject& project) {
    QStringList members;
    const auto add = [&](const auto& objects) {
        for (const auto& each : objects)
            if (static_cast<const IQXObject*>(&each.getBaseClass()) == &object) members << nameOf(&each);
    };
    add(project.getJobs());
    add(project.getResources());
    add(project.getDiscretes());
    add(project.getQuantities());
    if (const auto* rule = dynamic_cast<const IQXStatementClass*>(&object))
        for (const IQXStatement* each : project.findStatements(rule->getID())) members << nameOf(each);
    if (members.isEmpty()) return true;
    const QString question = QStringLiteral("Delete %1 with everything that is of this class?");
    return desktop::ShowBox(question.arg(nameOf(dynamic_cast<const IQXComponent*>(&object))) +
                                listText("These are deleted, too:", members),
                            desktop::BoxIcon::Warning, desktop::BoxButtons::YesNo) == desktop::BoxAnswer::Yes;
}

bool destroyObject(QXUISession& session, IQXObject& object) {
    if (!session.mayChange()) return false;
    IQXProject& project = *session.getProject();
    if (!agreesToDestroy(object, project)) return false;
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

void detachJob(QXUISession& session, IQXJob& parent, IQXJob& child) {
    if (session.mayChange()) parent.detachJob(child);
}

void detachResource(QXUISession& session, IQXResourcePool& pool, IQXResource& resource) {
    if (session.mayChange()) pool.detachResource(resource);
}

void setActiveProfile(QXUISession& session, IQXProfile& profile) {
    if (!session.mayChange()) return;
    session.getProject()->setActiveProfile(profile);
    session.SetModified();
    session.tell({News::Changed, profile});
}

} // namespace editing
