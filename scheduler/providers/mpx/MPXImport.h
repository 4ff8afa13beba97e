#pragma once

#include "scheduler/model/model.h"
#include "scheduler/providers/mpx/MPXFile.h"

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

// Adds the resources, tasks, assignments and links of a file to a project. All times get one unit: the file's own, or a
// finer one when some value isn't whole in it.
class MPXImport {
public:
    // What the project keeps of the file, with the length of its unit, to be written in the same form.
    static constexpr const char* formProperty = "ExchangeForm";
    // Of an object whose name is no name here: the one that it got, a line break, and its own.
    static constexpr const char* nameProperty = "ExchangeName";
    // Of a resource: what its rate counts for, where that isn't an hour.
    static constexpr const char* rateUnitProperty = "ExchangeRateUnit";
    // Of a discrete resource of which tasks take parts: it is counted in so many parts of one, and its rate is that of
    // a part.
    static constexpr const char* partsProperty = "ExchangeParts";

    MPXImport(MPXFile& file, IQXProject& project, IQXSession& session)
        : file(file), notation(file.getNotation()), project(project), session(session) {}
    void run();

private:
    struct Resource {
        IQXResource* resource = nullptr;
        IQXDiscrete* discrete = nullptr;
        double units = 1;
        int parts = 1; // in which one is counted
    };
    struct Link {
        std::string predecessor;
        int firstSlot, secondSlot; // 0 start, 1 finish
        std::string lag;
    };
    struct Task {
        const MPXFile::Record* record;
        IQXJob* job;
        std::optional<double> duration; // minutes
        std::vector<Link> links;
    };
    struct Time {
        IQXVariable* slot;
        double minutes;
    };
    struct Order {
        IQXJob *first, *second;
        int firstSlot, secondSlot;
        double lag; // minutes
    };

    void readResources();
    IQXDiscrete& createDiscrete(IQXClass& of, const Resource& made);
    IQXClass& createMoneyClass(const TUid& base, const char* descr);
    void consumeMoney(IQXStruct& consumer, IQXQuantity& money, const IQXClass& of, const std::string& rate, int parts);
    void readTasks();
    void readAssignment(const MPXFile::Record& record, IQXJob& job);
    std::vector<Link> readLinks(const std::string& text) const;
    void readOrders();
    void readOutline();
    void readTimes();
    void beginWithWork();
    double findUnit() const;
    void addOrder(const Order& order, const TIValue& lag);
    std::optional<double> duration(const MPXFile::Record& record) const;
    static bool isOuter(const Task& task) { return task.job->isMainJob() || task.job->getJobs().getCount() > 0; }

    MPXFile& file;
    const MPXNotation& notation;
    IQXProject& project;
    IQXSession& session;
    std::unordered_map<std::string, Resource> resources;
    std::vector<Task> tasks;
    std::unordered_map<std::string, std::size_t> taskByID;
    std::vector<Time> times;
    std::vector<Order> orders;
};
