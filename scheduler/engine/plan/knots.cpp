#include "scheduler/engine/plan/knots.h"

#include <algorithm>

namespace {

// Tarjan's way to the strongly connected parts of a graph, without recursion. A part is complete when all that has to
// come before it is: so the parts come in an order that suits the links.
class KnotFinder {
public:
    explicit KnotFinder(ProjectPlan& plan)
        : plan_(plan), blocks_(plan.blocks), entered_(blocks_.size(), unknown), lowest_(blocks_.size()) {}

    void Find() {
        std::vector<int> rank(blocks_.size());
        for (std::size_t i = 0; i < plan_.order.size(); ++i) rank[plan_.order[i]] = int(i);
        std::vector<int> order;
        for (const int b : plan_.order) {
            if (entered_[b] != unknown) continue;
            Enter(b);
            while (!way_.empty()) {
                if (GoOn()) continue;
                const int done = way_.back().block;
                way_.pop_back();
                if (!way_.empty()) Lower(way_.back().block, lowest_[done]);
                if (lowest_[done] < entered_[done]) continue;
                const auto first = std::find(open_.rbegin(), open_.rend(), done).base() - 1;
                std::sort(first, open_.end(), [&](int a, int c) { return rank[a] < rank[c]; });
                if (open_.end() - first > 1) Tie({first, open_.end()});
                for (auto part = first; part != open_.end(); ++part) entered_[*part] = complete;
                order.insert(order.end(), first, open_.end());
                open_.erase(first, open_.end());
            }
        }
        plan_.order = std::move(order);
    }

private:
    static constexpr int unknown = -1, complete = 1 << 30;
    struct Step {
        int block;
        std::size_t next; // of the links to what has to come before
    };

    ProjectPlan& plan_;
    std::vector<ProjectPlan::Block>& blocks_;
    std::vector<int> entered_, lowest_; // when, and what can be reached that was entered first
    std::vector<Step> way_;
    std::vector<int> open_;
    int now_ = 0;

    void Enter(int block) {
        entered_[block] = lowest_[block] = now_++;
        open_.push_back(block);
        way_.push_back({block, 0});
    }
    void Lower(int block, int to) { lowest_[block] = std::min(lowest_[block], to); }
    bool GoOn() {
        Step& step = way_.back();
        const std::vector<ProjectPlan::Link>& before = blocks_[step.block].before;
        const std::vector<int>& holds = blocks_[step.block].holdsFrom;
        if (step.next == before.size() + holds.size()) return false;
        const bool isLink = step.next < before.size();
        const int other = isLink ? before[step.next].block : plan_.holds[holds[step.next - before.size()]].last;
        ++step.next;
        if (entered_[other] == unknown)
            Enter(other);
        else
            Lower(step.block, entered_[other]);
        return true;
    }
    void Tie(std::vector<int> knot) {
        for (const int b : knot) blocks_[b].knot = int(plan_.knots.size());
        plan_.knots.push_back(std::move(knot));
    }
};

} // namespace

void FindKnots(ProjectPlan& plan) { KnotFinder(plan).Find(); }
