// A stage of the decomposition: takes a cluster apart and leaves the cluster that takes its place.
#pragma once

#include "solver/core/DPKCluster.h"

class DPKIntDecomposer {
public:
    explicit DPKIntDecomposer(DPKCluster* input) : input_(input) {}
    virtual ~DPKIntDecomposer() = default;
    DPKIntDecomposer(const DPKIntDecomposer&) = delete;
    DPKIntDecomposer& operator=(const DPKIntDecomposer&) = delete;

    // DPKDone with a result; DPKFailed when not applicable; DPKRejected; DPKNotSolved to give this component up.
    virtual int Run() = 0;

    // Belongs to the tree of the input; may be the input itself.
    DPKCluster* Result() const { return result_; }

protected:
    DPKCluster* input_;
    DPKCluster* result_ = nullptr;
};
