/*
 * Numbers the members of a cluster, its objects first and then its subclusters, and records which
 * two each constraint ties. Add is called for each constraint, then Finish once, which IndexOf
 * depends on.
 */
#include "solver/core/DPKIntTies.h"

#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPoint.h"

DPKIntTies::DPKIntTies(const DPKCluster& cluster)
    : cluster_(cluster),
      memberCount_(static_cast<int>(cluster.GeoObjects().size() + cluster.Subclusters().size())),
      frame_(cluster.MemberIndex(cluster.Context()->FramePoint())) {}

bool DPKIntTies::Add(DPKIntConstraint& constraint, bool isViolated) {
    const int first = NumberOf(*constraint.GeoObject(0)), second = NumberOf(*constraint.GeoObject(1));
    all_.push_back({&constraint, first, second, isViolated});
    // The tie is kept even when the answer is false because an end has no number.
    return first >= 0 && second >= 0;
}

void DPKIntTies::Finish() {
    indices_.assign(cluster_.GeoConstraints().size(), -1);
    DPKLists members;
    for (int i = 0; const Tie& tie : all_) {
        indices_[cluster_.GeoConstraintIndexOf(tie.constraint)] = i++;
        members.Open().push_back(tie.first);
        // A tie within one member is listed for it only once.
        if (tie.second != tie.first) members.Open().push_back(tie.second);
        members.Close();
    }
    // From the members of each tie to the ties of each member.
    ofMembers_.Transpose(members, memberCount_);
}

DPKIntGeoObject* DPKIntTies::Member(int number) const {
    const int objects = static_cast<int>(cluster_.GeoObjects().size());
    // With 5 objects, number 7 is subcluster 2.
    return number < objects ? cluster_.GeoObjects()[number] : cluster_.Subclusters()[number - objects];
}

int DPKIntTies::IndexOf(const DPKIntConstraint& constraint) const {
    const int place = cluster_.GeoConstraintIndexOf(&constraint);
    return place < 0 ? -1 : indices_[place];
}
