// Finds which constraints of some figures follow from others, with their present values.
//
// Of several that follow from each other the youngest is surplus, since the user has just added it; the rest are
// involved. DPKIntRank tells which conditions of the internal model say nothing new, as sums of them that are always 0.
// A constraint brings some conditions of its own, and often unknowns, such as the point in which a circle touches. What
// it asks of the drawing is what the conditions say beyond finding these unknowns. It is surplus when all of that is in
// the sums, and only involved when a part is.
#pragma once

#include "solver/core/DPKIntRank.h"

#include <map>
#include <unordered_set>
#include <vector>

class DPKExtConstraint;
class DPKExtContext;

class DPKSurplusSearch {
public:
    // The constraints of these figures, and all that the internal model has there. The drawing is solved, or something
    // misses and no solution is known.
    DPKSurplusSearch(const DPKExtContext& context, std::vector<DPKExtConstraint*> constraints,
                     std::vector<DPKIntGenericConstraint*> parts, bool doesAnythingMiss);

    const std::vector<DPKExtConstraint*>& Surplus() const { return surplus_; }
    // With the surplus ones.
    const std::vector<DPKExtConstraint*>& Involved() const { return involved_; }

private:
    using Condition = std::pair<const DPKIntGenericConstraint*, int>;
    struct IsOlder {
        bool operator()(const Condition& a, const Condition& b) const {
            return std::pair(a.first->Number(), a.second) < std::pair(b.first->Number(), b.second);
        }
    };
    using Sum = std::map<Condition, double, IsOlder>;
    // What a constraint shares with no other.
    struct Own {
        std::vector<DPKIntGenericConstraint*> parts;
        std::vector<Condition> conditions; // that don't follow from each other
        int asked = 0;                     // of them, beyond finding unknowns
        bool holdsAnyway = false;          // such as a distance of 0 between points that are one
    };

    void findDoubled();
    void findFollowing();
    void name(const std::vector<DPKExtConstraint*>& constraints);
    using IsWanted = std::function<bool(const DPKIntGenericConstraint& constraint)>;
    std::vector<Condition> collect(const IsWanted& isWanted) const;
    void dropKnownDirections();
    void dropAuxiliaryAngles(uint32_t number);
    static bool isAuxiliary(const DPKIntGenericConstraint& constraint);
    void countUses();
    Own findOwn(const DPKExtConstraint& constraint);
    bool isOwnUnknown(const DPKIntObject& object, const DPKExtConstraint& constraint, const Own& own) const;
    bool use(std::span<const Condition> conditions, int count, std::vector<Sum>& used);

    const DPKExtContext& context_;
    std::vector<DPKExtConstraint*> constraints_;        // the youngest last
    std::vector<DPKIntGenericConstraint*> parts_;       // so, too
    std::vector<Sum> sums_;                             // that nothing has used up yet
    std::unordered_map<const DPKIntObject*, int> uses_; // by constraints, of internal constraints; by these, of objects
    std::unordered_set<const DPKIntGenericConstraint*> wishedAngles_; // that the user has asked for
    std::vector<DPKExtConstraint*> surplus_, involved_;
};
