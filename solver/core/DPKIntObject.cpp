/*
 * Keeps both sides of a membership in step: an object notes list number and slot, the list is told
 * when the object dies.
 */
#include "solver/core/DPKIntObject.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKIntModel.h"

DPKIntObject::DPKIntObject(DPKIntModel* context) : context_(context), number_(context->NextNumber()) {}

// Forget gets only the slot, because the derived parts of the object are already gone. It must not
// change memberships_, which is being walked.
DPKIntObject::~DPKIntObject() {
    for (const auto& membership : memberships_) context_->MemberList(membership.list)->Forget(membership.slot);
}

DPKCluster* DPKIntObject::Cluster(int index) const { return context_->MemberList(memberships_[index].list)->Cluster(); }

DPKMemberListBase::DPKMemberListBase(DPKCluster* cluster)
    : cluster_(cluster), number_(cluster->Context()->AddMemberList(this)) {}

DPKMemberListBase::~DPKMemberListBase() { cluster_->Context()->RemoveMemberList(number_); }

void DPKMemberListBase::leave(DPKIntObject* item) {
    // From the back: what was built last is taken down first.
    auto& list = item->memberships_;
    // Returns right after erasing, since the iterators no longer hold.
    for (auto* i = list.end(); i != list.begin();)
        if ((--i)->list == number_) return list.erase(i);
}

void DPKMemberListBase::move(DPKIntObject* item, int slot) const {
    for (auto& membership : item->memberships_)
        if (membership.list == number_) membership.slot = slot;
}
