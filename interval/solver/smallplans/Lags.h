#pragma once
#include "interval/solver/smallplans/Crews.h"

// How far apart the times of a small plan have to lie: the longest ways over precedences between all starts and
// finishes. The start of a work comes first, then its finish, if that is a time of its own.
namespace interval {

class Lags {
public:
    static constexpr Value none = -valueLimit / 4;

    // False: some grow without end, in a circle that the core has yet to refute.
    bool read(const Core& core, const std::vector<Work>& works);

    int size() const { return static_cast<int>(lags.size()); }                  // so many times
    const std::vector<Value>& operator[](int from) const { return lags[from]; } // by the later time
    Value longestWait(int from) const;

private:
    std::vector<std::vector<Value>> lags;
};

} // namespace interval
