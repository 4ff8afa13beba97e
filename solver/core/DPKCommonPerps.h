// All common directions of a model, one for each pair of lines.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>

class DPKCluster;
class DPKCommonPerp;
class DPKIntModel;

class DPKCommonPerps {
public:
    explicit DPKCommonPerps(DPKIntModel& model);
    ~DPKCommonPerps();

    // For this pair of external objects in either order; null when there is none.
    DPKCommonPerp* Find(uint32_t first, uint32_t second) const;
    DPKCommonPerp* Create(uint32_t first, uint32_t second);
    void Remove(DPKCommonPerp* perpendicular);
    bool MayAnyBeSurplus() const;
    // After drawn geometry was edited.
    void Follow();

    // Gives each the place that it passes through until they are let go: while the model is taken apart.
    void Seat(DPKCluster& frame);
    void Unseat();

private:
    DPKIntModel& model_;
    using Pair = std::pair<uint32_t, uint32_t>;
    std::map<Pair, std::unique_ptr<DPKCommonPerp>> all_;
};
