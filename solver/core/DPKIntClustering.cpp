#include "solver/core/DPKIntClustering.h"

#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPresolve.h"
#include "solver/core/DPKSBParts.h"

#include <algorithm>
#include <numeric>

int DPKIntClustering::Run() {
    result_ = input_;
    auto presolve = std::make_unique<DPKIntPresolve>(*input_);
    const auto& constraints = input_->GeoConstraints();
    if (!presolve->IsAnyOpen() &&
        std::all_of(constraints.begin(), constraints.end(), [](const auto* c) { return c->AreVariablesActive(); }))
        input_->SetBlock(std::make_unique<DPKSBParts>(*input_, std::move(presolve)));
    else
        separate(findOpenMembers(), *presolve);
    return DPKDone;
}

std::vector<char> DPKIntClustering::findOpenMembers() const {
    const auto& constraints = input_->GeoConstraints();
    const int members = static_cast<int>(input_->GeoObjects().size() + input_->Subclusters().size());
    const int frame = input_->MemberIndex(input_->Context()->GetFrameCluster());

    // Groups of members that constraints tie to each other, not counting ties to the frame.
    std::vector<int> group(members);
    std::iota(group.begin(), group.end(), 0);
    const auto find = [&](int member) {
        while (group[member] != member) member = group[member] = group[group[member]];
        return member;
    };
    std::vector<char> isOpen(members, 0);
    for (const DPKIntConstraint* constraint : constraints) {
        const int a = input_->MemberIndex(constraint->GeoObject(0)), b = input_->MemberIndex(constraint->GeoObject(1));
        const int known = find(a == frame ? b : a), other = find(b == frame ? a : b);
        isOpen[known] |= isOpen[other] || !constraint->AreVariablesActive();
        group[other] = known;
    }
    for (int i = 0; i < members; ++i) isOpen[i] = isOpen[find(i)];
    if (frame >= 0) isOpen[frame] = false;
    return isOpen;
}

void DPKIntClustering::separate(const std::vector<char>& isOpen, DPKIntPresolve& presolve) {
    DPKCluster* known = input_->Tree()->NewCluster(DPKClusterRoot);
    const std::vector<DPKIntGeoObject*> objects = input_->GeoObjects();
    const std::vector<DPKCluster*> bodies = input_->Subclusters();
    const auto move = [&](DPKIntGeoObject* member, std::size_t index) {
        if (isOpen[index]) return;
        known->AddMember(member);
        input_->RemoveMember(member);
    };
    // Constraints first: they are told apart by their objects' places in the input.
    const int frame = input_->MemberIndex(input_->Context()->GetFrameCluster());
    std::vector<DPKIntConstraint*> moving;
    for (DPKIntConstraint* constraint : input_->GeoConstraints()) {
        const int a = input_->MemberIndex(constraint->GeoObject(0)), b = input_->MemberIndex(constraint->GeoObject(1));
        if (!isOpen[a == frame ? b : a]) moving.push_back(constraint);
    }
    for (DPKIntConstraint* constraint : moving) {
        known->AddConstraint(constraint);
        input_->RemoveConstraint(constraint);
    }
    for (std::size_t i = 0; i < objects.size(); ++i) move(objects[i], i);
    for (std::size_t i = 0; i < bodies.size(); ++i) move(bodies[i], objects.size() + i);

    // Equations that give values are solved with the known part, which the rest waits for.
    std::vector<DPKIntEngConstraint*> solved = presolve.Surplus();
    for (const DPKIntPresolve::Step& step : presolve.Steps()) solved.push_back(step.equation);
    presolve.Forget();
    for (DPKIntEngConstraint* equation : solved) {
        known->AddEngConstraint(equation);
        input_->RemoveEngConstraint(equation);
    }
    known->SetBlock(std::make_unique<DPKSBParts>(*known, std::make_unique<DPKIntPresolve>(*known)));
    input_->AddMember(known);
}
