// The members of a cluster and the constraints between them, by numbers: geometric objects first, then sub-clusters.
#pragma once

#include "solver/core/DPKCluster.h"
#include "solver/foundation/DPKLists.h"

class DPKIntTies {
public:
    struct Tie {
        DPKIntConstraint* constraint;
        int first, second; // members
        bool isViolated;
    };

    explicit DPKIntTies(const DPKCluster& cluster);
    // False when the cluster doesn't hold both objects.
    bool Add(DPKIntConstraint& constraint, bool isViolated);
    // When all are there.
    void Finish();

    int MemberCount() const { return memberCount_; }
    DPKIntGeoObject* Member(int number) const;
    int NumberOf(const DPKIntGeoObject& object) const { return cluster_.MemberIndex(&object); }
    int Frame() const { return frame_; } // the member that is the frame of the drawing, -1 for none

    const std::vector<Tie>& All() const { return all_; }
    const Tie& operator[](int tie) const { return all_[tie]; }
    std::span<const int> Of(int member) const { return ofMembers_[member]; }
    // -1 when the constraint isn't among them.
    int IndexOf(const DPKIntConstraint& constraint) const;

private:
    const DPKCluster& cluster_;
    int memberCount_;
    int frame_;
    std::vector<Tie> all_;
    std::vector<int> indices_; // by the constraint's place in the cluster
    DPKLists ofMembers_;
};
