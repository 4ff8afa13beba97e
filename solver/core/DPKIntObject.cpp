#include "solver/core/DPKIntObject.h"

#include "solver/core/DPKIntModel.h"

#include <algorithm>

void DPKMemberships::Add(const Entry& entry) {
    if (count_ == capacity_) {
        Entry* larger = new Entry[2 * capacity_];
        std::copy(begin(), end(), larger);
        if (capacity_ > Inline) delete[] heap_;
        heap_ = larger;
        capacity_ *= 2;
    }
    begin()[count_++] = entry;
}

void DPKMemberships::Remove(Entry* entry) {
    std::copy(entry + 1, end(), entry);
    --count_;
}

DPKIntObject::DPKIntObject(DPKIntModel* context) : context_(context), number_(context->NextNumber()) {}

DPKIntObject::~DPKIntObject() {
    for (const auto& membership : memberships_) membership.list->Forget(membership.slot);
}

DPKCluster* DPKIntObject::Cluster(int index) const { return memberships_.begin()[index].list->Cluster(); }

void DPKMemberListBase::leave(DPKIntObject* item) {
    // From the back: what was built last is taken down first.
    auto& list = item->memberships_;
    for (auto* i = list.end(); i != list.begin();)
        if ((--i)->list == this) return list.Remove(i);
}

void DPKMemberListBase::move(DPKIntObject* item, int slot) const {
    for (auto& membership : item->memberships_)
        if (membership.list == this) membership.slot = slot;
}
