#pragma once
// The jobs whose parts a PERT chart has shown, for Back and Next.

#include "scheduler/model/model.h"
#include "scheduler/ui/session/ShownObject.h"

#include <vector>

class RootHistory {
public:
    // Goes to the job when it stands beside the present place; otherwise it comes behind that, and is the last one.
    void enter(IQXJob& root);
    IQXJob* find(int step) const; // from the present one; null: there is none

    void remove(const IQXObject* job);
    void exchange(const IQXObject* old, IQXObject* now);
    void clear();

private:
    bool has(int place) const { return place >= 0 && place < int(roots_.size()); }
    void removeAt(int place);

    std::vector<ShownObject<IQXJob>> roots_;
    int present_ = -1;
};
