#include "solver/core/DPKClusterTree.h"

#include "solver/core/DPKCluster.h"

DPKClusterTree::DPKClusterTree(DPKIntModel* context) : context_(context) {}

// Last made, first gone: so each finds its members' notes of it at their end.
DPKClusterTree::~DPKClusterTree() {
    while (!clusters_.empty()) clusters_.pop_back();
}

DPKCluster* DPKClusterTree::NewCluster(DPKClusterState state) {
    clusters_.push_back(std::make_unique<DPKCluster>(context_, state, this));
    return clusters_.back().get();
}
