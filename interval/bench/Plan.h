#pragma once
#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

// Planning problems of the public collections and random ones of their kind: tasks that need resources, precedences
// between them, and an end that is to come early.
struct Plan {
    struct Task {
        int duration;
        std::vector<int> amounts; // by resource
    };

    std::string name;
    std::vector<Task> tasks;
    std::vector<std::pair<int, int>> links; // the first is over before the second starts
    std::vector<int> capacities;
    bool machines = false; // no two tasks at the same time, in place of a capacity of 1

    // In another time unit; odd: with some seconds more for each task, and now and then a task of one second.
    Plan inUnits(int unit, bool odd) const {
        Plan plan = *this;
        long count = 0;
        for (Task& task : plan.tasks) {
            task.duration *= unit;
            if (!odd || (task.duration == 0 && !machines)) continue;
            ++count;
            task.duration = count % 17 == 0 ? 1 : task.duration + static_cast<int>(count * 7919 % 3600);
        }
        return plan;
    }

    int totalDuration() const {
        int sum = 0;
        for (const Task& task : tasks) sum += task.duration;
        return sum;
    }
};

// '#' lines, then the numbers of jobs and machines, then for each job its machines and durations in order.
inline Plan readShop(const std::filesystem::path& file) {
    std::ifstream in(file);
    std::string line;
    while (std::getline(in, line) && line.starts_with('#')) {
    }
    int jobs = 0, machines = 0;
    if (!(std::istringstream(line) >> jobs >> machines)) throw std::runtime_error("no shop: " + file.string());
    Plan plan{file.stem().string(), {}, {}, std::vector<int>(machines, 1), true};
    for (int job = 0; job < jobs; ++job)
        for (int i = 0; i < machines; ++i) {
            int machine = 0, duration = 0;
            in >> machine >> duration;
            if (i > 0)
                plan.links.push_back({static_cast<int>(plan.tasks.size()) - 1, static_cast<int>(plan.tasks.size())});
            plan.tasks.push_back({duration, std::vector<int>(machines)});
            plan.tasks.back().amounts[machine] = 1;
        }
    return plan;
}

// The .sm files of the project collection: labelled blocks, jobs numbered from 1.
inline Plan readProject(const std::filesystem::path& file) {
    std::ifstream in(file);
    Plan plan{file.stem().string(), {}, {}, {}, false};
    std::string line;
    const auto numbers = [&] {
        std::getline(in, line);
        std::istringstream text(line);
        std::vector<int> all;
        for (int n = 0; text >> n;) all.push_back(n);
        return all;
    };
    int jobs = 0;
    while (std::getline(in, line)) {
        if (line.starts_with("jobs (incl")) jobs = std::stoi(line.substr(line.find(':') + 1));
        if (line.starts_with("jobnr.    #modes"))
            for (int i = 0; i < jobs; ++i) {
                const std::vector<int> row = numbers();
                for (std::size_t k = 3; k < row.size(); ++k) plan.links.push_back({i, row[k] - 1});
            }
        if (line.starts_with("jobnr. mode duration")) {
            std::getline(in, line);
            for (int i = 0; i < jobs; ++i) {
                const std::vector<int> row = numbers();
                plan.tasks.push_back({row.at(2), {row.begin() + 3, row.end()}});
            }
        }
        if (line.starts_with("RESOURCEAVAIL")) {
            std::getline(in, line);
            plan.capacities = numbers();
        }
    }
    if (plan.tasks.empty()) throw std::runtime_error("no project: " + file.string());
    return plan;
}

// Each job visits `steps` different machines in an order of its own.
inline Plan randomShop(int jobs, int machines, int steps, unsigned seed) {
    std::mt19937 random(seed);
    Plan plan{"shop" + std::to_string(seed), {}, {}, std::vector<int>(machines, 1), true};
    std::vector<int> route(machines);
    for (int i = 0; i < machines; ++i) route[i] = i;
    for (int job = 0; job < jobs; ++job) {
        for (int i = machines - 1; i > 0; --i) std::swap(route[i], route[random() % (i + 1)]);
        for (int i = 0; i < steps; ++i) {
            if (i > 0)
                plan.links.push_back({static_cast<int>(plan.tasks.size()) - 1, static_cast<int>(plan.tasks.size())});
            plan.tasks.push_back({static_cast<int>(random() % 99) + 1, std::vector<int>(machines)});
            plan.tasks.back().amounts[route[i]] = 1;
        }
    }
    return plan;
}

// A shop of the public collections, made again from its two seeds (E. Taillard, Benchmarks for basic scheduling
// problems). Each job visits all machines.
inline Plan publicShop(const std::string& name, int jobs, int machines, long durationSeed, long routeSeed) {
    const auto pick = [](long& seed, int low, int high) {
        constexpr long modulus = 2'147'483'647;
        seed = 16'807 * seed % modulus;
        return low + static_cast<int>(static_cast<double>(seed) / modulus * (high - low + 1));
    };
    Plan plan{name, {}, {}, std::vector<int>(machines, 1), true};
    for (int i = 0; i < jobs * machines; ++i) {
        if (i % machines > 0) plan.links.push_back({i - 1, i});
        plan.tasks.push_back({pick(durationSeed, 1, 99), std::vector<int>(machines)});
    }
    std::vector<int> route(machines);
    for (int job = 0; job < jobs; ++job) {
        for (int i = 0; i < machines; ++i) route[i] = i;
        for (int i = 0; i < machines; ++i) std::swap(route[i], route[pick(routeSeed, i, machines - 1)]);
        for (int i = 0; i < machines; ++i) plan.tasks[job * machines + i].amounts[route[i]] = 1;
    }
    return plan;
}

// Tasks that need half of the resources each, one to three successors close behind, and resources that are tight in
// some projects and ample in others. The first and the last task are empty.
inline Plan randomProject(int count, int resources, unsigned seed) {
    std::mt19937 random(seed);
    const auto pick = [&](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
    Plan plan{"project" + std::to_string(seed), {}, {}, {}, false};
    plan.tasks.push_back({0, std::vector<int>(resources)});
    for (int i = 0; i < count; ++i) {
        Plan::Task task{pick(1, 10), std::vector<int>(resources)};
        for (int& amount : task.amounts)
            if (pick(0, 1)) amount = pick(1, 10);
        plan.tasks.push_back(task);
    }
    plan.tasks.push_back({0, std::vector<int>(resources)});
    std::vector<char> followed(count + 2), preceded(count + 2);
    for (int i = 1; i <= count; ++i)
        for (int k = pick(1, 3); k > 0; --k) {
            const int next = i + pick(1, std::max(2, count / 3));
            if (next > count || std::count(plan.links.begin(), plan.links.end(), std::pair{i, next})) continue;
            plan.links.push_back({i, next});
            followed[i] = preceded[next] = true;
        }
    for (int i = 1; i <= count; ++i) {
        if (!preceded[i]) plan.links.push_back({0, i});
        if (!followed[i]) plan.links.push_back({i, count + 1});
    }
    const int ample = pick(10, 30);
    for (int r = 0; r < resources; ++r) plan.capacities.push_back(ample + pick(0, 4));
    return plan;
}

// In the formats above, for other programs to read.
inline void write(const Plan& plan, const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    const int count = static_cast<int>(plan.tasks.size());
    if (plan.machines) {
        std::ofstream out(folder / (plan.name + ".txt"));
        const int machines = static_cast<int>(plan.capacities.size());
        out << count / machines << ' ' << machines;
        for (int i = 0; i < count; ++i) {
            const auto& amounts = plan.tasks[i].amounts;
            out << (i % machines ? ' ' : '\n') << std::find(amounts.begin(), amounts.end(), 1) - amounts.begin() << ' '
                << plan.tasks[i].duration;
        }
        out << '\n';
        return;
    }
    std::ofstream out(folder / (plan.name + ".sm"));
    out << "jobs (incl. supersource/sink ):  " << count << "\nPRECEDENCE RELATIONS:\n"
        << "jobnr.    #modes  #successors   successors\n";
    for (int i = 0; i < count; ++i) {
        std::vector<int> next;
        for (auto [from, to] : plan.links)
            if (from == i) next.push_back(to + 1);
        out << i + 1 << " 1 " << next.size();
        for (int to : next) out << ' ' << to;
        out << '\n';
    }
    out << "REQUESTS/DURATIONS:\njobnr. mode duration  R 1  R 2\n---\n";
    for (int i = 0; i < count; ++i) {
        out << i + 1 << " 1 " << plan.tasks[i].duration;
        for (int amount : plan.tasks[i].amounts) out << ' ' << amount;
        out << '\n';
    }
    out << "RESOURCEAVAILABILITIES:\n  R 1  R 2\n";
    for (int capacity : plan.capacities) out << ' ' << capacity;
    out << '\n';
}
