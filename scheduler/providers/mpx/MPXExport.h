#pragma once

#include "scheduler/model/model.h"
#include "scheduler/providers/mpx/MPXFile.h"

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

// Writes jobs, resources, discretes, usages and job orders as an MPX 4.0 text. The format holds nothing else.
class MPXExport {
public:
    // In the form of another file, with so many minutes to a unit of the project's time. Times from the infinity on are
    // open: their cells stay empty.
    MPXExport(const IQXProject& project, int infinity, MPXFile form, double unit)
        : project(project), infinity(infinity), form(std::move(form)), unit(unit) {}
    std::string run();
    const MPXFile& getForm() const { return form; }
    // Whether the plan begins and its fixed times lie on the same dates in the other form.
    bool hasDatesOf(const MPXFile& other) const;

private:
    template <class Visit> // with the minutes worked until then, and whether they are those of a finish
    void forEachFixedTime(Visit visit) const;
    template <class... Cells>
    void line(const Cells&... cells);

    std::string nameOf(const IQXComponent& item) const;
    void writeTaskFields();
    void writeResources();
    std::string unitsText(const IQXObject& resource, int count) const;
    void writeResource(const IQXStruct& resource, int units);
    void numberJobs();
    void readOrders();
    void addPredecessor(const IQXJob& job, const IQXJob& predecessor, const std::string& ends, int lag);
    void writeJobs();
    void writeJob(const IQXJob& job, int level);
    static std::string countText(std::optional<int> time);
    std::optional<int> latest(const IQXJob& job, JobSlot slot) const;
    std::optional<int> fixedTime(const IQXJob& job, JobSlot slot) const;
    void writeUsage(const IQXObject* resource, int units);

    const IQXProject& project;
    const int infinity;
    MPXFile form;
    const double unit;
    bool hasDates = false; // of jobs whose time is fixed
    std::string text;
    std::unordered_map<const IQXObject*, int> numbers; // of resources, discretes and jobs
    int resourceCount = 0;
    std::unordered_map<const IQXJob*, std::string> predecessors;
};
