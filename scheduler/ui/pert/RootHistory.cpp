/*
 * Keeps the visited roots in a row with the index of the present one, -1 when there is none.
 * find() only looks; entering the job it found moves the index.
 */
#include "scheduler/ui/pert/RootHistory.h"

void RootHistory::enter(IQXJob& root) {
    for (const int place : {present_, present_ - 1, present_ + 1})
        if (has(place) && roots_[place].is(&root)) {
            present_ = place;
            return;
        }
    ++present_;
    // Cuts off what lay ahead: in A, B, C with B present, entering D leaves A, B, D.
    roots_.resize(present_);
    roots_.push_back(&root);
}

IQXJob* RootHistory::find(int step) const { return has(present_ + step) ? roots_[present_ + step] : nullptr; }

void RootHistory::removeAt(int place) {
    roots_.erase(roots_.begin() + place);
    if (present_ >= place) --present_;
}

void RootHistory::remove(const IQXObject* job) {
    for (int i = int(roots_.size()); i-- > 0;) {
        if (!roots_[i].is(job)) continue;
        removeAt(i);
        // "Back" from a root to itself would lead nowhere.
        if (i > 0 && has(i) && roots_[i] == roots_[i - 1]) removeAt(i);
    }
}

void RootHistory::exchange(const IQXObject* old, IQXObject* now) {
    for (ShownObject<IQXJob>& root : roots_) root.exchange(old, now);
}

void RootHistory::clear() {
    roots_.clear();
    present_ = -1;
}
