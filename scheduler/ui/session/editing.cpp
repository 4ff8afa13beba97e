/*
 * Runs the dialogs that edit a project's objects, and the deletion of objects with what depends on
 * them. The dynamic type of an object decides which dialog or which destroy function gets it. Some
 * types are edited as a copy, which the original takes over only if it differs; the others are
 * edited in place inside an update bracket. Deleting first collects what would go along and who
 * would lose something, asks if either list has entries, and only then calls the project or the
 * object's owner. While a search runs or a solution is shown, dialogs are opened read-only,
 * without copy or bracket.
 */
#include "scheduler/ui/session/editing.h"

#include "scheduler/model/visit.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"
#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/session/QXUISession.h"
#include "scheduler/ui/session/exchangeCalendar.h"

#include <algorithm>

namespace editing {

namespace {

// A working copy that ends with its scope.
template <class T>
class Copy {
public:
    // The clone is given back with destroy(), so this guard must be its only owner.
    explicit Copy(const T& original) : copy_(original.clone()) {}
    ~Copy() { copy_.destroy(); }
    // A second guard on the same clone would destroy it twice.
    Copy(const Copy&) = delete;
    Copy& operator=(const Copy&) = delete;
    // The guard may be const and still hand out a changeable copy, since const does not reach
    // through the reference member. editCopy() depends on this.
    T& operator*() const { return copy_; }

private:
    T& copy_;
};

// An object and its copy, in all that dialogs change on copies.
bool isSame(const IQXStatement& own, const IQXStatement& edited) {
    // Arguments are compared in order, and their objects by address: two different objects with
    // equal contents count as a change.
    return std::ranges::equal(own.getArgs(), edited.getArgs(), [](const IQXArg& a, const IQXArg& b) {
        return a.getObject() == b.getObject() && a.getValue().isSame(b.getValue());
    });
}
template <class T> // with slots
bool isSame(const T& own, const T& edited) {
    // What is not compared here is lost on OK, because editCopy() drops a copy that counts as the
    // same. A dialog that begins to change another field on a copy needs that field here.
    return own.getName() == edited.getName() &&
           std::ranges::equal(own.getSlots(), edited.getSlots(),
                              [](const auto& a, const auto& b) { return a.getValue().isSame(b.getValue()); });
}
bool isSame(const IQXQuantity& own, const IQXQuantity& edited) {
    // The explicit template argument selects the general comparison of name and slots. A plain
    // isSame(own, edited) would choose this very overload again and never end.
    return isSame<IQXQuantity>(own, edited) &&
           std::ranges::equal(own.getBreaks(), edited.getBreaks(), [](const IQXBreak& a, const IQXBreak& b) {
               return a.getTime().isSame(b.getTime()) && a.getAddition().isSame(b.getAddition());
           });
}

// Shows a copy, which the object takes over on OK, unless somebody only looked. Read-only dialogs need none.
template <class T, class Edit>
void editCopy(T& object, bool readOnly, Edit edit) {
    // The dialog gets the object itself here, so it must keep to its own read-only flag.
    if (readOnly) return void(edit(object));
    // Declared before the copy, the bracket closes after it: taking over the values and destroying
    // the copy both happen within one update.
    const TQXAutoUpdate update(object);
    const Copy copy(object);
    // Cancel makes edit() return false and skips the comparison. After an OK without changes the
    // object is not written to either.
    if (edit(*copy) && !isSame(object, *copy)) object.copy(*copy);
}

} // namespace

// Editing -----------------------------------------------------------------------------------------------------------

template <class T>
static void editStruct(QXUISession& session, T& object, IQXSolution* solution, int focusSlot) {
    // The values of a solution are results, so a given solution makes the dialog read-only just as
    // a search does.
    const bool readOnly = session.isSearching() || solution;
    editCopy(object, readOnly,
             [&](T& edited) { return runStructProperties(edited, session, solution, focusSlot, readOnly); });
}

// Goes through the possible types until one fits; an object of any other type opens nothing.
// Without an object or an open project nothing happens.
void editProperties(QXUISession& session, IQXObject* object, IQXSolution* solution, bool fromResourceSide,
                    int focusSlot) {
    if (!object || !session.getProject()) return;
    IQXProject& project = *session.getProject();
    const bool readOnly = session.isSearching() || solution;
    // For the types whose dialog works on the object itself instead of a copy. The update stays
    // open until the dialog has returned, and is not opened at all if nothing can change.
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
        // A predefined class can be looked at but not changed, so it takes the read-only way
        // through editCopy() as well, without a copy.
        const bool fixed = readOnly || item->isPredefined();
        editCopy(*item, fixed, [&](IQXClass& edited) { return runClassProperties(edited, session, fixed); });
    } else if (auto* pool = dynamic_cast<IQXResourcePool*>(object)) {
        bracketed([&] { runPoolProperties(*pool, project, readOnly); });
    } else if (auto* usage = dynamic_cast<IQXResourceUsage*>(object)) {
        bracketed([&] {
            // The usage supplies both of its ends. The flag is turned round because the dialog is
            // told whether it was opened from the job's side.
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
        // Class slots arrive here as variables and share their dialog; the object type only
        // chooses the title.
        const bool isSlot = object->getObjectType() == otClassSlot;
        const bool fixed = readOnly || variable->isPredefined();
        bracketed([&] {
            runVariableProperties(desktop::GetText(isSlot ? txSlotProperties : txVariableProperties), *variable,
                                  project, fixed, false);
        });
    } else if (auto* statement = dynamic_cast<IQXStatement*>(object)) {
        // Goals always get the dialog for arguments. Other statements go to editStatement(), which
        // may open them as text instead.
        if (object->getObjectType() == otGoal)
            editCopy(*statement, readOnly,
                     [&](IQXStatement& edited) { return runStatementArgs(edited, session, true, readOnly); });
        else
            editStatement(session, *statement, readOnly);
    } else if (auto* profile = dynamic_cast<IQXProfile*>(object)) {
        bracketed([&] { runProfileProperties(*profile, readOnly); });
    } else if (auto* item = dynamic_cast<IQXStatementClass*>(object)) {
        // A predefined statement class opens no dialog at all, unlike predefined classes,
        // variables and parameters, which are shown read-only.
        if (!item->isPredefined()) bracketed([&] { runStatementClassProperties(*item, session, readOnly); });
    } else if (auto* parameter = dynamic_cast<IQXParameter*>(object)) {
        bracketed([&] { runParameterProperties(*parameter, project, readOnly || parameter->isPredefined()); });
    }
}

void editParameterValue(QXUISession& session, IQXParameter& parameter) {
    runParameterValue(parameter, session, session.isSearching());
}

void editVariableValue(QXUISession& session, IQXVariable& variable, IQXSolution* solution) {
    // With a solution the value shown belongs to that solution, so it is read-only even when no
    // search runs.
    if (solution || session.isSearching()) {
        runVariableValue(variable, session, solution, true);
        return;
    }
    const TQXAutoUpdate update(variable);
    runVariableValue(variable, session, nullptr, false);
}

void editIntake(QXUISession& session, IQXQuantity& quantity) {
    // The comparison after OK is the one for IQXQuantity, which includes the breaks, so a change
    // in the breaks alone is taken over, too.
    editCopy(quantity, session.isSearching(),
             [&](IQXQuantity& edited) { return runIntake(edited, session, session.isSearching()); });
}

void editStatement(QXUISession& session, IQXStatement& statement, bool readOnly) {
    // The caller can ask for read-only, but cannot get write access while a search runs.
    readOnly = readOnly || session.isSearching();
    // A free-hand statement is handed to the session as it is, without a copy or an update bracket
    // from here.
    if (statement.getBaseClass().getType() == stFreeHand) return session.openConstraintText(statement, readOnly);
    editCopy(statement, readOnly, [&](IQXStatement& edited) { return runConstraint(edited, session, readOnly); });
}

// Needs an open project, which is not checked here as it is in editProperties().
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
    // The texts of the units must follow txSeconds in the order of TimeUnit, since the unit is
    // added as an offset. All three values are filled in by one call, so that a title containing
    // something like %2 is not taken for a marker.
    const QString text = QStringLiteral("The times of %1 stay the same numbers: 8 %2 become 8 %3.\n\n");
    return desktop::ShowBox(
               text.arg(title, desktop::GetText(txSeconds + int(before)), desktop::GetText(txSeconds + int(after))) +
                   question,
               desktop::BoxIcon::Warning, desktop::BoxButtons::YesNo) == desktop::BoxAnswer::Yes;
}

// Asks only where existing numbers would change their meaning: a calendar is used before and
// after, the unit differs, and there are jobs. In all other cases it agrees silently.
static bool agreesToUsage(const QXUISession& session, const CalendarUsage& chosen) {
    const CalendarUsage& now = session.getTime().getUsage();
    return !now.used || !chosen.used || now.unit == chosen.unit || session.getProject()->getJobs().getCount() == 0 ||
           agreesToUnit(session.GetTitle(), now.unit, chosen.unit, QStringLiteral("Change the unit all the same?"));
}

void editCalendarUsage(QXUISession& session) {
    CalendarUsage chosen = session.getTime().getUsage();
    // No file means that no calendar has been chosen yet. Only then may the properties of the
    // project replace the unit and the day of origin; where a property is missing, the present
    // value stays.
    if (chosen.file.isEmpty()) { // the first one: another program's plan has its dates
        chosen.unit = getExchangeUnit(*session.getProject()).value_or(chosen.unit);
        chosen.origin = getExchangeStart(*session.getProject()).value_or(chosen.origin);
    }
    // Cancel leaves without a change. If the user refuses the new unit, or the session does not
    // accept the usage, the dialog comes back with the choices made so far, because they are kept
    // outside the loop. A refused unit never reaches the session.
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

// What is made of a class goes with it.
static QStringList membersOf(const IQXObject& made, IQXProject& project) {
    // For an object that is no class both searches find nothing, so it can be called for every
    // type.
    QStringList members;
    forEachStruct(project, [&](const IQXStruct& each) {
        if (&each.getBaseClass() == &made) members << nameOf(&each);
    });
    if (const auto* rule = dynamic_cast<const IQXStatementClass*>(&made))
        for (const IQXStatement* each : project.findStatements(rule->getID())) members << nameOf(each);
    return members;
}

// Whether one ends with the other: a value with what has it, an object with its class.
static bool endsWith(const IQXObject* part, const IQXObject& whole) {
    if (part == &whole) return true;
    if (const auto* slot = dynamic_cast<const IQXSlot*>(part))
        return &slot->getBaseSlot() == &whole || endsWith(&slot->getStruct(), whole);
    const auto* item = dynamic_cast<const IQXStruct*>(part);
    return item && &item->getBaseClass() == &whole;
}

static bool isAbout(const IQXStatement& statement, const IQXObject& object) {
    return std::ranges::any_of(statement.getArgs(),
                               [&](const IQXArg& arg) { return endsWith(arg.getObject(), object); });
}

// So do constraints about it, and what is used by the amount in a variable or slot.
static QStringList lostWith(const IQXObject& object, const IQXProject& project) {
    QStringList lost;
    forEachConstrained(project, [&](const IQXCompound& owner) {
        // An owner that goes itself takes its statements along, and they are not listed one by
        // one.
        if (endsWith(&owner, object)) return;
        // Lists of jobs stay and only lose an entry, so usersOf() reports them instead.
        for (const IQXStatement& each : owner.getStatements())
            if (each.getBaseClass().getType() != stList && isAbout(each, object)) lost << formatStatement(each);
    });
    const auto add = [&](const IQXComponent* user, const QString& use) {
        // A user that is deleted itself is left out: deleting a job does not list the job's own
        // usages as losses.
        if (!endsWith(user, object)) lost << nameOf(user) + QStringLiteral(": ") + use;
    };
    for (const IQXResourceUsage& each : project.getResourceUsages())
        if (each.getPower() == &object || endsWith(each.getVolume(), object))
            add(each.getJob(), formatResourceUsage(each, nullptr, false));
    for (const IQXDiscreteUsage& each : project.getDiscreteUsages())
        if (each.getType() == dutVariable && endsWith(each.getConsumptionVariable(), object))
            add(each.getJob(), formatDiscreteUsage(each, false));
    for (const IQXQuantityUsage& each : project.getQuantityUsages())
        if (each.getType() == qutVariable && endsWith(each.getConsumptionVariable(), object))
            add(each.getStruct(), formatQuantityUsage(each, false));
    return lost;
}

// Whoever works with a resource, some of a pool or a crew, or takes from a stock; pools that a resource is in; lists of
// jobs; profiles with a goal for it; and whatever has a value of its own in a slot.
static QStringList usersOf(const IQXObject& used, const IQXProject& project) {
    QStringList users;
    const auto add = [&](const IQXObject* what, const IQXComponent* user) {
        // Matches by endsWith(), so deleting a class of resources also finds the jobs that use a
        // resource of this class.
        if (user && endsWith(what, used)) users << nameOf(user);
    };
    for (const IQXResourceUsage& each : project.getResourceUsages()) add(each.getResource(), each.getJob());
    for (const IQXDiscreteUsage& each : project.getDiscreteUsages()) add(each.getDiscrete(), each.getJob());
    for (const IQXQuantityUsage& each : project.getQuantityUsages()) add(each.getQuantity(), each.getStruct());
    for (const IQXResourcePool& pool : project.getResourcePools())
        for (const IQXResource& each : pool.getResources()) add(&each, &pool);
    forEachConstrained(project, [&](const IQXCompound& owner) {
        for (const IQXStatement& each : owner.getStatements())
            if (each.getBaseClass().getType() == stList && isAbout(each, used)) users << formatStatement(each);
    });
    for (const IQXProfile& profile : project.getProfiles())
        if (std::ranges::any_of(profile.getStatements(), [&](auto& goal) { return isAbout(goal, used); }))
            users << nameOf(&profile);
    if (dynamic_cast<const IQXClassSlot*>(&used))
        forEachStruct(project, [&](const IQXStruct& each) {
            // Only slots that differ from the value in the class are a loss: if the class says 5,
            // a job with 5 is not listed and one with 7 is. The check in add() passes over the
            // struct's other slots.
            for (const IQXSlot& slot : each.getSlots())
                if (!slot.getValue().isSame(slot.getBaseSlot().getValue())) add(&slot.getBaseSlot(), &each);
        });
    // A job with two usages of the same resource would otherwise appear twice.
    users.removeDuplicates();
    return users;
}

// Nothing brings back what is lost with the object.
static bool agreesToDestroy(const IQXObject& object, IQXProject& project) {
    const QStringList members = membersOf(object, project);
    // Both lists empty means no question, which relies on listText() giving an empty text for an
    // empty list.
    const QString lost = listText("These are deleted, too:", members + lostWith(object, project)) +
                         listText("These will do without it:", usersOf(object, project));
    if (lost.isEmpty()) return true;
    const QString question = members.isEmpty() ? QStringLiteral("Delete %1, which is in use?")
                                               : QStringLiteral("Delete %1 with everything that is of this class?");
    return desktop::ShowBox(question.arg(nameOf(dynamic_cast<const IQXComponent*>(&object))) + lost,
                            desktop::BoxIcon::Warning, desktop::BoxButtons::YesNo) == desktop::BoxAnswer::Yes;
}

bool destroyObject(QXUISession& session, IQXObject& object) {
    if (!session.mayChange()) return false;
    IQXProject& project = *session.getProject();
    if (!agreesToDestroy(object, project)) return false;
    // Opened only after the answer, so that no update is pending while the message box waits.
    const TQXAutoUpdate update(project);
    if (auto* job = dynamic_cast<IQXJob*>(&object)) return project.destroyJob(*job);
    if (auto* resource = dynamic_cast<IQXResource*>(&object)) return project.destroyResource(*resource);
    if (auto* quantity = dynamic_cast<IQXQuantity*>(&object)) return project.destroyQuantity(*quantity);
    if (auto* discrete = dynamic_cast<IQXDiscrete*>(&object)) return project.destroyDiscrete(*discrete);
    if (auto* pool = dynamic_cast<IQXResourcePool*>(&object)) return project.destroyResourcePool(*pool);
    if (auto* usage = dynamic_cast<IQXResourceUsage*>(&object)) return project.destroyResourceUsage(*usage);
    if (auto* usage = dynamic_cast<IQXQuantityUsage*>(&object)) return project.destroyQuantityUsage(*usage);
    if (auto* usage = dynamic_cast<IQXDiscreteUsage*>(&object)) return project.destroyDiscreteUsage(*usage);
    // Has to come before the test for variables, which a class slot would pass as well; it belongs
    // to its class, not to the project.
    if (auto* slot = dynamic_cast<IQXClassSlot*>(&object)) return slot->getClass().delSlot(*slot);
    if (auto* variable = dynamic_cast<IQXVariable*>(&object)) return project.destroyVariable(*variable);
    if (auto* item = dynamic_cast<IQXClass*>(&object)) return project.destroyClass(*item);
    if (auto* item = dynamic_cast<IQXStatementClass*>(&object)) return project.destroyConstraintClass(*item);
    if (auto* parameter = dynamic_cast<IQXParameter*>(&object)) return parameter->getClass().delParameter(*parameter);
    if (auto* solution = dynamic_cast<IQXSolution*>(&object)) return project.destroySolution(*solution);
    if (auto* profile = dynamic_cast<IQXProfile*>(&object)) return project.destroyProfile(*profile);
    // A statement without a compound has no owner that could delete it, so the result is false.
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
    // The session is marked and told here, after the change, so that whoever hears the news
    // already finds the new profile active.
    session.getProject()->setActiveProfile(profile);
    session.SetModified();
    session.tell({News::Changed, profile});
}

} // namespace editing
