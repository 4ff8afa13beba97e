/*
 * Works out what stands directly below one place of the project tree, a single level at a time.
 * childrenOf picks a helper by the kind of the place, and the helper turns model objects or fixed
 * folders into nodes. Each node also tells whether it has children, so that flag has to agree with
 * what childrenOf would return for it. A place with a solution shows the objects of the project as
 * that solution sees them.
 */
#include "scheduler/ui/app/subtree.h"

#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"

namespace {

using Nodes = std::vector<TreeNode>;

// A folder has no object of its own. Those below an object, such as ikUsages, are later expanded
// through the place, which must then carry the object that the folder belongs to. Callers often
// pass a count as hasChildren: 0 turns into false and any other number into true.
TreeNode folder(ItemKind kind, int text, bool hasChildren) {
    return {kind, nullptr, desktop::GetText(text), hasChildren};
}

// A node for each object of a list; the test tells whether anything stands below one.
template <class Objects, class Test>
Nodes nodesFor(ItemKind kind, Objects& objects, Test hasChildren) {
    // The nodes keep the order of the list. Each holds the address of its object, not a copy, so
    // it must not be used after the object is gone.
    Nodes nodes;
    nodes.reserve(std::size_t(objects.getCount()));
    for (auto& object : objects) nodes.push_back({kind, &object, nameOf(&object), hasChildren(object)});
    return nodes;
}

// For kinds that always have something below them. structFolders and classParts return at least
// one folder in every case, so true needs no check of the object.
template <class Objects>
Nodes branches(ItemKind kind, Objects& objects) {
    return nodesFor(kind, objects, [](auto&) { return true; });
}

// For kinds that childrenOf has no case for, such as ikParameter and ikPoolMember. Giving one of
// them children takes a new case there and another flag here.
template <class Objects>
Nodes leaves(ItemKind kind, Objects& objects) {
    return nodesFor(kind, objects, [](auto&) { return false; });
}

// Constraints or goals, named after their classes.
Nodes statementsOf(ItemKind kind, IQXCompound& compound) {
    // A statement can be expanded when it has arguments, which is what argumentsOf lists below it.
    Nodes nodes;
    for (IQXStatement& statement : compound.getStatements())
        nodes.push_back({kind, &statement, nameOf(&statement.getBaseClass()), statement.getArgs().getCount() > 0});
    return nodes;
}

QString argumentValue(const IQXArg& arg) {
    // The parameter may be null, and so may its enumeration; either way choices is null and the
    // plain text of the value is used.
    const IQXParameter* parameter = arg.getParameter();
    const IQXEnum* choices = parameter && parameter->getType() == ptEnum ? parameter->getEnum() : nullptr;
    // The value holds the index of a choice, not its position in the list. A value of 2 shows the
    // name of the choice whose index is 2; if there is none, the loop ends and the text of the
    // value itself is returned.
    if (choices)
        for (const IQXEnumValue& choice : choices->getValues())
            if (choice.getIndex() == arg.getValue().asInt()) return toQString(choice.getName());
    return toQString(arg.getValue().asString());
}

// Takes the kind from what the parameter expects and the text from what the argument holds. An
// empty argument therefore still shows which sort of object belongs there.
TreeNode argumentNode(IQXArg& arg) {
    struct Look {
        ItemKind kind;
        int emptyText;
    };
    // Called on the spot, so that kind and empty text are chosen together. Without a parameter the
    // sub type counts as otNone and the default applies, where the text id 0 means that there is
    // no text for an empty argument.
    const auto look = [&]() -> Look {
        switch (arg.getParameter() ? arg.getParameter()->getSubType() : otNone) {
        case otJob:
            return {ikJobArg, txEmptyJobArg};
        case otResource:
            return {ikResourceArg, txEmptyResourceArg};
        case otResourcePool:
            return {ikPoolArg, txEmptyPoolArg};
        case otVariable:
            return {ikVariableArg, txEmptyVariableArg};
        case otQuantity:
            return {ikQuantityArg, txEmptyQuantityArg};
        default:
            return {ikWorkspace, 0};
        }
    }();
    TreeNode node{look.kind, &arg, {}};
    // A plain value has no object to look up, so it is finished here with the parameter's name, a
    // colon and the value.
    if (arg.getType() == artValue) {
        node.text = nameOf(arg.getParameter()) + QStringLiteral(": ") + argumentValue(arg);
        return node;
    }
    // A cast of null gives null, so object is null both for an empty argument and for one whose
    // object isn't a component. Both then show the empty text, or nothing if its id is 0.
    const auto* object = dynamic_cast<const IQXComponent*>(arg.getObject());
    if (const auto* variable = dynamic_cast<const IQXVariable*>(object))
        node.text = variableName(*variable);
    else
        node.text = object ? nameOf(object) : look.emptyText ? desktop::GetText(look.emptyText) : QString();
    // The main job replaces the kind chosen above, whatever the parameter expects, so this has to
    // come after the node is made.
    const auto* job = dynamic_cast<const IQXJob*>(object);
    if (job && job->isMainJob()) node.kind = ikMainJobArg;
    return node;
}

Nodes argumentsOf(IQXStatement& statement) {
    Nodes nodes;
    for (IQXArg& arg : statement.getArgs()) nodes.push_back(argumentNode(arg));
    return nodes;
}

// True only within a solution, for the usage of a pool that has at least one resource filled in.
// Without a solution a pool's usage is shown as the pool's.
bool isChosen(const IQXResourceUsage& usage, const IQXSolution* solution) {
    return solution && usage.getType() == rutPool && usage.getResources().getCount() > 0;
}

// A pool's usage in a solution stands once for each resource that was chosen.
void addUsage(Nodes& nodes, IQXResourceUsage& usage, const IQXSolution* solution) {
    // Several nodes can point to the same usage, so the last field keeps the resource that tells
    // them apart. It is null when the node stands for the usage as a whole.
    const auto add = [&](ItemKind shared, ItemKind exclusive, IQXObject* chosen) {
        nodes.push_back({usage.isExclusive() ? exclusive : shared, &usage, formatResourceUsage(usage, chosen, false),
                         false, chosen});
    };
    // A pool's usage with three chosen resources gives three nodes, one with none chosen gives a
    // single pool node, and a usage of any other type gives one ordinary node.
    if (isChosen(usage, solution))
        for (IQXResource& resource : usage.getResources()) add(ikUsage, ikExclusiveUsage, &resource);
    else if (usage.getType() == rutPool)
        add(ikPoolUsage, ikExclusivePoolUsage, nullptr);
    else
        add(ikUsage, ikExclusiveUsage, nullptr);
}

// What an object uses.
Nodes usagesOf(const TreePlace& place) {
    Nodes nodes;
    // The two tests are separate, not alternatives: a job is also an IQXStruct, so it lists its
    // resources and discretes first and then its quantities.
    if (auto* job = place.as<IQXJob>()) {
        IQXObjectContainer<IQXResourceUsage>* usages = getJobUsages(*job, place.solution);
        // When getJobUsages returns null, the job's own list is used instead. The discretes below
        // come from the job in either case, with or without a solution.
        for (IQXResourceUsage& usage : usages ? *usages : job->getResources()) addUsage(nodes, usage, place.solution);
        for (IQXDiscreteUsage& usage : job->getDiscretes())
            nodes.push_back({ikDiscreteUsage, &usage, formatDiscreteUsage(usage, false)});
    }
    if (auto* consumer = place.as<IQXStruct>())
        for (IQXQuantityUsage& usage : consumer->getQuantities())
            nodes.push_back({ikConsumption, &usage, formatQuantityUsage(usage, false)});
    return nodes;
}

// Who uses an object.
Nodes assignmentsOf(const TreePlace& place) {
    Nodes nodes;
    if (auto* resource = place.as<IQXResource>()) {
        // Unlike in usagesOf there is no other list to fall back on: null means no rows for the
        // resource.
        if (auto* usages = getResourceUsages(*resource, place.solution))
            for (IQXResourceUsage& usage : *usages) {
                // There is one row for each usage, and the chosen resource is the one being
                // expanded, so no loop over the usage's resources is needed as in addUsage.
                IQXObject* chosen = isChosen(usage, place.solution) ? resource : nullptr;
                nodes.push_back({usage.isExclusive() ? ikExclusiveAssignment : ikAssignment, &usage,
                                 formatResourceUsage(usage, chosen, true), false, chosen});
            }
    } else if (auto* quantity = place.as<IQXQuantity>()) {
        // The kind of each row comes from forEachQuantityUsage, not from a test made here.
        forEachQuantityUsage(*quantity, *place.session.getProject(), [&](IQXQuantityUsage& usage, ItemKind image) {
            nodes.push_back({image, &usage, formatQuantityUsage(usage, true)});
        });
    } else if (auto* discrete = place.as<IQXDiscrete>()) {
        // A usage without a job has no user to name and is skipped. The others always get the
        // exclusive kind.
        for (IQXDiscreteUsage& usage : discrete->getDiscreteUsages())
            if (usage.getJob()) nodes.push_back({ikExclusiveAssignment, &usage, formatDiscreteUsage(usage, true)});
    }
    return nodes;
}

Nodes projectFolders(QXUISession& session) {
    IQXProject& project = *session.getProject();
    // The solutions folder must stay last, because the code after the list adds to the text of
    // nodes.back(). Classes is always expandable, since classFolders returns five folders even for
    // a project without classes.
    Nodes nodes = {
        folder(ikJobs, txJobs, project.getJobs().getCount()),
        folder(ikResources, txResources, project.getResources().getCount()),
        folder(ikDiscretes, txDiscretes, project.getDiscretes().getCount()),
        folder(ikQuantities, txQuantities, project.getQuantities().getCount()),
        folder(ikPools, txResourcePools, project.getResourcePools().getCount()),
        folder(ikConstraints, txConstraints, project.getStatements().getCount()),
        folder(ikProfiles, txProfiles, project.getProfiles().getCount()),
        folder(ikVariables, txVariables, project.getVariables().getCount()),
        folder(ikClasses, txClasses, true),
        folder(ikSolutions, txSolutions, !session.getSolutions().empty()),
    };
    // While a search runs and has found nothing, the folder shows the calculating text, even if
    // there is a progress text. Otherwise a progress text of 3 adds (3) after the name, and an
    // empty one adds nothing.
    const QString progress = session.getProgressText();
    if (session.isSearching() && session.getSolutions().empty())
        nodes.back().text += QStringLiteral(" (%1)").arg(desktop::GetText(txCalculating));
    else if (!progress.isEmpty())
        nodes.back().text += QStringLiteral(" (%1)").arg(progress);
    return nodes;
}

Nodes classFolders(IQXProject& project) {
    return {
        folder(ikJobClasses, txJobClasses, project.getJobClasses().getCount()),
        folder(ikResourceClasses, txResourceClasses, project.getResourceClasses().getCount()),
        folder(ikDiscreteClasses, txDiscreteClasses, project.getDiscreteClasses().getCount()),
        folder(ikQuantityClasses, txQuantityClasses, project.getQuantityClasses().getCount()),
        folder(ikConstraintClasses, txConstraintClasses, project.getConstraintClasses().getCount()),
    };
}

Nodes solutionFolders(const IQXProject& project) {
    // Jobs can always be expanded because jobsOfSolution puts the main job there even if the
    // project has no others. The other flags count the project's own lists, which are the ones
    // shown below a solution.
    return {
        folder(ikSolutionJobs, txJobs, true),
        folder(ikSolutionResources, txResources, project.getResources().getCount()),
        folder(ikSolutionDiscretes, txDiscretes, project.getDiscretes().getCount()),
        folder(ikSolutionQuantities, txQuantities, project.getQuantities().getCount()),
        folder(ikSolutionVariables, txVariables, project.getVariables().getCount()),
    };
}

// Below jobs, resources, discretes and quantities; in a solution only what it tells about them.
Nodes structFolders(const TreePlace& place) {
    // The solution of the place decides here, not its kind. A resource gets usages, assignments
    // and inner constraints in the project, but only the first two in a solution; a quantity in a
    // solution gets assignments alone.
    const bool inProject = !place.solution;
    const auto* job = place.as<IQXJob>();
    Nodes nodes;
    if (job && inProject) nodes.push_back(folder(ikNestedJobs, txNestedJobs, job->getJobs().getCount()));
    // The whole list is built just to see whether it is empty. That keeps the flag in step with
    // the same solution and the same rules that childrenOf applies when the folder is opened.
    if (!place.as<IQXQuantity>()) nodes.push_back(folder(ikUsages, txResourcesUsage, !usagesOf(place).empty()));
    if (!job) nodes.push_back(folder(ikAssignments, txAssignments, !assignmentsOf(place).empty()));
    if (inProject)
        nodes.push_back(
            folder(ikInnerConstraints, txInnerConstraints, place.as<IQXStruct>()->getStatements().getCount()));
    return nodes;
}

Nodes classParts(const IQXClass& item) {
    return {folder(ikSlots, txSlots, item.getSlots().getCount()),
            folder(ikInnerConstraints, txInnerConstraints, item.getStatements().getCount())};
}

// Lists have no parameters to speak of, and those of a predefined text are its own business.
bool showsParts(const IQXStatementClass& item) {
    return item.getType() == stFixed || (item.getType() == stFreeHand && !item.isPredefined());
}

Nodes statementClassParts(const IQXStatementClass& item) {
    // The same test sets the flag of the class node in childrenOf, so a class that returns nothing
    // here isn't shown as expandable.
    if (!showsParts(item)) return {};
    Nodes nodes = {folder(ikParameters, txParameters, item.getParameters().getCount())};
    // A predefined class of type stFixed shows its parameters but no model, while one that isn't
    // predefined shows both.
    if (!item.isPredefined()) nodes.push_back(folder(ikInnerConstraints, txModel, item.getStatements().getCount()));
    return nodes;
}

Nodes profilesOf(IQXProject& project) {
    Nodes nodes = nodesFor(ikProfile, project.getProfiles(),
                           [](const IQXProfile& profile) { return profile.getStatements().getCount() > 0; });
    // The active profile differs only in kind; childrenOf expands both kinds alike. If no profile
    // is active, the comparison with null matches no node.
    for (TreeNode& node : nodes)
        if (node.object == project.getActiveProfile()) node.kind = ikActiveProfile;
    return nodes;
}

Nodes solutionsOf(const QXUISession& session) {
    Nodes nodes;
    // Always expandable, because solutionFolders returns its five folders for any solution.
    for (IQXSolution* solution : session.getSolutions())
        nodes.push_back({ikSolution, solution, nameOf(solution), true});
    return nodes;
}

Nodes jobsOfSolution(IQXProject& project) {
    // The main job is added by hand at the front, with a kind of its own. The project's jobs
    // follow in their usual order.
    Nodes nodes = branches(ikSolutionJob, project.getJobs());
    nodes.insert(nodes.begin(), {ikSolutionMainJob, &project.getMainJob(), nameOf(&project.getMainJob()), true});
    return nodes;
}

Nodes variablesOf(QXUISession& session, ItemKind kind, const IQXSolution* solution) {
    Nodes nodes = leaves(kind, session.getProject()->getVariables());
    // Adds the value in brackets after the name. A null solution asks for the value in the
    // project. The name stays outside the pattern, so a percent sign in it isn't taken for a
    // placeholder. The cast throws if the object is no variable, which can't happen with nodes
    // made from getVariables.
    for (TreeNode& node : nodes)
        node.text += QStringLiteral(" (%1)").arg(
            session.getTime().getValueText(dynamic_cast<const IQXVariable&>(*node.object), solution));
    return nodes;
}

} // namespace

// The kind and the object of the place must fit together, since most cases use the result of
// place.as without testing it for null.
std::vector<TreeNode> childrenOf(const TreePlace& place) {
    // Read before the kind is looked at, so the session needs a project even for kinds that don't
    // use it, such as ikSlots.
    IQXProject& project = *place.session.getProject();
    switch (place.kind) {
    case ikProject:
        return projectFolders(place.session);
    case ikJobs:
        return branches(ikJob, project.getJobs());
    case ikResources:
        return branches(ikResource, project.getResources());
    case ikDiscretes:
        return branches(ikDiscrete, project.getDiscretes());
    case ikQuantities:
        return branches(ikQuantity, project.getQuantities());
    case ikPools:
        return nodesFor(ikPool, project.getResourcePools(),
                        [](const IQXResourcePool& pool) { return pool.getResources().getCount() > 0; });
    case ikConstraints:
        return statementsOf(ikConstraint, project);
    case ikProfiles:
        return profilesOf(project);
    case ikVariables:
        return variablesOf(place.session, ikVariable, nullptr);
    case ikSolutions:
        return solutionsOf(place.session);

    case ikJob:
    case ikResource:
    case ikQuantity:
    case ikDiscrete:
    // The solution kinds share structFolders with the project kinds, so their places must have the
    // solution set; without it they would get the folders of the project.
    case ikSolutionJob:
    case ikSolutionMainJob:
    case ikSolutionResource:
    case ikSolutionQuantity:
    case ikSolutionDiscrete:
        return structFolders(place);
    case ikNestedJobs:
        return branches(ikJob, place.as<IQXJob>()->getJobs());
    case ikUsages:
        return usagesOf(place);
    case ikAssignments:
        return assignmentsOf(place);
    // This folder appears below jobs and other structs, classes and statement classes, so the
    // object is taken as the IQXCompound they have in common.
    case ikInnerConstraints:
        return statementsOf(ikConstraint, *place.as<IQXCompound>());
    case ikPool:
        return leaves(ikPoolMember, place.as<IQXResourcePool>()->getResources());
    case ikConstraint:
    case ikGoal:
        return argumentsOf(*place.as<IQXStatement>());
    case ikProfile:
    case ikActiveProfile:
        return statementsOf(ikGoal, *place.as<IQXCompound>());

    case ikClasses:
        return classFolders(project);
    case ikJobClasses:
        return branches(ikJobClass, project.getJobClasses());
    case ikResourceClasses:
        return branches(ikResourceClass, project.getResourceClasses());
    case ikDiscreteClasses:
        return branches(ikDiscreteClass, project.getDiscreteClasses());
    case ikQuantityClasses:
        return branches(ikQuantityClass, project.getQuantityClasses());
    case ikConstraintClasses:
        // showsParts decides here whether a class can be expanded and in statementClassParts what
        // it contains, so the two can't disagree.
        return nodesFor(ikConstraintClass, project.getConstraintClasses(), showsParts);
    case ikJobClass:
    case ikResourceClass:
    case ikQuantityClass:
    case ikDiscreteClass:
        return classParts(*place.as<IQXClass>());
    // Slots have the same kind as the project's variables but go through leaves, so no value is
    // added to their names.
    case ikSlots:
        return leaves(ikVariable, place.as<IQXClass>()->getSlots());
    case ikConstraintClass:
        return statementClassParts(*place.as<IQXStatementClass>());
    case ikParameters:
        return leaves(ikParameter, place.as<IQXStatementClass>()->getParameters());

    case ikSolution:
        return solutionFolders(project);
    case ikSolutionJobs:
        return jobsOfSolution(project);
    case ikSolutionResources:
        return branches(ikSolutionResource, project.getResources());
    case ikSolutionDiscretes:
        return branches(ikSolutionDiscrete, project.getDiscretes());
    case ikSolutionQuantities:
        return branches(ikSolutionQuantity, project.getQuantities());
    case ikSolutionVariables:
        return variablesOf(place.session, ikSolutionVariable, place.solution);
    // Nodes made by leaves, usages and arguments end up here and have nothing below them.
    default:
        return {};
    }
}
