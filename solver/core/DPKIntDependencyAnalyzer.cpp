/*
 * Splits a cluster with dependent curves into components that can be solved one after the other,
 * and hands them to a DPKSBDependency block. What constraints and unknown variables connect
 * becomes one component; the dependencies then give the order. The components have to be arranged
 * in that order, because groups_ grows with each of them and tells the next which earlier ones
 * hang together. The frame belongs to no component and is added where it is touched or where
 * curves hang on it. Filling the clusters comes after all arranging, as it needs the complete
 * hangs_.
 */
#include "solver/core/DPKIntDependencyAnalyzer.h"

#include "solver/core/DPKGeometryModel.h"
#include "solver/core/DPKIntModel.h"

#include <algorithm>
#include <map>
#include <utility>

int DPKIntDependencyAnalyzer::Run() {
    if (input_->Dependencies().empty()) return DPKFailed;
    findComponents();
    // No cluster is created before both checks pass, so result_ stays null for a rejected input.
    if (!findSources() || !findOrder()) return DPKRejected;

    result_ = input_->Tree()->NewCluster(DPKClusterDependencies);
    findFrameTies();
    std::vector<DPKSBDependency::Component> solved;
    // An index into solved is thus the same as placeInOrder_, by which the components refer to
    // each other.
    for (const int component : order_) solved.push_back(arrange(component));
    fillClusters();
    for (const auto& component : solved) result_->AddMember(component.cluster);
    result_->SetBlock(std::make_unique<DPKSBDependency>(std::move(solved)));
    return DPKDone;
}

// --- components -----------------------------------------------------------------------------------------------------

int DPKIntDependencyAnalyzer::numberOf(const DPKIntObject* object) {
    // One lookup serves both cases: a new object gets a set of its own in place of the 0.
    const auto [found, isNew] = numbers_.try_emplace(object, 0);
    if (isNew) found->second = joined_.Add();
    return found->second;
}

// Joins first and numbers afterwards, as a set is final only when all constraints have been seen.
// Components are numbered by first appearance: if the first and third of three objects are joined,
// they become component 0 and the second becomes component 1.
void DPKIntDependencyAnalyzer::findComponents() {
    const DPKCluster* frame = this->frame();
    for (const DPKIntGeoObject* object : input_->GeoObjects()) numberOf(object);
    for (const DPKCluster* part : input_->Subclusters())
        if (part != frame) numberOf(part);
    for (const DPKIntConstraint* constraint : input_->GeoConstraints()) {
        DPKIntGeoObject* ends[] = {constraint->GeoObject(0), constraint->GeoObject(1)};
        join(*constraint, ends);
    }
    for (const DPKIntEngConstraint* equation : input_->EngConstraints()) join(*equation, {});

    const auto number = [this](const DPKIntObject* object) {
        const int set = joined_.Find(numbers_.at(object));
        if (componentOfSet_.try_emplace(set, static_cast<int>(components_.size())).second) components_.emplace_back();
    };
    for (const DPKIntGeoObject* object : input_->GeoObjects()) number(object);
    for (const DPKCluster* part : input_->Subclusters())
        if (part != frame) number(part);
    // Only variables that join has met as unknown have a number; the others belong to no
    // component.
    for (const DPKIntVariable* variable : input_->Variables())
        if (numbers_.contains(variable)) number(variable);
}

// Known variables connect nothing, so two circles that share a given radius stay apart. The frame
// is left out as well, or everything tied to it would become one component. An end inside a rigid
// part counts as that part.
void DPKIntDependencyAnalyzer::join(const DPKIntGenericConstraint& constraint, std::span<DPKIntGeoObject* const> ends) {
    int first = -1;
    const auto add = [&](const DPKIntObject* object) {
        const int number = numberOf(object);
        if (first < 0) first = number;
        joined_.Join(number, first);
    };
    for (const DPKIntGeoObject* end : ends)
        if (const DPKIntGeoObject* member = input_->MemberHolding(end); member && member != frame()) add(member);
    for (int i = 0; i < constraint.VariableCount(); ++i)
        if (!constraint.Variable(i)->DefaultActive()) add(constraint.Variable(i));
}

// Answers -1 for what has no number, such as the frame or a known variable.
int DPKIntDependencyAnalyzer::componentOf(const DPKIntObject* object) const {
    const auto found = numbers_.find(object);
    return found == numbers_.end() ? -1 : componentOfSet_.at(joined_.Find(found->second));
}

// --- dependencies ---------------------------------------------------------------------------------------------------

// False for a curve that isn't in the model, or depends on its own component. Only a rigid set may hold some of its
// points and something that touches it: these are solved in turns.
bool DPKIntDependencyAnalyzer::findSources() {
    for (DPKIntDependency* dependency : input_->Dependencies()) {
        const DPKIntGeoObject* source = input_->MemberHolding(dependency->Source());
        const DPKIntGeoObject* dependent = input_->MemberHolding(dependency->Dependent());
        if (!source || !dependent) return false;
        const int from = componentOf(source), to = componentOf(dependent);
        // The source equals its member when no part holds it; only then is a dependency within one
        // component refused. A negative number is a curve in the frame.
        if (to < 0 || (from == to && source == dependency->Source())) return false;
        components_[to].dependencies.push_back(dependency);
        // Stays parallel to dependencies, entry by entry; -1 stands for the frame.
        components_[to].sources.push_back(from);
        // A component must not await itself, or findOrder would never release it. Two curves may
        // enter the same successor twice: it is then counted twice and released twice.
        if (from >= 0 && from != to) components_[from].successors.push_back(to);
    }
    return true;
}

// What depends on nothing comes first, then what depends only on that, and so on: a curve can be drawn as soon as the
// first others are solved. False when some components wait for each other.
bool DPKIntDependencyAnalyzer::findOrder() {
    // Works in rounds: if 0 and 1 both lead to 2, and 2 to 3, then 2 awaits two, and the rounds
    // are {0, 1}, {2}, {3}. Components in a cycle never get down to 0, so order_ comes out too
    // short.
    std::vector<int> awaited(components_.size()), ready;
    for (const Component& component : components_)
        for (const int successor : component.successors) ++awaited[successor];
    for (int i = 0; i < std::ssize(components_); ++i)
        if (awaited[i] == 0) ready.push_back(i);
    while (!ready.empty()) {
        std::ranges::sort(ready);
        order_.insert(order_.end(), ready.begin(), ready.end());
        // Empties ready before the loop, which fills it with the next round.
        for (const int component : std::exchange(ready, {}))
            for (const int successor : components_[component].successors)
                if (--awaited[successor] == 0) ready.push_back(successor);
    }
    return order_.size() == components_.size();
}

// --- clusters -------------------------------------------------------------------------------------------------------

void DPKIntDependencyAnalyzer::findFrameTies() {
    const DPKCluster* frame = this->frame();
    for (const DPKIntConstraint* constraint : input_->GeoConstraints()) {
        const DPKIntGeoObject* first = input_->MemberHolding(constraint->GeoObject(0));
        const DPKIntGeoObject* second = input_->MemberHolding(constraint->GeoObject(1));
        // Only a constraint with exactly one end in the frame ties a component to it.
        if ((first == frame) == (second == frame)) continue;
        components_[componentOf(first == frame ? second : first)].touchesFrame = true;
    }
    // It has to be somewhere.
    const auto touchesFrame = [](const Component& component) { return component.touchesFrame; };
    // There is a first one, since findSources found a component for each curve and Run doesn't go
    // on without curves.
    if (std::none_of(components_.begin(), components_.end(), touchesFrame))
        components_[order_.front()].touchesFrame = true;

    // The frame takes the number behind the last component, hence one group more. placeInOrder_ is
    // the inverse of order_: {2, 0, 1} gives {1, 2, 0}.
    frameNumber_ = static_cast<int>(components_.size());
    groups_ = DPKGroups(frameNumber_ + 1);
    placeInOrder_.resize(components_.size());
    for (int i = 0; i < frameNumber_; ++i) placeInOrder_[order_[i]] = i;
}

// Has to be called in solving order: it reads the groups that the earlier components left and then
// adds its own. If component 2 touches the frame and has a curve hanging on 0, both are in the
// frame's group afterwards, and a later curve that depends on 0 hangs on the frame.
DPKSBDependency::Component DPKIntDependencyAnalyzer::arrange(int number) {
    Component& component = components_[number];
    component.cluster = input_->Tree()->NewCluster();
    DPKSBDependency::Component result{component.cluster, component.dependencies, {}, {}};
    for (const int source : component.sources) result.sources.push_back(source < 0 ? -1 : placeInOrder_[source]);

    const std::map<int, DPKCluster*> bodies = hangCurves(number);
    // Looked up after hangCurves, whose joins may change the root.
    const int frameGroup = groups_.Find(frameNumber_);
    for (const auto& [group, body] : bodies) {
        DPKSBDependency::Hanging hanging{body, {}};
        // A body on the frame holds the frame itself and keeps an empty group. Any other lists the
        // earlier components it hangs on, by their place in the order.
        if (group == frameGroup)
            body->AddMember(frame());
        else
            for (int i = 0; i < placeInOrder_[number]; ++i)
                if (groups_.Find(order_[i]) == group) hanging.group.push_back(i);
        result.hanging.push_back(std::move(hanging));
    }
    // Skipped when a body already holds the frame, so that it doesn't come into the cluster twice.
    if (component.touchesFrame && !bodies.contains(frameGroup)) component.cluster->AddMember(frame());
    // Joined only after the loop: the keys of bodies and frameGroup are roots, which a join may
    // make stale.
    if (component.touchesFrame) groups_.Join(number, frameNumber_);
    for (const auto& [group, body] : bodies) groups_.Join(group, number);
    return result;
}

// One body for all curves whose sources are one group. A curve that hangs on several makes them one. One that hangs on
// its own component stays in place while that is solved.
std::map<int, DPKCluster*> DPKIntDependencyAnalyzer::hangCurves(int number) {
    Component& component = components_[number];
    const auto sourceOf = [&](std::size_t i) {
        const int source = component.sources[i];
        return source < 0 || source == number ? frameNumber_ : source;
    };
    std::unordered_map<const DPKGeometryModel*, int> firstSource;
    // A round of its own, since the groups must be final before their roots serve as keys below.
    for (std::size_t i = 0; i < component.dependencies.size(); ++i) {
        const auto [first, isNew] = firstSource.try_emplace(component.dependencies[i]->DependentObject(), sourceOf(i));
        if (!isNew) groups_.Join(sourceOf(i), first->second);
    }
    std::map<int, DPKCluster*> bodies;
    for (std::size_t i = 0; i < component.dependencies.size(); ++i) {
        DPKCluster*& body = bodies[groups_.Find(sourceOf(i))];
        if (!body) {
            body = input_->Tree()->NewCluster(DPKClusterRigidSet);
            component.cluster->AddMember(body);
        }
        const DPKGeometryModel& curve = *component.dependencies[i]->DependentObject();
        // Asks for the points that stand for merged ones, as these are the members. A point shared
        // with a curve entered before stays in that one's body.
        for (int part = 0; part < curve.GetIntObjectCount(); ++part)
            hangs_.try_emplace(curve.GetIntObject(part, true), body);
    }
    return bodies;
}

void DPKIntDependencyAnalyzer::fillClusters() {
    DPKCluster* frame = this->frame();
    // A part of a hanging curve goes into its body instead of directly into the component's
    // cluster.
    const auto place = [this](DPKIntGeoObject* object) {
        const auto hanging = hangs_.find(object);
        (hanging != hangs_.end() ? hanging->second : components_[componentOf(object)].cluster)->AddMember(object);
    };
    for (DPKIntGeoObject* object : input_->GeoObjects()) place(object);
    for (DPKCluster* part : input_->Subclusters())
        if (part != frame) place(part);

    // The first end with a component decides: {-1, 2} gives 2, as -1 is an end in the frame.
    // Without such an end, the first unknown variable decides.
    const auto componentOfConstraint = [this](const DPKIntGenericConstraint& constraint,
                                              std::initializer_list<int> ends) {
        for (const int end : ends)
            if (end >= 0) return end;
        for (int i = 0; i < constraint.VariableCount(); ++i)
            if (const int component = componentOf(constraint.Variable(i)); component >= 0) return component;
        return 0; // between known values
    };
    // Takes known variables too, so one that constraints of two components share comes into both
    // clusters.
    const auto addVariables = [](DPKCluster* cluster, const DPKIntGenericConstraint& constraint) {
        for (int i = 0; i < constraint.VariableCount(); ++i) cluster->AddVariable(constraint.Variable(i));
    };
    for (DPKIntConstraint* constraint : input_->GeoConstraints()) {
        const int first = componentOf(input_->MemberHolding(constraint->GeoObject(0)));
        const int second = componentOf(input_->MemberHolding(constraint->GeoObject(1)));
        DPKCluster* cluster = components_[componentOfConstraint(*constraint, {first, second})].cluster;
        cluster->AddConstraint(constraint);
        addVariables(cluster, *constraint);
    }
    for (DPKIntEngConstraint* equation : input_->EngConstraints()) {
        DPKCluster* cluster = components_[componentOfConstraint(*equation, {})].cluster;
        cluster->AddEngConstraint(equation);
        addVariables(cluster, *equation);
    }
}
