#include "scheduler/ui/app/subtree.h"

#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"

namespace {

using Nodes = std::vector<TreeNode>;

void addFolder(Nodes& nodes, ItemKind kind, int text, bool hasChildren) {
    nodes.push_back({kind, nullptr, nullptr, desktop::GetText(text), true, hasChildren});
}

template <class T>
void addObjects(Nodes& nodes, ItemKind kind, T& objects, bool haveChildren) {
    nodes.reserve(nodes.size() + std::size_t(objects.getCount()));
    for (auto& object : objects) nodes.push_back({kind, &object, nullptr, nameOf(&object), false, haveChildren});
}

void addStatements(Nodes& nodes, ItemKind kind, IQXCompound& compound) {
    for (IQXStatement& statement : compound.getStatements())
        nodes.push_back(
            {kind, &statement, nullptr, nameOf(&statement.getBaseClass()), false, statement.getArgs().getCount() > 0});
}

QString argumentValue(const IQXArg& arg) {
    const IQXParameter* parameter = arg.getParameter();
    const IQXEnum* choices = parameter && parameter->getType() == ptEnum ? parameter->getEnum() : nullptr;
    if (choices)
        for (const IQXEnumValue& choice : choices->getValues())
            if (choice.getIndex() == arg.getValue().asInt()) return toQString(choice.getName());
    return toQString(arg.getValue().asString());
}

TreeNode argumentNode(IQXArg& arg) {
    struct Look {
        ItemKind kind;
        int emptyText;
    };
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
    TreeNode node{look.kind, &arg, nullptr, {}, false, false};
    if (arg.getType() == artValue) {
        node.text = nameOf(arg.getParameter()) + QStringLiteral(": ") + argumentValue(arg);
        return node;
    }
    const auto* object = dynamic_cast<const IQXComponent*>(arg.getObject());
    if (const auto* variable = dynamic_cast<const IQXVariable*>(object))
        node.text = variableName(*variable);
    else
        node.text = object ? nameOf(object) : look.emptyText ? desktop::GetText(look.emptyText) : QString();
    const auto* job = dynamic_cast<const IQXJob*>(object);
    if (job && job->isMainJob()) node.kind = ikMainJobArg;
    return node;
}

// A pool's usage in a solution stands once for each resource that was chosen.
void addResourceUsage(Nodes& nodes, IQXResourceUsage& usage, const TreePlace& place) {
    const bool jobSide = place.node.kind != ikAssignments;
    const bool exclusive = usage.isExclusive();
    const auto add = [&](ItemKind kind, IQXObject* chosen) {
        nodes.push_back({kind, &usage, chosen, formatResourceUsage(usage, chosen, !jobSide), false, false});
    };
    const bool isChosen = place.solution && usage.getType() == rutPool && usage.getResources().getCount() > 0;
    if (!jobSide) {
        add(exclusive ? ikExclusiveAssignment : ikAssignment, isChosen ? place.owner : nullptr);
    } else if (isChosen) {
        for (IQXResource& resource : usage.getResources()) add(exclusive ? ikExclusiveUsage : ikUsage, &resource);
    } else if (usage.getType() == rutPool) {
        add(exclusive ? ikExclusivePoolUsage : ikPoolUsage, nullptr);
    } else {
        add(exclusive ? ikExclusiveUsage : ikUsage, nullptr);
    }
}

void addResourceUsages(Nodes& nodes, IQXObjectContainer<IQXResourceUsage>* usages, const TreePlace& place) {
    if (!usages) return;
    for (IQXResourceUsage& usage : *usages) addResourceUsage(nodes, usage, place);
}

void addConsumptions(Nodes& nodes, IQXStruct& consumer) {
    for (IQXQuantityUsage& usage : consumer.getQuantities())
        nodes.push_back({ikConsumption, &usage, nullptr, formatQuantityUsage(usage, false), false, false});
}

// What an object uses.
Nodes usagesOf(const TreePlace& place) {
    Nodes nodes;
    if (auto* job = dynamic_cast<IQXJob*>(place.owner)) {
        IQXObjectContainer<IQXResourceUsage>* usages = getJobUsages(*job, place.solution);
        addResourceUsages(nodes, usages ? usages : &job->getResources(), place);
        for (IQXDiscreteUsage& usage : job->getDiscretes())
            nodes.push_back({ikDiscreteUsage, &usage, nullptr, formatDiscreteUsage(usage, false), false, false});
    }
    if (auto* consumer = dynamic_cast<IQXStruct*>(place.owner)) addConsumptions(nodes, *consumer);
    return nodes;
}

// Who uses an object.
Nodes assignmentsOf(const TreePlace& place) {
    Nodes nodes;
    if (auto* resource = dynamic_cast<IQXResource*>(place.owner)) {
        addResourceUsages(nodes, getResourceUsages(*resource, place.solution), place);
    } else if (auto* quantity = dynamic_cast<IQXQuantity*>(place.owner)) {
        forEachQuantityUsage(*quantity, *place.session.getProject(), [&](IQXQuantityUsage& usage, ItemKind image) {
            nodes.push_back({image, &usage, nullptr, formatQuantityUsage(usage, true), false, false});
        });
    } else if (auto* discrete = dynamic_cast<IQXDiscrete*>(place.owner)) {
        for (IQXDiscreteUsage& usage : discrete->getDiscreteUsages())
            if (usage.getJob())
                nodes.push_back(
                    {ikExclusiveAssignment, &usage, nullptr, formatDiscreteUsage(usage, true), false, false});
    }
    return nodes;
}

Nodes projectFolders(QXUISession& session) {
    IQXProject& project = *session.getProject();
    Nodes nodes;
    addFolder(nodes, ikJobs, txJobs, project.getJobs().getCount());
    addFolder(nodes, ikResources, txResources, project.getResources().getCount());
    addFolder(nodes, ikDiscretes, txDiscretes, project.getDiscretes().getCount());
    addFolder(nodes, ikQuantities, txQuantities, project.getQuantities().getCount());
    addFolder(nodes, ikPools, txResourcePools, project.getResourcePools().getCount());
    addFolder(nodes, ikConstraints, txConstraints, project.getStatements().getCount());
    addFolder(nodes, ikProfiles, txProfiles, project.getProfiles().getCount());
    addFolder(nodes, ikVariables, txVariables, project.getVariables().getCount());
    addFolder(nodes, ikClasses, txClasses, true);
    addFolder(nodes, ikSolutions, txSolutions, !session.getSolutions().empty());
    const QString progress = session.getProgressText();
    if (session.isSearching() && session.getSolutions().empty())
        nodes.back().text += QStringLiteral(" (%1)").arg(desktop::GetText(txCalculating));
    else if (!progress.isEmpty())
        nodes.back().text += QStringLiteral(" (%1)").arg(progress);
    return nodes;
}

Nodes classFolders(IQXProject& project) {
    Nodes nodes;
    addFolder(nodes, ikJobClasses, txJobClasses, project.getJobClasses().getCount());
    addFolder(nodes, ikResourceClasses, txResourceClasses, project.getResourceClasses().getCount());
    addFolder(nodes, ikDiscreteClasses, txDiscreteClasses, project.getDiscreteClasses().getCount());
    addFolder(nodes, ikQuantityClasses, txQuantityClasses, project.getQuantityClasses().getCount());
    addFolder(nodes, ikConstraintClasses, txConstraintClasses, project.getConstraintClasses().getCount());
    return nodes;
}

Nodes structFolders(const TreePlace& place) {
    const bool inProject = !place.solution;
    auto& item = dynamic_cast<IQXStruct&>(*place.owner);
    auto* job = dynamic_cast<IQXJob*>(place.owner);
    Nodes nodes;
    if (job && inProject) addFolder(nodes, ikNestedJobs, txNestedJobs, job->getJobs().getCount());
    if (!dynamic_cast<IQXQuantity*>(place.owner)) addFolder(nodes, ikUsages, txResourcesUsage, true);
    if (!job) addFolder(nodes, ikAssignments, txAssignments, true);
    if (inProject) addFolder(nodes, ikInnerConstraints, txInnerConstraints, item.getStatements().getCount());
    for (TreeNode& folder : nodes) {
        if (folder.kind != ikUsages && folder.kind != ikAssignments) continue;
        const TreePlace below{place.session, folder, place.owner, place.solution};
        folder.hasChildren = !(folder.kind == ikUsages ? usagesOf(below) : assignmentsOf(below)).empty();
    }
    return nodes;
}

Nodes solutionFolders(const IQXProject& project) {
    Nodes nodes;
    addFolder(nodes, ikSolutionJobs, txJobs, true);
    addFolder(nodes, ikSolutionResources, txResources, project.getResources().getCount());
    addFolder(nodes, ikSolutionDiscretes, txDiscretes, project.getDiscretes().getCount());
    addFolder(nodes, ikSolutionQuantities, txQuantities, project.getQuantities().getCount());
    addFolder(nodes, ikSolutionVariables, txVariables, project.getVariables().getCount());
    return nodes;
}

Nodes variablesOf(QXUISession& session, ItemKind kind, const IQXSolution* solution) {
    Nodes nodes;
    for (IQXVariable& variable : session.getProject()->getVariables())
        nodes.push_back(
            {kind, &variable, nullptr,
             QStringLiteral("%1 (%2)").arg(nameOf(&variable), session.getTime().getValueText(variable, solution)),
             false, false});
    return nodes;
}

} // namespace

// Lists have no parameters to speak of, and those of a predefined text are its own business.
static bool showsParts(const IQXStatementClass& item) {
    return item.getType() == stFixed || (item.getType() == stFreeHand && !item.isPredefined());
}

std::vector<TreeNode> childrenOf(const TreePlace& place) {
    IQXProject& project = *place.session.getProject();
    Nodes nodes;
    switch (place.node.kind) {
    case ikProject:
        return projectFolders(place.session);
    case ikClasses:
        return classFolders(project);
    case ikJobs:
        addObjects(nodes, ikJob, project.getJobs(), true);
        break;
    case ikResources:
        addObjects(nodes, ikResource, project.getResources(), true);
        break;
    case ikDiscretes:
        addObjects(nodes, ikDiscrete, project.getDiscretes(), true);
        break;
    case ikQuantities:
        addObjects(nodes, ikQuantity, project.getQuantities(), true);
        break;
    case ikPools:
        addObjects(nodes, ikPool, project.getResourcePools(), true);
        for (TreeNode& node : nodes)
            node.hasChildren = dynamic_cast<IQXResourcePool&>(*node.object).getResources().getCount() > 0;
        break;
    case ikConstraints:
        addStatements(nodes, ikConstraint, project);
        break;
    case ikProfiles:
        for (IQXProfile& profile : project.getProfiles())
            nodes.push_back({&profile == project.getActiveProfile() ? ikActiveProfile : ikProfile, &profile, nullptr,
                             nameOf(&profile), false, profile.getStatements().getCount() > 0});
        break;
    case ikVariables:
        return variablesOf(place.session, ikVariable, nullptr);
    case ikJobClasses:
        addObjects(nodes, ikJobClass, project.getJobClasses(), true);
        break;
    case ikResourceClasses:
        addObjects(nodes, ikResourceClass, project.getResourceClasses(), true);
        break;
    case ikDiscreteClasses:
        addObjects(nodes, ikDiscreteClass, project.getDiscreteClasses(), true);
        break;
    case ikQuantityClasses:
        addObjects(nodes, ikQuantityClass, project.getQuantityClasses(), true);
        break;
    case ikConstraintClasses:
        addObjects(nodes, ikConstraintClass, project.getConstraintClasses(), true);
        for (TreeNode& node : nodes) node.hasChildren = showsParts(dynamic_cast<IQXStatementClass&>(*node.object));
        break;
    case ikSolutions:
        for (IQXSolution* solution : place.session.getSolutions())
            nodes.push_back({ikSolution, solution, nullptr, nameOf(solution), false, true});
        break;

    case ikJob:
    case ikResource:
    case ikQuantity:
    case ikDiscrete:
    case ikSolutionJob:
    case ikSolutionMainJob:
    case ikSolutionResource:
    case ikSolutionQuantity:
    case ikSolutionDiscrete:
        return structFolders(place);
    case ikNestedJobs:
        addObjects(nodes, ikJob, dynamic_cast<IQXJob&>(*place.owner).getJobs(), true);
        break;
    case ikUsages:
        return usagesOf(place);
    case ikAssignments:
        return assignmentsOf(place);
    case ikInnerConstraints:
        addStatements(nodes, ikConstraint, dynamic_cast<IQXCompound&>(*place.owner));
        break;
    case ikProfile:
    case ikActiveProfile:
        addStatements(nodes, ikGoal, dynamic_cast<IQXCompound&>(*place.owner));
        break;
    case ikPool:
        addObjects(nodes, ikPoolMember, dynamic_cast<IQXResourcePool&>(*place.owner).getResources(), false);
        break;
    case ikConstraint:
    case ikGoal:
        for (IQXArg& arg : dynamic_cast<IQXStatement&>(*place.owner).getArgs()) nodes.push_back(argumentNode(arg));
        break;

    case ikJobClass:
    case ikResourceClass:
    case ikQuantityClass:
    case ikDiscreteClass: {
        auto& item = dynamic_cast<IQXClass&>(*place.owner);
        addFolder(nodes, ikSlots, txSlots, item.getSlots().getCount());
        addFolder(nodes, ikInnerConstraints, txInnerConstraints, item.getStatements().getCount());
        break;
    }
    case ikSlots:
        addObjects(nodes, ikVariable, dynamic_cast<IQXClass&>(*place.owner).getSlots(), false);
        break;
    case ikConstraintClass: {
        auto& item = dynamic_cast<IQXStatementClass&>(*place.owner);
        if (!showsParts(item)) break;
        addFolder(nodes, ikParameters, txParameters, item.getParameters().getCount());
        if (!item.isPredefined()) addFolder(nodes, ikInnerConstraints, txModel, item.getStatements().getCount());
        break;
    }
    case ikParameters:
        addObjects(nodes, ikParameter, dynamic_cast<IQXStatementClass&>(*place.owner).getParameters(), false);
        break;

    case ikSolution:
        return solutionFolders(project);
    case ikSolutionJobs:
        nodes.push_back(
            {ikSolutionMainJob, &project.getMainJob(), nullptr, nameOf(&project.getMainJob()), false, true});
        addObjects(nodes, ikSolutionJob, project.getJobs(), true);
        break;
    case ikSolutionResources:
        addObjects(nodes, ikSolutionResource, project.getResources(), true);
        break;
    case ikSolutionDiscretes:
        addObjects(nodes, ikSolutionDiscrete, project.getDiscretes(), true);
        break;
    case ikSolutionQuantities:
        addObjects(nodes, ikSolutionQuantity, project.getQuantities(), true);
        break;
    case ikSolutionVariables:
        return variablesOf(place.session, ikSolutionVariable, place.solution);
    default:
        break;
    }
    return nodes;
}
