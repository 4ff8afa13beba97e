// Owns the clusters of one decomposition. They die together, so that stages may replace, dissolve and merge clusters
// without asking who still looks at them.
#pragma once

#include "solver/core/DPKCoreConstants.h"

#include <memory>
#include <vector>

class DPKCluster;
class DPKIntModel;

class DPKClusterTree {
public:
    explicit DPKClusterTree(DPKIntModel* context);
    ~DPKClusterTree();
    DPKClusterTree(const DPKClusterTree&) = delete;
    DPKClusterTree& operator=(const DPKClusterTree&) = delete;

    DPKCluster* NewCluster(DPKClusterState state = DPKClusterRoot);

private:
    DPKIntModel* context_;
    std::vector<std::unique_ptr<DPKCluster>> clusters_;
};
