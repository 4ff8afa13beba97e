/*
 * Splits a plan's blocks into connected groups by following their links in both directions. If one
 * group holds more than half of all blocks, the empty blocks at the loose ends are left out and
 * the numbering starts afresh, so that what only they joined falls apart. This goes on until no
 * group is that large, nothing is left to leave out, or ten rounds have passed.
 */
#include "scheduler/engine/plan/projects.h"

#include <algorithm>

namespace {

class ProjectFinder {
public:
    explicit ProjectFinder(const ProjectPlan& plan) : plan_(plan), isIn_(plan.blocks.size(), 1) {}

    std::vector<int> Find() {
        constexpr int mostLevels = 10; // of what holds them together
        std::vector<int> projects = Number();
        for (int level = 0; level < mostLevels && IsMostlyOne(projects) && LeaveOutEnds(); ++level) projects = Number();
        return projects;
    }

private:
    const ProjectPlan& plan_;
    std::vector<char> isIn_; // by block

    // Whatever is linked has the same number.
    std::vector<int> Number() const {
        std::vector<int> projects(plan_.blocks.size(), -1), open;
        int count = 0;
        const auto add = [&](int block) {
            if (projects[block] >= 0) return;
            projects[block] = count;
            // A block that was left out gets a number but isn't followed, so it no longer joins
            // its neighbours. If block 0 is out and linked to 1 and 2, it is alone in project 0,
            // and 1 and 2 start projects of their own.
            if (isIn_[block]) open.push_back(block);
        };
        for (int first = 0; first < int(projects.size()); ++first) {
            if (projects[first] >= 0) continue;
            for (add(first); !open.empty();) {
                const ProjectPlan::Block& block = plan_.blocks[open.back()];
                open.pop_back();
                for (const ProjectPlan::Link& link : block.before) add(link.block);
                for (const ProjectPlan::Link& link : block.after) add(link.block);
            }
            ++count;
        }
        return projects;
    }

    static bool IsMostlyOne(const std::vector<int>& projects) {
        std::vector<std::size_t> sizes(projects.size());
        for (const int project : projects) ++sizes[project];
        // Exactly half isn't enough: of 10 blocks, 5 may belong together, 6 are too many.
        return std::any_of(sizes.begin(), sizes.end(), [&](std::size_t size) { return 2 * size > projects.size(); });
    }

    // The first and last moments of all, when nothing is done yet, or any more. False: there are none.
    bool LeaveOutEnds() {
        const auto isOut = [this](const ProjectPlan::Link& link) { return !isIn_[link.block]; };
        std::vector<int> ends;
        for (int b = 0; b < int(plan_.blocks.size()); ++b) {
            const ProjectPlan::Block& block = plan_.blocks[b];
            const bool isEmpty = block.length == 0 && block.people.empty();
            const bool isEnd = std::all_of(block.before.begin(), block.before.end(), isOut) ||
                               std::all_of(block.after.begin(), block.after.end(), isOut);
            if (isIn_[b] && isEmpty && isEnd) ends.push_back(b);
        }
        // Only after the scan, so that a chain of empty blocks loses just its outermost ones in
        // each round.
        for (const int b : ends) isIn_[b] = 0;
        return !ends.empty();
    }
};

} // namespace

std::vector<int> FindProjects(const ProjectPlan& plan) { return ProjectFinder(plan).Find(); }
