#include "solver/core/DPKIntClustering.h"

#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPresolve.h"
#include "solver/core/DPKSBParts.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>

namespace {

// Bodies of two objects save the numerical solver nothing.
constexpr int SmallestBody = 2, SmallestUsefulBody = 3;

void giveBlock(DPKCluster& cluster) {
    auto presolve = std::make_unique<DPKIntPresolve>(cluster);
    cluster.SetBlock(std::make_unique<DPKSBParts>(cluster, std::move(presolve), DPKSBFigure(cluster)));
}

// By object, a number that all have in common that are rigid with each other by themselves. To the assembly lines are
// so, too, when angles tie them to others, such as the axes; but a part is solved without what lies outside it.
std::vector<int> findParts(const DPKCluster& cluster, DPKGCFigure figure) {
    std::vector<int> parts(figure.ObjectCount());
    const auto isBetweenParts = [&](const DPKGCFigure::Constraint& constraint) {
        return parts[constraint.a] != parts[constraint.b];
    };
    do {
        const DPKGCAssembly assembly(figure, DPKSBParts::NegligibleDeviation(cluster), {.cutHinges = false});
        for (int i = 0; i < figure.ObjectCount(); ++i) parts[i] = assembly.PartOf(i);
    } while (std::erase_if(figure.constraints, isBetweenParts) > 0);
    return parts;
}

} // namespace

int DPKIntClustering::Run() {
    result_ = input_;
    auto presolve = std::make_unique<DPKIntPresolve>(*input_);
    DPKSBFigure figure(*input_);
    if (presolve->IsAnyOpen() || figure.IsAnyValueUnknown() || input_->Context()->Options().agClustering) {
        input_->Context()->SetSurplusMayHide(true);
        separate(*presolve, figure);
    } else {
        input_->SetBlock(std::make_unique<DPKSBParts>(*input_, std::move(presolve), std::move(figure)));
    }
    return DPKDone;
}

// The cluster where each member is going to be solved: null for this one. The first of them is the one with the frame.
std::vector<DPKCluster*> DPKIntClustering::assignMembers(const DPKSBFigure& figure) {
    const std::vector<int> parts = findParts(*input_, figure.Figure());
    const int objects = static_cast<int>(input_->GeoObjects().size());
    const int members = objects + static_cast<int>(input_->Subclusters().size());
    std::vector<int> partOf(members);
    for (int i = 0; i < members; ++i) partOf[i] = parts[i < objects ? i : figure.NumberOfBody(i - objects)];
    const int heldBody = figure.Figure().heldBody;
    const int held = heldBody < 0 ? -1 : partOf[objects + heldBody];

    // Parts that constraints tie to each other, be it over what is held or not, wait for the same unknown values.
    const int count = figure.Figure().ObjectCount();
    DPKGroups groups(count);
    std::vector<int> size(count, 0);
    std::vector<char> isOpen(count, 0);
    for (const DPKIntConstraint* constraint : input_->GeoConstraints()) {
        int a = partOf[input_->MemberIndex(constraint->GeoObject(0))];
        int b = partOf[input_->MemberIndex(constraint->GeoObject(1))];
        if (a == held) std::swap(a, b);
        if (a == held) continue;
        a = groups.Find(a);
        b = b == held ? a : groups.Find(b);
        isOpen[a] |= isOpen[b] || !constraint->AreVariablesActive();
        groups.Join(b, a);
    }

    const DPKSolveOptions& options = input_->Context()->Options();
    const int smallest = options.simplification ? SmallestUsefulBody : SmallestBody;
    DPKCluster* known = input_->Tree()->NewCluster(DPKClusterRoot);
    std::vector<DPKCluster*> clusters(count, nullptr);
    for (int part : partOf) ++size[part];
    std::vector<DPKCluster*> homes{known};
    for (int part : partOf) {
        if (!options.agClustering && (part == held || !isOpen[groups.Find(part)])) {
            homes.push_back(known);
            continue;
        }
        if (!clusters[part] && size[part] >= smallest) clusters[part] = input_->Tree()->NewCluster(DPKClusterRigid);
        homes.push_back(clusters[part]);
    }
    return homes;
}

void DPKIntClustering::separate(DPKIntPresolve& presolve, const DPKSBFigure& figure) {
    std::vector<DPKCluster*> homes = assignMembers(figure);
    DPKCluster* known = homes.front();
    homes.erase(homes.begin());

    // Constraints first: they are told apart by the places of their objects in the input.
    std::vector<std::pair<DPKIntConstraint*, DPKCluster*>> moving;
    for (DPKIntConstraint* constraint : input_->GeoConstraints()) {
        DPKCluster* a = homes[input_->MemberIndex(constraint->GeoObject(0))];
        DPKCluster* b = homes[input_->MemberIndex(constraint->GeoObject(1))];
        if (a && a == b && constraint->AreVariablesActive()) moving.push_back({constraint, a});
    }
    for (const auto& [constraint, home] : moving) {
        input_->RemoveConstraint(constraint);
        home->AddConstraint(constraint);
    }
    const std::vector<DPKIntGeoObject*> objects = input_->GeoObjects();
    const std::vector<DPKCluster*> bodies = input_->Subclusters();
    const auto move = [&](DPKIntGeoObject* member, DPKCluster* home) {
        if (!home) return;
        input_->RemoveMember(member);
        home->AddMember(member);
    };
    for (std::size_t i = 0; i < objects.size(); ++i) move(objects[i], homes[i]);
    for (std::size_t i = 0; i < bodies.size(); ++i) move(bodies[i], homes[objects.size() + i]);

    // Equations that give values are solved first, with the known part.
    std::vector<DPKIntEngConstraint*> solved = presolve.Surplus();
    for (const DPKIntPresolve::Step& step : presolve.Steps()) solved.push_back(step.equation);
    presolve.Forget();
    for (DPKIntEngConstraint* equation : solved) {
        input_->RemoveEngConstraint(equation);
        known->AddEngConstraint(equation);
    }
    input_->AddMember(known);
    giveBlock(*known);
    std::sort(homes.begin(), homes.end(),
              [](const DPKCluster* a, const DPKCluster* b) { return (a ? a->Number() : 0) < (b ? b->Number() : 0); });
    homes.erase(std::unique(homes.begin(), homes.end()), homes.end());
    for (DPKCluster* home : homes) {
        if (!home || home == known) continue;
        input_->AddMember(home);
        if (!input_->Context()->Options().agClustering) giveBlock(*home);
    }
}
