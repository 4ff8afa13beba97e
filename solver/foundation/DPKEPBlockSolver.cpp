/*
 * Sorts a system's equations and unknowns into blocks in solving order, judging only by which
 * unknown occurs in which equation. Analyse runs steps whose order matters, because later ones
 * read what earlier ones left in the members: the matching yields the parts, both together yield
 * the numbered strong components, and BuildBlocks turns these numbers into Block records. In the
 * matching, -1 means no partner. Later steps use a partner as an index without checking wherever a
 * maximum matching guarantees that there is one.
 */
#include "solver/foundation/DPKEPBlockSolver.h"

#include <algorithm>

namespace {

// The algorithm of Hopcroft and Karp. A path from an equation without an unknown to a free unknown lets each equation
// on it take the next unknown, and so adds a pair. Each round finds the length of the shortest paths, breadth first,
// and then walks as many of them as don't touch, depth first.
class Matching {
public:
    // The two vectors belong to the caller and must arrive at full size and filled with -1, since
    // Grow writes its result straight into them.
    Matching(const DPKEPSystem& system, std::vector<int>& unknownOf, std::vector<int>& equationOf)
        : system_(system),
          unknownOf_(unknownOf),
          equationOf_(equationOf),
          layer_(system.EquationCount()),
          next_(system.EquationCount()) {}

    // The matching is maximum once FindLayers finds no way to a free unknown. FindLayers refills
    // open_ only between rounds, so the inner loop can walk it while Augment changes the pairs.
    void Grow() {
        TakeFreeUnknowns();
        while (FindLayers())
            for (const int equation : open_) Augment(equation);
    }

private:
    // Doesn't clear the entries of former partners. Augment can rely on this because it gives
    // every equation on its path a new unknown in the same loop.
    void Pair(int equation, int unknown) {
        unknownOf_[equation] = unknown;
        equationOf_[unknown] = equation;
    }

    // A greedy start that leaves fewer pairs for the rounds to find. It can choose badly: if
    // equation 0 has unknowns 0 and 1 and equation 1 has only 0, then 0 takes unknown 0 and 1 gets
    // none. Augment then moves equation 0 on to unknown 1.
    void TakeFreeUnknowns() {
        for (int e = 0; e < system_.EquationCount(); ++e) {
            const auto unknowns = system_.UnknownsOf(e);
            const auto free =
                std::find_if(unknowns.begin(), unknowns.end(), [this](int u) { return equationOf_[u] < 0; });
            if (free != unknowns.end()) Pair(e, *free);
        }
    }

    // How many exchanges lead from an open equation to each other one. False: no way leads to a free unknown.
    bool FindLayers() {
        const int equations = system_.EquationCount();
        open_.clear();
        std::fill(layer_.begin(), layer_.end(), -1);
        std::fill(next_.begin(), next_.end(), 0);
        for (int e = 0; e < equations; ++e)
            if (unknownOf_[e] < 0) {
                layer_[e] = 0;
                open_.push_back(e);
            }
        std::vector<int> queue = open_;
        // Layers stay below the number of equations, so this value means that no free unknown has
        // been reached.
        int lastLayer = equations;
        // Equations beyond the layer where a free unknown first turned up aren't expanded, which
        // keeps the paths short.
        for (std::size_t i = 0; i < queue.size() && layer_[queue[i]] <= lastLayer; ++i)
            for (const int u : system_.UnknownsOf(queue[i])) {
                const int holder = equationOf_[u];
                if (holder < 0) {
                    lastLayer = layer_[queue[i]];
                } else if (layer_[holder] < 0) {
                    layer_[holder] = layer_[queue[i]] + 1;
                    queue.push_back(holder);
                }
            }
        return lastLayer < equations;
    }

    // Walks from an equation without an unknown along rising layers, with path_ as its stack. It
    // either reaches a free unknown and shifts all pairs on the path, or empties the stack and
    // changes no pair.
    void Augment(int start) {
        path_.assign(1, start);
        while (!path_.empty()) {
            const int e = path_.back();
            const auto unknowns = system_.UnknownsOf(e);
            int holder = -1;
            // next_ goes on where it stopped, even across calls in the same round, so no equation
            // tries one of its unknowns twice before FindLayers resets it.
            while (next_[e] < static_cast<int>(unknowns.size()) && holder < 0) {
                const int other = equationOf_[unknowns[next_[e]++]];
                if (other < 0) {
                    // next_ has already moved past the unknown that each equation went through,
                    // hence the - 1. Each equation takes the unknown of its successor on the path,
                    // and the last takes the free one.
                    for (const int taker : path_) Pair(taker, system_.UnknownsOf(taker)[next_[taker] - 1]);
                    return;
                }
                if (layer_[other] == layer_[e] + 1) holder = other;
            }
            if (holder >= 0) {
                path_.push_back(holder);
            } else {
                layer_[e] = -1; // leads nowhere
                path_.pop_back();
            }
        }
    }

    const DPKEPSystem& system_;
    std::vector<int>&unknownOf_, &equationOf_;
    std::vector<int> layer_, next_; // of an equation; which of its unknowns it tries next
    std::vector<int> open_, path_;
};

} // namespace

void DPKEPBlockSolver::Analyse(const DPKEPSystem& system) {
    system_ = &system;
    Match();
    FindParts();
    FindStrongComponents();
    FindComponents();
    BuildBlocks();
}

void DPKEPBlockSolver::Match() {
    unknownOf_.assign(system_->EquationCount(), -1);
    equationOf_.assign(system_->UnknownCount(), -1);
    Matching(*system_, unknownOf_, equationOf_).Grow();
}

// Follows the matching in alternating steps from both kinds of leftovers. If equations 0 and 1
// both have only unknown 0, equation 1 stays unmatched and is Over, which makes unknown 0 Over
// and, through it, equation 0. The two searches can't meet, or a path would join an unmatched
// equation to a free unknown and the matching could grow.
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
            // Checked before the part is set, so that each holder enters the queue once.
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
            // There is a partner here too: an unmatched equation reached from a free unknown would
            // be the end of a path that adds a pair.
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
                    // Visited but without a component yet means that it is still on the open
                    // stack, so e closes a circle with it.
                    low[e] = std::min(low[e], order[other]);
                }
            }
            if (deeper >= 0) {
                enter(deeper);
                continue;
            }
            path.pop_back();
            // Takes the place of the return from a recursive call: the caller learns how far back
            // its callee could reach.
            if (!path.empty()) low[path.back()] = std::min(low[path.back()], low[e]);
            // Only the earliest equation of a component keeps low equal to its order; everything
            // above it on the open stack belongs to it.
            if (low[e] != order[e]) continue;
            for (int member = -1; member != e; open.pop_back()) {
                member = open.back();
                strong_[member] = strongCount_;
            }
            ++strongCount_;
        }
    };
    // Over comes first so that its components get the lower numbers. Under equations keep -1 here
    // and are numbered in BuildBlocks.
    for (char part : {Over, Well})
        for (int e = 0; e < equations; ++e)
            if (equationPart_[e] == part && unknownOf_[e] >= 0 && order[e] < 0) visit(e);

    // A surplus equation can be checked as soon as the last of its unknowns is determined.
    for (int e = 0; e < equations; ++e)
        if (unknownOf_[e] < 0)
            for (int u : system_->UnknownsOf(e)) strong_[e] = std::max(strong_[e], strong_[equationOf_[u]]);
}

// Joins all unknowns of an equation, whatever their part. BuildBlocks must read these groups
// before it reuses groups_ for the free pieces.
void DPKEPBlockSolver::FindComponents() {
    groups_ = DPKGroups(system_->UnknownCount());
    for (int e = 0; e < system_->EquationCount(); ++e) {
        auto unknowns = system_->UnknownsOf(e);
        for (int u : unknowns) groups_.Join(u, unknowns[0]);
    }
}

// With equations {0}, {0, 1} and {1, 2, 3} matched to unknowns 0, 1 and 2, unknown 3 is free and
// makes the last equation and unknown 2 Under. The strong components are 0 and 1, and the piece of
// unknowns 2 and 3 becomes block 2, with one equation and therefore free.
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
    // Pieces are numbered after the strong components, so they are solved last.
    std::vector<int> piece(unknowns, -1), blockOfUnknown(unknowns, -1), blockOfEquation = strong_;
    int blockCount = strongCount_;
    for (int u = 0; u < unknowns; ++u) {
        if (unknownPart_[u] != Under) {
            // An unknown outside Under has a partner, and that equation already has its strong
            // component.
            blockOfUnknown[u] = strong_[equationOf_[u]];
        } else if (!system_->EquationsOf(u).empty()) {
            int root = groups_.Find(u);
            if (piece[root] < 0) piece[root] = blockCount++;
            blockOfUnknown[u] = piece[root];
        }
    }
    for (int e = 0; e < equations; ++e)
        if (equationPart_[e] == Under) blockOfEquation[e] = blockOfUnknown[unknownOf_[e]];

    // Each number below count has at least one unknown, so taking the first is valid, and all
    // unknowns of a block share its component. The spans own nothing; the lists behind them are
    // members so that they outlive this call.
    const auto build = [&](std::vector<Block>& blocks, int count, const std::vector<int>& ofEquation,
                           const std::vector<int>& ofUnknown, DPKLists& inEquations, DPKLists& inUnknowns) {
        inEquations.Sort(ofEquation, count);
        inUnknowns.Sort(ofUnknown, count);
        blocks.clear();
        for (int b = 0; b < count; ++b)
            blocks.push_back({inEquations[b], inUnknowns[b], component[inUnknowns[b][0]],
                              inEquations[b].size() < inUnknowns[b].size()});
    };
    build(blocks_, blockCount, blockOfEquation, blockOfUnknown, blockEquations_, blockUnknowns_);
    build(components_, componentCount, componentOfEquation, component, componentEquations_, componentUnknowns_);
}
