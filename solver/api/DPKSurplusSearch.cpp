/*
 * Searches constraints for those that follow from others and names the youngest of them surplus.
 * The constructor does all the work: it sorts by age, takes out constraints that only repeat parts
 * of older ones, gets the sums that are always 0 from DPKIntRank and splits them into independent
 * groups. In each group, name goes from the youngest constraint to the oldest and lets them claim
 * sums through use. The sums wait in sums_, and what one constraint has claimed is gone for the
 * older ones.
 */
#include "solver/api/DPKSurplusSearch.h"

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/core/DPKCommonPerp.h"
#include "solver/core/DPKIntLinesAngle.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <utility>

namespace {

// Below this a factor of a sum, whose largest is 1, is none.
constexpr double Nothing = 1e-6;

// Calls visit(object) for the points, lines, rigid sets and unknown values that an internal constraint speaks of.
template <class Visit>
void ForEachArgument(const DPKIntGenericConstraint& constraint, const Visit& visit) {
    // An object that fills two places is visited twice. countUses and isOwnUnknown both count this
    // way, so their numbers can be compared.
    for (int i = 0; i < constraint.VariableCount(); ++i)
        if (!constraint.Variable(i)->DefaultActive()) visit(*constraint.Variable(i));
    if (constraint.GetKind() == DPKIntKindEquation) return;
    for (int i : {0, 1}) visit(*static_cast<const DPKIntConstraint&>(constraint).GeoObject(i));
}

} // namespace

DPKSurplusSearch::DPKSurplusSearch(const DPKExtContext& context, std::vector<DPKExtConstraint*> constraints,
                                   std::vector<DPKIntGenericConstraint*> parts, bool doesAnythingMiss)
    : context_(context), constraints_(std::move(constraints)), parts_(std::move(parts)) {
    // findDoubled would take an empty list of parts as wholly repeated and then read its first
    // element.
    std::erase_if(constraints_, [](const auto* c) { return c->IsLeftToRigidSet() || c->GetIntConstraints().empty(); });
    // The order matters twice: findDoubled has to meet the older constraint first, and name walks
    // back from the youngest.
    std::ranges::sort(constraints_, {}, [&](const DPKExtConstraint* constraint) {
        return context.Objects().RecordOf(constraint->GetHandle()).number;
    });
    std::ranges::stable_sort(parts_, {}, [](const DPKIntGenericConstraint* part) { return part->Number(); });
    findDoubled();
    DPKIntRank rank(context, parts_, [](const DPKIntObject&) { return true; });
    if (doesAnythingMiss) rank.TurnLinesByAngles();
    for (const auto& terms : rank.FindSums()) {
        sums_.emplace_back();
        for (const auto& [condition, factor] : terms) sums_.back()[{condition.constraint, condition.part}] = factor;
    }
    if (!sums_.empty()) findFollowing();
}

// A parallelity beside an angle of 0 or a distance of the same lines shares all it consists of with these, so no
// condition is there twice.
void DPKSurplusSearch::findDoubled() {
    std::unordered_map<const DPKIntGenericConstraint*, DPKExtConstraint*> older;
    std::erase_if(constraints_, [&](DPKExtConstraint* constraint) {
        const auto& parts = constraint->GetIntConstraints();
        const auto isDoubled = [&](auto* part) { return !constraint->Owns(part) && older.contains(part); };
        // If two constraints share their only part and neither owns it, the older one enters it in
        // the map and the younger one finds it there: the younger is surplus, and both are
        // involved.
        if (std::all_of(parts.begin(), parts.end(), isDoubled)) {
            surplus_.push_back(constraint);
            involved_.insert(involved_.end(), {constraint, older.at(*parts.begin())});
            return true;
        }
        for (const DPKIntGenericConstraint* part : parts)
            if (!constraint->Owns(part)) older.try_emplace(part, constraint);
        // The parts of the common perpendicular are entered under this constraint too, so that a
        // younger parallelity resting on the same parts is found to repeat them.
        if (constraint->GetKind() == DPK_DISTANCE || constraint->GetKind() == DPK_INCIDENCE)
            if (const DPKCommonPerp* direction =
                    context_.CommonPerps().Find(constraint->GetRef(0), constraint->GetRef(1)))
                for (const DPKIntConstraint* part : direction->Constraints()) older.try_emplace(part, constraint);
        return false;
    });
}

// A large drawing can have hundreds of them, each between a few constraints: what shares none is looked at by itself.
void DPKSurplusSearch::findFollowing() {
    // Counts before the split, so that uses in other groups are seen. Doubled constraints are gone
    // by now, so a part shared only with them still counts as used once.
    countUses();
    std::vector<Sum> all = std::exchange(sums_, {});
    std::unordered_map<const DPKIntGenericConstraint*, int> sumOf; // any one
    DPKGroups groups(static_cast<int>(all.size()));
    // If sum 0 speaks of A and B, and sum 1 of B and C, then sumOf leads from B to sum 0 and both
    // fall into one group.
    for (int i = 0; i < groups.Count(); ++i)
        for (const auto& [condition, factor] : all[i])
            groups.Join(i, sumOf.try_emplace(condition.first, i).first->second);

    std::vector<std::pair<DPKExtConstraint*, int>> touched; // with one of the sums
    for (DPKExtConstraint* constraint : constraints_) {
        int one = -1;
        for (const DPKIntGenericConstraint* part : constraint->GetIntConstraints())
            if (const auto sum = sumOf.find(part); sum != sumOf.end()) {
                // A constraint with parts in several sums ties these together, since name has to
                // see all of them at once.
                if (one >= 0) groups.Join(one, sum->second);
                one = sum->second;
            }
        if (one >= 0) touched.push_back({constraint, one});
    }
    std::vector<std::vector<Sum>> sums(all.size());
    std::vector<std::vector<DPKExtConstraint*>> constraints(all.size());
    // Only now are the groups final. Places that don't lead a group stay empty and are skipped
    // below.
    for (int i = 0; i < groups.Count(); ++i) sums[groups.Find(i)].push_back(std::move(all[i]));
    for (const auto& [constraint, sum] : touched) constraints[groups.Find(sum)].push_back(constraint);
    for (std::size_t i = 0; i < sums.size(); ++i) {
        if (sums[i].empty()) continue;
        sums_ = std::move(sums[i]);
        name(constraints[i]);
    }
}

// All constraints that have to do with the sums, the youngest last.
void DPKSurplusSearch::name(const std::vector<DPKExtConstraint*>& constraints) {
    // What a constraint says twice by itself, as the sine and cosine of one angle, is nobody's surplus.
    std::vector<Own> own;
    // findOwn takes out of sums_ what a constraint repeats by itself, so it runs for all of them
    // before the first sum is claimed.
    for (const DPKExtConstraint* constraint : constraints) own.push_back(findOwn(*constraint));

    dropKnownDirections();
    std::vector<Sum> told;
    // Say one sum ties a, b and c, each asks for one thing, and c is the youngest. Then c claims
    // the sum and is surplus, while b and a find none left and are only involved.
    for (std::size_t i = constraints.size(); i-- > 0;) {
        if (own[i].holdsAnyway) involved_.push_back(constraints[i]);
        const bool follows = own[i].holdsAnyway || (own[i].asked > 0 && use(own[i].conditions, own[i].asked, told));
        if (follows && constraints[i]->AreIncidencesSurplus()) surplus_.push_back(constraints[i]);
        // Comes after the judging: auxiliary angles that came with this constraint may show that
        // it follows, but they mustn't make an older one surplus.
        dropAuxiliaryAngles(context_.Objects().RecordOf(constraints[i]->GetHandle()).number);
    }
    // Sums that nobody claimed still show which constraints depend on each other, so they count
    // for the involved ones.
    std::move(sums_.begin(), sums_.end(), std::back_inserter(told));
    std::unordered_set<const DPKIntGenericConstraint*> toldParts;
    for (const Sum& sum : told)
        for (const auto& [condition, factor] : sum) toldParts.insert(condition.first);
    std::copy_if(constraints.begin(), constraints.end(), std::back_inserter(involved_), [&](const auto* constraint) {
        const auto& parts = constraint->GetIntConstraints();
        return std::any_of(parts.begin(), parts.end(), [&](const auto* part) { return toldParts.contains(part); });
    });
}

std::vector<DPKSurplusSearch::Condition> DPKSurplusSearch::collect(const IsWanted& isWanted) const {
    // The result is a copy, so callers may change sums_ while going through it. A condition in
    // several sums comes several times; once used up, it is found no more.
    std::vector<Condition> conditions;
    for (const Sum& sum : sums_)
        for (const auto& [condition, factor] : sum)
            if (isWanted(*condition.first)) conditions.push_back(condition);
    return conditions;
}

// Lines with a distance are parallel. When both are level or upright as well, nobody has said anything twice.
void DPKSurplusSearch::dropKnownDirections() {
    // Tries things out on sums_ and then puts it back. With a count of 0 the first use can't fail
    // and eliminates all but the angles nobody asked for. Auxiliary angles that can still be used
    // up then follow from other such angles alone, and they are taken out of the restored sums.
    const std::vector<Sum> all = sums_;
    std::vector<Sum> others;
    use(collect([&](const DPKIntGenericConstraint& condition) {
            return condition.GetKind() != DPKIntKindLinesAngle || wishedAngles_.contains(&condition);
        }),
        0, others);
    std::vector<Condition> known;
    for (const Condition& angle : collect(isAuxiliary))
        if (use({&angle, 1}, 1, others)) known.push_back(angle);
    sums_ = all;
    for (const Condition& angle : known) use({&angle, 1}, 1, others);
}

// Those that came with the constraint of this number or later ones only serve these: they may say what older ones say.
void DPKSurplusSearch::dropAuxiliaryAngles(uint32_t number) {
    std::vector<Sum> untold;
    for (const Condition& angle : collect(isAuxiliary))
        if (angle.first->Number() > number) use({&angle, 1}, 1, untold);
}

bool DPKSurplusSearch::isAuxiliary(const DPKIntGenericConstraint& constraint) {
    return constraint.GetKind() == DPKIntKindLinesAngle &&
           static_cast<const DPKIntLinesAngle&>(constraint).IsAuxiliary();
}

void DPKSurplusSearch::countUses() {
    for (const DPKExtConstraint* constraint : constraints_) {
        const auto& parts = constraint->GetIntConstraints();
        for (const DPKIntGenericConstraint* part : parts) ++uses_[part];
        if (const int kind = constraint->GetKind();
            kind == DPK_ANGLE || kind == DPK_ANGLE_OX || kind == DPK_PARALLELITY || kind == DPK_PERPENDICULARITY)
            wishedAngles_.insert(parts.begin(), parts.end());
    }
    for (const DPKIntGenericConstraint* part : parts_)
        ForEachArgument(*part, [this](const DPKIntObject& object) { ++uses_[&object]; });
}

DPKSurplusSearch::Own DPKSurplusSearch::findOwn(const DPKExtConstraint& constraint) {
    Own own;
    const auto& parts = constraint.GetIntConstraints();
    std::copy_if(parts.begin(), parts.end(), std::back_inserter(own.parts), [this](auto* p) { return uses_[p] == 1; });
    if (own.parts.empty()) own.parts.assign(parts.begin(), parts.end());            // it only repeats what others need
    std::erase_if(own.parts, [](auto* part) { return part->ClusterCount() == 0; }); // a distance of points that are one

    const DPKIntRank::IsFree isAnything = [](const DPKIntObject&) { return true; };
    const DPKIntRank::IsFree isUnknown = [&](const DPKIntObject& object) {
        return isOwnUnknown(object, constraint, own);
    };
    std::vector<Condition> repeated;
    // With everything free to move, a sum among these parts alone is something the constraint
    // repeats by itself. It is used up through its largest term and thrown away with untold.
    for (const auto& sum : DPKIntRank(context_, own.parts, isAnything).FindSums()) {
        const auto largest = std::max_element(sum.begin(), sum.end(), [](const auto& a, const auto& b) {
            return std::abs(a.factor) < std::abs(b.factor);
        });
        repeated.push_back({largest->condition.constraint, largest->condition.part});
        std::vector<Sum> untold;
        use({&repeated.back(), 1}, 1, untold);
    }
    // Now only its own unknowns are free. If 3 conditions speak of an own point and 2 of them
    // place it, 1 sum remains; with nothing repeated, 1 - 0 = 1 is asked.
    own.asked = static_cast<int>(DPKIntRank(context_, own.parts, isUnknown).FindSums().size() - repeated.size());
    own.holdsAnyway = own.asked == 0 && !repeated.empty();
    // Both sides are entered without asking whether they exist: what occurs in no sum has the
    // factor 0 and changes nothing in use.
    for (const DPKIntGenericConstraint* part : own.parts)
        for (const int side : {0, 1}) own.conditions.push_back({part, side});
    return own;
}

// Drawn objects belong to the user, whoever speaks of them.
bool DPKSurplusSearch::isOwnUnknown(const DPKIntObject& object, const DPKExtConstraint& constraint,
                                    const Own& own) const {
    int uses = 0;
    for (const DPKIntGenericConstraint* part : own.parts)
        ForEachArgument(*part, [&](const DPKIntObject& argument) { uses += &argument == &object; });
    // All uses have to lie in the own parts. If uses_ says 3 and these parts give 2, something
    // else speaks of the object too.
    if (const auto all = uses_.find(&object); all == uses_.end() || all->second != uses) return false;
    for (int i = 0; i < constraint.GetRefCount(); ++i) {
        const DPKExtGeoObject* drawn = context_.GetGeoObject(constraint.GetRef(i));
        if (!drawn) continue;
        for (int k = 0; k < drawn->GetIntObjectCount(); ++k)
            if (drawn->GetIntObject(k, true) == &object) return false;
        for (const DPKIntVariable* size : drawn->GetSizeVariables())
            if (size == &object) return false;
    }
    return true;
}

// Whether so many independent sums pass through the conditions. If so, they are used up: those that are left pass by.
bool DPKSurplusSearch::use(std::span<const Condition> conditions, int count, std::vector<Sum>& used) {
    const auto passes = [&](const Sum& sum) {
        return std::any_of(conditions.begin(), conditions.end(), [&](const Condition& c) { return sum.contains(c); });
    };
    // Elimination works on copies, so sums_ is left as it was when too few sums are found.
    std::vector<Sum> passing;
    std::copy_if(sums_.begin(), sums_.end(), std::back_inserter(passing), passes);
    std::vector<Sum> found;
    for (const Condition& condition : conditions) {
        const auto factorIn = [&](const Sum& sum) {
            const auto term = sum.find(condition);
            return term == sum.end() ? 0 : term->second;
        };
        // Taking the sum with the largest factor keeps times between -1 and 1.
        const auto largest = std::max_element(passing.begin(), passing.end(), [&](const Sum& a, const Sum& b) {
            return std::abs(factorIn(a)) < std::abs(factorIn(b));
        });
        if (largest == passing.end() || std::abs(factorIn(*largest)) <= Nothing) continue;
        found.push_back(std::move(*largest));
        passing.erase(largest);
        // Example for condition c: the chosen sum is a - c and another is b + 0.5c. Then times is
        // 0.5 / -1 = -0.5, and the other becomes 0.5a + b, without c.
        for (Sum& sum : passing) {
            const double times = factorIn(sum) / found.back().at(condition);
            if (times == 0) continue;
            for (const auto& [other, factor] : found.back()) sum[other] -= times * factor;
            sum.erase(condition);
            std::erase_if(sum, [](const auto& term) { return std::abs(term.second) <= Nothing; });
        }
    }
    // count is a minimum: sums found beyond it are used up as well.
    if (static_cast<int>(found.size()) < count) return false;
    std::move(found.begin(), found.end(), std::back_inserter(used));
    std::erase_if(sums_, passes);
    std::move(passing.begin(), passing.end(), std::back_inserter(sums_));
    return true;
}
