#include "solver/foundation/DPKEPBlockSolver.h"

#include <algorithm>

void DPKEPBlockSolver::Analyse(const DPKEPSystem& system) {
    system_ = &system;
    Match();
    FindParts();
    FindStrongComponents();
    FindComponents();
    BuildBlocks();
}

// Rounds of Hopcroft and Karp: breadth first from all equations that have no unknown yet, then depth first along the
// layers, exchanging unknowns on every shortest path that ends at a free one.
void DPKEPBlockSolver::Match() {
    const int equations = system_->EquationCount();
    unknownOf_.assign(equations, -1);
    equationOf_.assign(system_->UnknownCount(), -1);
    for (int e = 0; e < equations; ++e)
        for (int u : system_->UnknownsOf(e))
            if (equationOf_[u] < 0) {
                unknownOf_[e] = u;
                equationOf_[u] = e;
                break;
            }

    std::vector<int> layer(equations), next(equations), queue, path;
    for (;;) {
        queue.clear();
        std::fill(layer.begin(), layer.end(), -1);
        std::fill(next.begin(), next.end(), 0);
        for (int e = 0; e < equations; ++e)
            if (unknownOf_[e] < 0) {
                layer[e] = 0;
                queue.push_back(e);
            }
        const size_t open = queue.size();
        int lastLayer = equations;
        for (size_t i = 0; i < queue.size() && layer[queue[i]] <= lastLayer; ++i)
            for (int u : system_->UnknownsOf(queue[i])) {
                int holder = equationOf_[u];
                if (holder < 0) {
                    lastLayer = layer[queue[i]];
                } else if (layer[holder] < 0) {
                    layer[holder] = layer[queue[i]] + 1;
                    queue.push_back(holder);
                }
            }
        if (lastLayer == equations) return;

        for (size_t i = 0; i < open; ++i) {
            path.assign(1, queue[i]);
            while (!path.empty()) {
                int e = path.back(), holder = -1;
                auto unknowns = system_->UnknownsOf(e);
                bool free = false;
                while (next[e] < static_cast<int>(unknowns.size()) && holder < 0 && !free) {
                    int other = equationOf_[unknowns[next[e]++]];
                    free = other < 0;
                    if (!free && layer[other] == layer[e] + 1) holder = other;
                }
                if (free) {
                    for (int taker : path) {
                        unknownOf_[taker] = system_->UnknownsOf(taker)[next[taker] - 1];
                        equationOf_[unknownOf_[taker]] = taker;
                    }
                    break;
                }
                if (holder >= 0) {
                    path.push_back(holder);
                } else {
                    layer[e] = -1; // leads nowhere
                    path.pop_back();
                }
            }
        }
    }
}

void DPKEPBlockSolver::FindParts() {
    const int equations = system_->EquationCount(), unknowns = system_->UnknownCount();
    equationPart_.assign(equations, Well);
    unknownPart_.assign(unknowns, Well);

    std::vector<int> queue;
    for (int e = 0; e < equations; ++e)
        if (unknownOf_[e] < 0) {
            equationPart_[e] = Over;
            queue.push_back(e);
        }
    for (size_t i = 0; i < queue.size(); ++i)
        for (int u : system_->UnknownsOf(queue[i])) {
            if (unknownPart_[u] == Over) continue;
            unknownPart_[u] = Over;
            int holder = equationOf_[u]; // there is one, or the matching could grow
            if (equationPart_[holder] != Over) queue.push_back(holder);
            equationPart_[holder] = Over;
        }

    queue.clear();
    for (int u = 0; u < unknowns; ++u)
        if (equationOf_[u] < 0) {
            unknownPart_[u] = Under;
            queue.push_back(u);
        }
    for (size_t i = 0; i < queue.size(); ++i)
        for (int e : system_->EquationsOf(queue[i])) {
            if (equationPart_[e] == Under) continue;
            equationPart_[e] = Under;
            int u = unknownOf_[e];
            if (unknownPart_[u] != Under) queue.push_back(u);
            unknownPart_[u] = Under;
        }
}

// Tarjan's algorithm with its recursion written out. An equation depends on the equations that determine its other
// unknowns, and a component is complete only after all it depends on.
void DPKEPBlockSolver::FindStrongComponents() {
    const int equations = system_->EquationCount();
    std::vector<int> order(equations, -1), low(equations), next(equations, 0), path, open;
    strong_.assign(equations, -1);
    strongCount_ = 0;
    int visited = 0;

    auto enter = [&](int e) {
        order[e] = low[e] = visited++;
        open.push_back(e);
        path.push_back(e);
    };
    auto visit = [&](int start) {
        enter(start);
        while (!path.empty()) {
            int e = path.back(), deeper = -1;
            auto unknowns = system_->UnknownsOf(e);
            while (next[e] < static_cast<int>(unknowns.size()) && deeper < 0) {
                int other = equationOf_[unknowns[next[e]++]];
                if (other < 0) continue;
                if (order[other] < 0) {
                    deeper = other;
                } else if (strong_[other] < 0) {
                    low[e] = std::min(low[e], order[other]);
                }
            }
            if (deeper >= 0) {
                enter(deeper);
                continue;
            }
            path.pop_back();
            if (!path.empty()) low[path.back()] = std::min(low[path.back()], low[e]);
            if (low[e] != order[e]) continue;
            for (int member = -1; member != e; open.pop_back()) {
                member = open.back();
                strong_[member] = strongCount_;
            }
            ++strongCount_;
        }
    };
    for (char part : {Over, Well})
        for (int e = 0; e < equations; ++e)
            if (equationPart_[e] == part && unknownOf_[e] >= 0 && order[e] < 0) visit(e);

    // A surplus equation can be checked as soon as the last of its unknowns is determined.
    for (int e = 0; e < equations; ++e)
        if (unknownOf_[e] < 0)
            for (int u : system_->UnknownsOf(e)) strong_[e] = std::max(strong_[e], strong_[equationOf_[u]]);
}

void DPKEPBlockSolver::FindComponents() {
    groups_ = DPKGroups(system_->UnknownCount());
    for (int e = 0; e < system_->EquationCount(); ++e) {
        auto unknowns = system_->UnknownsOf(e);
        for (int u : unknowns) groups_.Join(u, unknowns[0]);
    }
}

namespace {

// Sorts numbered items into rows: starts[n] .. starts[n + 1] are the items with number n. Number -1: left out.
std::vector<int> distribute(const std::vector<int>& numbers, int rows, std::vector<int>& items) {
    std::vector<int> starts(rows + 1, 0);
    for (int n : numbers)
        if (n >= 0) ++starts[n + 1];
    for (int n = 0; n < rows; ++n) starts[n + 1] += starts[n];
    items.resize(starts[rows]);
    std::vector<int> next = starts;
    for (int i = 0; i < static_cast<int>(numbers.size()); ++i)
        if (numbers[i] >= 0) items[next[numbers[i]]++] = i;
    return starts;
}

} // namespace

void DPKEPBlockSolver::BuildBlocks() {
    const int equations = system_->EquationCount(), unknowns = system_->UnknownCount();
    std::vector<int> component(unknowns, -1), componentOfEquation(equations, -1);
    int componentCount = 0;
    for (int u = 0; u < unknowns; ++u) {
        if (system_->EquationsOf(u).empty()) continue;
        int root = groups_.Find(u);
        if (component[root] < 0) component[root] = componentCount++;
        component[u] = component[root];
    }
    for (int e = 0; e < equations; ++e)
        if (auto us = system_->UnknownsOf(e); !us.empty()) componentOfEquation[e] = component[us[0]];

    // The free pieces: what hangs together by unknowns that the earlier parts leave open.
    groups_ = DPKGroups(unknowns);
    for (int e = 0; e < equations; ++e) {
        if (equationPart_[e] != Under) continue;
        int first = unknownOf_[e];
        for (int u : system_->UnknownsOf(e))
            if (unknownPart_[u] == Under) groups_.Join(u, first);
    }
    std::vector<int> piece(unknowns, -1), blockOfUnknown(unknowns, -1), blockOfEquation = strong_;
    int blockCount = strongCount_;
    for (int u = 0; u < unknowns; ++u) {
        if (unknownPart_[u] != Under) {
            blockOfUnknown[u] = strong_[equationOf_[u]];
        } else if (!system_->EquationsOf(u).empty()) {
            int root = groups_.Find(u);
            if (piece[root] < 0) piece[root] = blockCount++;
            blockOfUnknown[u] = piece[root];
        }
    }
    for (int e = 0; e < equations; ++e)
        if (equationPart_[e] == Under) blockOfEquation[e] = blockOfUnknown[unknownOf_[e]];

    auto build = [&](std::vector<Block>& blocks, int count, const std::vector<int>& ofEquation,
                     const std::vector<int>& ofUnknown, std::vector<int>& equationItems,
                     std::vector<int>& unknownItems) {
        std::vector<int> e = distribute(ofEquation, count, equationItems);
        std::vector<int> u = distribute(ofUnknown, count, unknownItems);
        blocks.clear();
        for (int b = 0; b < count; ++b)
            blocks.push_back({{equationItems.data() + e[b], equationItems.data() + e[b + 1]},
                              {unknownItems.data() + u[b], unknownItems.data() + u[b + 1]},
                              component[unknownItems[u[b]]],
                              e[b + 1] - e[b] < u[b + 1] - u[b]});
    };
    build(blocks_, blockCount, blockOfEquation, blockOfUnknown, blockEquations_, blockUnknowns_);
    build(components_, componentCount, componentOfEquation, component, componentEquations_, componentUnknowns_);
}
