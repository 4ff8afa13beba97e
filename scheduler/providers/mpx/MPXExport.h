#pragma once

#include "scheduler/model/model.h"

#include <string>
#include <unordered_map>
#include <vector>

// Writes jobs, resources, discretes, usages and job orders as an MPX 4.0 text. The format holds nothing else.
class MPXExport {
public:
    // Times from the infinity on are open: their cells stay empty.
    MPXExport(const IQXProject& project, int infinity) : project(project), infinity(infinity) {}
    std::string run();

private:
    template <class... Cells>
    void line(const Cells&... cells);

    void writeResources();
    void writeResource(const IQXComponent& resource, int units);
    void numberJobs();
    void readOrders();
    void addPredecessor(const IQXJob& job, const IQXJob& predecessor, const std::string& ends, int lag);
    void writeJobs();
    void writeJob(const IQXJob& job, int level);
    std::string timeOf(const IQXJob& job, JobSlot slot) const;
    void writeUsage(const IQXObject* resource, int units);

    const IQXProject& project;
    const int infinity;
    std::string text;
    std::unordered_map<const IQXObject*, int> numbers; // of resources, discretes and jobs
    int resourceCount = 0;
    std::unordered_map<const IQXJob*, std::string> predecessors;
};
